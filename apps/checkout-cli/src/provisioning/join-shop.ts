import { existsSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import { newCloudDeviceKey } from '@kavru/checkout-engine/devices/cloud-key';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import { DEFAULT_COUNTRY } from '@kavru/domain/country-packs';
import { newId } from '@kavru/domain/ids-and-hashes';
import { isRecord } from '@kavru/domain/json-values';
import { syncCatalogue } from '../catalogue-sync.ts';
import type { CloudClient } from '../cloud-client.ts';
import { finishShop, inNewDatabase, type ShopNames, type TillIds } from './device-folder.ts';
import { FIRST_TAX_DATE } from './starter-catalogue.ts';

/** What the cloud tells a till about the shop that it joins. */
interface JoinedShop {
  deviceSecret: string;
  tenantId: string;
  legalEntityId: string;
  outletId: string;
  tenantName?: string;
  outletName?: string | null;
  country?: string | null;
  outletKind?: string | null;
  deviceCount: number;
  staff: { records: StaffRecord[]; version: number; roles?: unknown[] };
  bootstrap: Bootstrap;
}

interface StaffRecord {
  staffId: string;
  role: string;
  active: boolean;
}

/** What a till needs before its first sale. */
interface Bootstrap {
  tenantLocale?: (ZoneAndCurrency & { country?: string | null }) | null;
  /** From an older cloud, which names the country beside the bootstrap. */
  locale?: ZoneAndCurrency | null;
  outletTimeZone?: { timeZone?: string | null; version?: unknown } | null;
  taxCategories?: TaxCategoryRecord[] | null;
  receiptHeader?: unknown;
}

interface ZoneAndCurrency {
  timeZone: string;
  currency: string;
}

interface TaxCategoryRecord {
  taxCategoryId?: string | null;
  name: string;
  ratePercent: string;
  inclusive: boolean;
  effectiveFrom?: string | null;
}

export interface JoinOptions {
  /** Another outlet than the code's. */
  outletId?: string;
  /** False leaves the first catalogue to the till's own sync. */
  syncCatalogue?: boolean;
  /** Gets the names, which the cloud tells only now, before the device is a till: it may lose power right after. */
  keepNames?: (shop: ShopNames) => void;
}

export type JoinedTill = DeviceConfig & Pick<JoinedShop, 'tenantName' | 'outletName'>;

/** Makes this device one more till of an existing shop. */
export async function joinTenant(
  cloud: CloudClient,
  dbPath: string,
  code: string,
  options: JoinOptions = {},
): Promise<JoinedTill> {
  const minted = { registerId: newId(), deviceId: newId(), deviceEpoch: newId() };
  const proofKey = newCloudDeviceKey();
  const request = { code, ...minted, proofPublicKey: proofKey.publicKey, outletId: options.outletId };
  const shop = (await cloud.joinTenant(request)) as unknown as JoinedShop;

  const { tenantId, legalEntityId, outletId, deviceSecret, tenantName, outletName } = shop;
  options.keepNames?.({ tenantName, outletName });
  const ids: TillIds = { tenantId, legalEntityId, outletId, ...minted };
  return inNewDatabase(dbPath, ids, { deviceSecret, proofKey }, async (engine) => {
    applyLocale(engine, ids, shop);
    const taxCategoryId = writeTaxCategories(engine, tenantId, shop.bootstrap.taxCategories ?? []);
    const { records, version, roles } = shop.staff;
    engine.applyRemoteStaff({ tenantId, deviceId: ids.deviceId, records, version, roles });
    engine.setTenantDeviceCount(tenantId, shop.deviceCount);
    writeFirstSettings(dbPath, shop.bootstrap.receiptHeader);

    const config = finishShop(dbPath, { ...ids, staffId: ownerOf(records), taxCategoryId });
    // The till is complete without its catalogue: whatever goes wrong here, its own sync catches up.
    if (options.syncCatalogue !== false) await syncCatalogue(engine, cloud, config).catch(() => undefined);
    return { ...config, tenantName, outletName };
  });
}

function applyLocale(engine: CheckoutEngine, ids: TillIds, shop: JoinedShop): void {
  const { tenantId, deviceId, outletId } = ids;
  const { tenantLocale, locale, outletTimeZone } = shop.bootstrap;
  const known = tenantLocale ?? locale;
  if (known) {
    const country = tenantLocale?.country ?? shop.country ?? DEFAULT_COUNTRY;
    engine.applyJoinLocale(tenantId, known.timeZone, known.currency, country);
  }
  if (typeof outletTimeZone?.version === 'number') {
    const { timeZone = null, version } = outletTimeZone;
    engine.applyCloudLocale(tenantId, deviceId, {
      outletId,
      outletTimeZone: timeZone,
      outletVersion: version,
    });
  }
  if (shop.outletKind === 'store' || shop.outletKind === 'warehouse') {
    engine.applyOutletKind(tenantId, outletId, shop.outletKind);
  }
}

/** The id of the first one, or an empty text when there is none. */
function writeTaxCategories(
  engine: CheckoutEngine,
  tenantId: string,
  categories: readonly TaxCategoryRecord[],
): string {
  const ids = categories.map((category) => {
    const { name, ratePercent, inclusive } = category;
    const taxCategoryId = category.taxCategoryId ?? newId();
    const effectiveFrom = category.effectiveFrom ?? FIRST_TAX_DATE;
    engine.upsertTaxCategory({ taxCategoryId, tenantId, name, ratePercent, inclusive, effectiveFrom });
    return taxCategoryId;
  });
  return ids[0] ?? '';
}

/** Acts for events that name nobody. */
function ownerOf(records: readonly StaffRecord[]): string {
  const owner = records.find((record) => record.role === 'owner' && record.active) ?? records[0];
  return owner?.staffId ?? '';
}

/** The shop's receipt header, unless this device already has settings of its own. */
function writeFirstSettings(dbPath: string, header: unknown): void {
  const path = join(dirname(dbPath), 'settings.json');
  if (!isRecord(header) || existsSync(path)) return;
  writeFileSync(path, JSON.stringify({ printer: { header } }, null, 2));
}
