import { setTimeout as pause } from 'node:timers/promises';
import { newCloudDeviceKey } from '@kavru/checkout-engine/devices/cloud-key';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import { InvalidPinFormatError } from '@kavru/checkout-engine/staff/errors';
import { DEFAULT_COUNTRY } from '@kavru/domain/country-packs';
import { newId } from '@kavru/domain/ids-and-hashes';
import { PIN_FORMAT } from '@kavru/domain/staff/pin-format';
import type { ActivatedShop, ActivationRequest, CloudClient, CloudLocale } from '../cloud-client.ts';
import { EnrollmentError, UNREACHABLE_STATUS } from '../cloud-errors.ts';
import {
  finishShop,
  inNewDatabase,
  type ShopNames,
  type TillIds,
  type TillSecrets,
} from './device-folder.ts';
import { createCountryTaxes, createSampleCatalogue } from './starter-catalogue.ts';

const ATTEMPTS = 3;
const PAUSE_STEP_MS = 1000;
const UNNAMED_OWNER = 'Propriétaire';

interface NewShop {
  ids: TillIds & { staffId: string; taxCategoryId: string };
  secrets: TillSecrets;
  owner: { name: string; pin: string };
  /** Null when the cloud knows none: the shop starts with the default country's. */
  locale: CloudLocale | null;
}

/** Makes this device the first till of a shop that signed up in the back office. */
export async function activateDevice(
  cloud: CloudClient,
  dbPath: string,
  code: string,
  { ownerPin, keepNames }: { ownerPin: string; keepNames?: (shop: ShopNames) => void },
): Promise<DeviceConfig & { tenantName: string | undefined }> {
  if (!PIN_FORMAT.test(ownerPin)) {
    throw new InvalidPinFormatError('Le code PIN doit comporter 4 à 8 chiffres.');
  }
  if (newcomer?.code !== code) newcomer = introduce(code);
  const { minted, proofKey } = newcomer;
  const answer = await requestActivation(cloud, { code, ...minted, proofPublicKey: proofKey.publicKey });

  const { tenantId, tenantName, deviceSecret, ownerName, locale } = answer;
  keepNames?.({ tenantName });
  const config = await setUpShop(dbPath, {
    ids: { tenantId, ...minted, staffId: newId(), taxCategoryId: newId() },
    secrets: { deviceSecret, proofKey },
    owner: { name: ownerName?.trim() || UNNAMED_OWNER, pin: ownerPin },
    locale,
  });
  newcomer = undefined;
  return { ...config, tenantName };
}

/**
 * As whom this device presented itself with the code. The code serves one device only: who types it again, because no
 * answer came, has to be the same one.
 */
let newcomer: ReturnType<typeof introduce> | undefined;

function introduce(code: string) {
  const minted = {
    legalEntityId: newId(),
    outletId: newId(),
    registerId: newId(),
    deviceId: newId(),
    deviceEpoch: newId(),
  };
  return { code, minted, proofKey: newCloudDeviceKey() };
}

/**
 * The cloud may have taken the device in although its answer was lost. It knows a repeated request by its ids and
 * its key, so every attempt sends the very same.
 */
async function requestActivation(cloud: CloudClient, request: ActivationRequest): Promise<ActivatedShop> {
  for (let attempt = 1; ; attempt += 1) {
    try {
      return await cloud.activateDevice(request);
    } catch (error) {
      if (attempt === ATTEMPTS || !mayPass(error)) throw error;
      await pause(PAUSE_STEP_MS * attempt);
    }
  }
}

function mayPass(error: unknown): boolean {
  return error instanceof EnrollmentError && (error.status === UNREACHABLE_STATUS || error.status >= 500);
}

/** When a step fails, the device is no till yet, and what was written is set aside by the next attempt. */
function setUpShop(dbPath: string, { ids, secrets, owner, locale }: NewShop): Promise<DeviceConfig> {
  const { tenantId, staffId, taxCategoryId } = ids;
  return inNewDatabase(dbPath, ids, secrets, (engine) => {
    engine.createStaffWithPin({
      staffId,
      tenantId,
      displayName: owner.name,
      role: 'owner',
      pin: owner.pin,
    });
    if (locale) engine.applyJoinLocale(tenantId, locale.timeZone, locale.currency, locale.country);
    if (locale && locale.country !== DEFAULT_COUNTRY) {
      createCountryTaxes(engine, tenantId, locale.country, taxCategoryId);
    } else {
      createSampleCatalogue(engine, tenantId, taxCategoryId);
    }
    return finishShop(dbPath, ids);
  });
}
