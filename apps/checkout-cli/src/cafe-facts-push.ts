import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { CloudClient } from './cloud-client.ts';
import { type DeviceCredential, deviceAuthorization, loadDeviceCredential } from './device-credential.ts';
import { schemaVersionOf } from './event-envelope.ts';
import { hasEventsInLine, pushPendingOutbox, pushReportOf } from './outbox-push.ts';

const CAFE_FACTS_PER_PUSH = 100;
const CAFE_FACT_PUSHES_PER_ROUND = 5;
const CAFE_FACT_SCHEMA_VERSION = schemaVersionOf('cafe_kitchen.ticket');

/**
 * Tells the cloud of kitchen times and recipe costs, once the sales are sent and while it says that it reads them.
 * Until then they stay marks, of which there is one however often a ticket changes. Gives how many were queued.
 */
export async function pushCafeFacts(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
): Promise<number> {
  const { tenantId, deviceId } = config;
  const cloudReadsFacts = () => (cloud.eventSchemaMax ?? 0) >= CAFE_FACT_SCHEMA_VERSION;
  const hasPending = engine.countPendingOutbox() > 0;
  if (!hasPending && engine.cafeCloudFactsStatus(tenantId).backlog === 0) return 0;

  if (cloud.eventSchemaMax === null) await askWhatItReads(engine, cloud, config);
  if (!cloudReadsFacts()) return 0;
  if (hasPending) await pushPendingOutbox(engine, cloud, config);
  if (hasEventsInLine(engine, cloud)) return 0;

  let queued = 0;
  for (let pushes = 0; pushes < CAFE_FACT_PUSHES_PER_ROUND && cloudReadsFacts(); pushes += 1) {
    const facts = engine.enqueueCafeCloudFacts(tenantId, deviceId, CAFE_FACTS_PER_PUSH);
    if (facts === 0) break;
    queued += facts;
    const { transport, retryable, cafeDeferred } = await pushPendingOutbox(engine, cloud, config);
    if (transport !== 'answered' || retryable > 0 || cafeDeferred > 0) break;
  }
  return queued;
}

/** The cloud says so in its answer to any push, also to an empty one. */
async function askWhatItReads(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
): Promise<void> {
  let credential: DeviceCredential | null;
  try {
    credential = loadDeviceCredential(config.dbPath);
  } catch {
    // The ordinary push reports a credential that cannot be read.
    return;
  }
  const authorization = credential ? deviceAuthorization(credential) : undefined;
  await cloud.pushEvents([], authorization, pushReportOf(engine, config));
}
