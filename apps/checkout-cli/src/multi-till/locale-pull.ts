import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import { membersOf, stringOrNull } from '@kavru/domain/json-values';
import type { CloudClient, TillReport } from '../cloud-client.ts';
import { unlessStatus } from './device-access.ts';

export interface LocalePull {
  /** The time zone that counts now. */
  zone: string;
  applied: boolean;
  /** A change waits for the open shift to end. */
  deferred: boolean;
  /** Only when the cloud names another country than the till's. */
  countryApplied?: boolean;
}

/** Takes over where the outlet stands and what it is. Gives undefined when the cloud does not say. */
export async function pullLocale(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
  authorization: string,
  report?: TillReport,
): Promise<LocalePull | undefined> {
  const { tenantId, deviceId } = config;
  const answer = await unlessStatus(404, () =>
    cloud.deviceCall('GET', '/v1/devices/locale', authorization, undefined, report),
  );
  if (!answer) return undefined;

  const tenant = membersOf(answer.tenant);
  const outlet = membersOf(answer.outlet);
  const country = stringOrNull(tenant.country);
  const isOffered = country !== null && country !== engine.getLocaleSettings(tenantId).country;
  const outletId = String(outlet.outletId);
  const { applied, deferred, timeZone, countryApplied } = engine.applyCloudLocale(tenantId, deviceId, {
    outletId,
    outletTimeZone: stringOrNull(outlet.timeZone),
    outletVersion: Number(outlet.version),
    tenantTimeZone: stringOrNull(tenant.timeZone),
    tenantChangedAt: stringOrNull(tenant.changedAt),
    tenantCountry: country,
  });
  if (outlet.kind === 'store' || outlet.kind === 'warehouse') {
    engine.applyOutletKind(tenantId, outletId, outlet.kind);
  }
  return { zone: timeZone, applied, deferred, ...(isOffered && { countryApplied }) };
}
