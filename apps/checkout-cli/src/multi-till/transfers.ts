import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import { noFeedCounts, type TransferFeedCounts } from '@kavru/checkout-engine/transfers/transfer-feed';
import type { JsonRecord } from '@kavru/domain/json-values';
import { stringOrNull } from '@kavru/domain/json-values';
import type { CloudClient } from '../cloud-client.ts';
import { MAX_PAGES, requireAuth } from './device-access.ts';

/** Fetches the transfers and requests of other tills, and the fate of this till's own. */
export async function pullTransfers(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
): Promise<TransferFeedCounts> {
  const { tenantId, deviceId } = config;
  const authorization = requireAuth(config);
  const total = noFeedCounts();
  for (let page = 0; page < MAX_PAGES; page += 1) {
    const { cursor, requestCursor } = engine.transferSyncState(tenantId);
    const path = `/v1/transfers/sync?${new URLSearchParams({ since: cursor, requestsSince: requestCursor })}`;
    const answer = await cloud.deviceCall('GET', path, authorization, undefined, pendingReport(engine));
    const counts = engine.applyTransferFeed(tenantId, deviceId, answer);
    for (const name of Object.keys(total) as (keyof TransferFeedCounts)[]) total[name] += counts[name];
    if (answer.more !== true) break;
  }
  return total;
}

/** Of the tills of an outlet, the cloud lets one receive what was sent to them all. */
export async function claimTransfer(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
  transferId: string,
): Promise<JsonRecord> {
  const path = `/v1/transfers/${encodeURIComponent(transferId)}/claim`;
  const answer = await cloud.deviceCall('POST', path, requireAuth(config), {}, pendingReport(engine));
  engine.markTransferClaimed(config.tenantId, transferId, {
    deviceId: config.deviceId,
    claimEpoch: epochIn(answer),
  });
  return answer;
}

/** Of the tills of an outlet, the cloud lets one answer what another outlet asked for. */
export async function claimTransferRequest(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
  requestId: string,
): Promise<JsonRecord> {
  const path = `/v1/transfer-requests/${encodeURIComponent(requestId)}/claim`;
  const answer = await cloud.deviceCall('POST', path, requireAuth(config), {}, pendingReport(engine));
  engine.markTransferRequestClaimed(config.tenantId, requestId, {
    deviceId: config.deviceId,
    claimedAt: stringOrNull(answer.claimedAt),
    claimEpoch: epochIn(answer),
  });
  return answer;
}

export async function releaseTransferRequestClaim(
  cloud: CloudClient,
  config: DeviceConfig,
  requestId: string,
): Promise<void> {
  try {
    const path = `/v1/transfer-requests/${encodeURIComponent(requestId)}/release-claim`;
    await cloud.deviceCall('POST', path, requireAuth(config), {});
  } catch {
    // The claim then stays with this till, until the owner releases it.
  }
}

function pendingReport(engine: CheckoutEngine) {
  return { pending: engine.countPendingOutbox() };
}

function epochIn({ claimEpoch }: JsonRecord): number | undefined {
  return Number.isSafeInteger(claimEpoch) ? Number(claimEpoch) : undefined;
}
