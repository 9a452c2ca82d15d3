import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { OutletKind } from '@kavru/checkout-engine/locale/outlet-kind';
import type { JsonRecord } from '@kavru/domain/json-values';
import { listIn } from '../answer-fields.ts';
import type { CloudClient } from '../cloud-client.ts';
import { deviceProofSigner, ensureDeviceKeyRegistered, requireAuth } from './device-access.ts';
import { proposeStaff } from './staff-push.ts';

// What the owner and the staff ask the cloud about the tenant's other tills, one request each.

export async function listOutlets(cloud: CloudClient, config: DeviceConfig): Promise<JsonRecord> {
  return cloud.deviceCall('GET', '/v1/outlets', requireAuth(config));
}

export async function createOutlet(
  cloud: CloudClient,
  config: DeviceConfig,
  outlet: { name: string; kind?: OutletKind | undefined },
): Promise<JsonRecord> {
  return cloud.deviceCall('POST', '/v1/outlets', requireAuth(config), outlet);
}

export async function lookupRemoteSales(
  cloud: CloudClient,
  config: DeviceConfig,
  text: string,
): Promise<JsonRecord> {
  return cloud.deviceCall('GET', `/v1/sales/lookup?q=${encodeURIComponent(text)}`, requireAuth(config));
}

export async function listOutletOverrides(cloud: CloudClient, config: DeviceConfig): Promise<JsonRecord> {
  return cloud.deviceCall('GET', '/v1/catalogue/outlet-overrides', requireAuth(config));
}

/** What an outlet does otherwise than the shop. */
export interface OutletPriceChange {
  outletId: string;
  productId: string;
  /** Null for the shop's price. */
  unitPrice: string | null;
  listed: boolean;
}

/** Changes prices in the cloud, and at once on this till where they are its own outlet's. */
export async function saveOutletOverrides(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
  request: { changes: OutletPriceChange[]; changedBy: string },
): Promise<JsonRecord> {
  const path = '/v1/catalogue/outlet-overrides';
  const answer = await cloud.deviceCall('POST', path, requireAuth(config), request);
  engine.applyOutletOverrides(config.tenantId, config.deviceId, listIn(answer, 'overrides'));
  return answer;
}

export interface JoinCodeRequest {
  /** Where the new till will stand. */
  outletId: string;
  receiptHeader: object | null;
  /** The owner who asks, with a code of their second factor. */
  staffId: string;
  totpCode: string;
}

/**
 * Asks for the one-time code with which a new till joins the tenant. The cloud checks the owner's second factor and
 * this till's signature, so it first has to know both.
 */
export async function issueJoinCode(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
  { outletId, receiptHeader, staffId, totpCode }: JoinCodeRequest,
): Promise<JsonRecord> {
  const authorization = requireAuth(config);
  await proposeStaff(engine, cloud, config, authorization);
  await ensureDeviceKeyRegistered(engine, cloud, config);

  const { tenantId, legalEntityId } = config;
  const { tenantTimeZone: timeZone, currency } = engine.getLocaleSettings(tenantId);
  const taxCategories = engine.listTaxCategories(tenantId).map((category) => {
    const { taxCategoryId, name, ratePercent, inclusive, effectiveFrom } = category;
    return { taxCategoryId, name, ratePercent, inclusive, effectiveFrom };
  });
  const bootstrap = { taxCategories, locale: { timeZone, currency }, receiptHeader };
  const body = { outletId, staffId, totpCode, legalEntityId, bootstrap };
  const signer = deviceProofSigner(engine, config);
  return cloud.deviceCall('POST', '/v1/devices/join-codes', authorization, body, {}, signer);
}
