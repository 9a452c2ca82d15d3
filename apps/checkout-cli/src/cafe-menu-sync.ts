import type { AppliedCloudMenu } from '@kavru/checkout-engine/cafe-setup/travelling-menus/cloud-menu-apply';
import type { ReceivedCloudMenu } from '@kavru/checkout-engine/cafe-setup/travelling-menus/cloud-menu-token';
import { pinnedCloudMenuKey } from '@kavru/checkout-engine/cafe-setup/travelling-menus/menu-keys';
import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { JsonRecord } from '@kavru/domain/json-values';
import type { CloudClient } from './cloud-client.ts';
import { CloudCallError } from './cloud-errors.ts';
import { type DeviceCredential, deviceAuthorization, loadDeviceCredential } from './device-credential.ts';

export interface CafeMenuSyncOptions {
  /** Whether a register is busy, so that a new menu has to wait. */
  busy?: (() => boolean) | undefined;
  /** How many products the catalogue changed in the same round. */
  catalogueApplied: number;
}

export interface CafeMenuSyncResult {
  ok: boolean;
  error?: string;
  /** The cloud's newest version, as it sent it. */
  head?: unknown;
  received?: ReceivedCloudMenu;
  snapshotSent?: boolean;
  applied?: AppliedCloudMenu;
}

/** Tells the cloud which menu the till has. It takes a newer one in, or shows the back office the till's own. */
export async function syncCafeMenu(
  engine: CheckoutEngine,
  cloud: CloudClient,
  { tenantId, deviceId, dbPath }: DeviceConfig,
  options: CafeMenuSyncOptions,
): Promise<CafeMenuSyncResult> {
  let credential: DeviceCredential | null;
  try {
    credential = loadDeviceCredential(dbPath);
  } catch {
    return { ok: false, error: 'credential_unavailable' };
  }
  if (!credential) return { ok: false, error: 'no_credential' };

  const authorization = deviceAuthorization(credential);
  const hasKey = pinnedCloudMenuKey() !== null;
  const report = { ...engine.cloudMenuReport(tenantId), ...(!hasKey && { state: 'no_key' }) };
  const send: Send = (more) =>
    cloud.deviceCall('POST', '/v1/cafe/menu/sync', authorization, { ...report, ...more });
  const recordCheck = (error: string | null, create = false) =>
    engine.recordCloudMenuCheck(tenantId, { at: new Date().toISOString(), error, create });

  let answer: JsonRecord;
  try {
    answer = await send({});
  } catch (failure) {
    if (failure instanceof CloudCallError && failure.status === 404)
      return { ok: true, error: 'unsupported' };
    const error = failure instanceof CloudCallError ? failure.code : 'error';
    recordCheck(error);
    return { ok: false, error };
  }

  const { head, token, source } = answer;
  if (!hasKey && (token || source === 'cloud')) {
    recordCheck('no_key', true);
    return { ok: false, error: 'no_key', head };
  }
  const result: CafeMenuSyncResult = { ok: true, head };
  if (token) result.received = engine.receiveCloudMenu({ tenantId, deviceId, token });
  recordCheck(null);
  if (source === 'till' && (await sendSnapshot(engine, tenantId, answer.snapshotHash, send))) {
    result.snapshotSent = true;
  }
  if (options.catalogueApplied > 0) engine.requestCloudMenuReapply(tenantId);
  result.applied = engine.applyStagedCloudMenu({ tenantId, deviceId, busy: options.busy?.() ?? false });
  return result;
}

type Send = (more: object) => Promise<JsonRecord>;

/** Only when the cloud holds another one. What does not arrive goes again at the next round. */
async function sendSnapshot(
  engine: CheckoutEngine,
  tenantId: string,
  heldHash: unknown,
  send: Send,
): Promise<boolean> {
  const snapshot = engine.getCafeSetting(tenantId).enabled ? engine.cloudMenuSnapshot(tenantId) : null;
  if (!snapshot || snapshot.contentHash === heldHash) return false;
  return send({ snapshot: { menu: snapshot.menu } }).then(
    () => true,
    () => false,
  );
}
