import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { CloudClient, DeviceProofSigner, TillReport } from '../cloud-client.ts';
import { CloudCallError } from '../cloud-errors.ts';
import { deviceAuthorization, loadDeviceCredential } from '../device-credential.ts';

/** Of one feed in one pass; the rest waits for the next. */
export const MAX_PAGES = 20;

/** Null when this till has no credential, or none that it can read. */
export function authorizationOf(config: DeviceConfig): string | null {
  try {
    const credential = loadDeviceCredential(config.dbPath);
    return credential && deviceAuthorization(credential);
  } catch {
    return null;
  }
}

/** Refuses like the cloud would, without asking it. */
export function requireAuth(config: DeviceConfig): string {
  const authorization = authorizationOf(config);
  if (authorization === null) throw new CloudCallError(401, 'no_credential');
  return authorization;
}

/** What the till tells the cloud about itself beside a request. */
export function tillReport(engine: CheckoutEngine, tenantId: string): Required<TillReport> {
  return { pending: engine.countPendingOutbox(), tills: engine.multiTillState(tenantId).deviceCount };
}

/** For requests that the cloud grants to this very till only. */
export function deviceProofSigner(engine: CheckoutEngine, { deviceId }: DeviceConfig): DeviceProofSigner {
  return (method, path, rawBody) => engine.signDeviceProof(deviceId, method, path, rawBody);
}

/** Makes sure that the cloud knows the key with which this till signs. */
export async function ensureDeviceKeyRegistered(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
): Promise<void> {
  const { publicKey, registered } = engine.cloudDeviceKey(config.deviceId);
  if (registered) return;
  await cloud.deviceCall('POST', '/v1/devices/proof-key', requireAuth(config), { publicKey });
  engine.markCloudDeviceKeyRegistered(config.deviceId);
}

/**
 * A cloud that does not offer something answers with a status that says so; the step is then passed over, and gives
 * null.
 */
export async function unlessStatus<Result>(
  status: number,
  step: () => Promise<Result>,
): Promise<Result | null> {
  try {
    return await step();
  } catch (error) {
    if (error instanceof CloudCallError && error.status === status) return null;
    throw error;
  }
}
