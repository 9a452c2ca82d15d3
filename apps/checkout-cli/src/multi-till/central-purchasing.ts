import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import { sha256Hex } from '@kavru/domain/ids-and-hashes';
import { listIn } from '../answer-fields.ts';
import type { CloudClient, TillReport } from '../cloud-client.ts';
import { MAX_PAGES, unlessStatus } from './device-access.ts';

export interface CentralPurchasing {
  suppliersPushed: number;
  centralOrdersReceived: number;
  /** Why an order of the back office could not be stored. It comes again at every pass. */
  centralOrderRefusal?: string;
}

/** Tells the back office who the suppliers are, and fetches what it ordered. Adds to the counts of the pass. */
export async function syncCentralPurchasing(
  engine: CheckoutEngine,
  cloud: CloudClient,
  { tenantId, deviceId }: DeviceConfig,
  authorization: string,
  report: TillReport,
  result: CentralPurchasing,
): Promise<void> {
  const pushSuppliers = async () => {
    const suppliers = engine
      .listSuppliers(tenantId)
      .map(({ supplierId, displayName, phone, active }) => ({ supplierId, displayName, phone, active }));
    const hash = sha256Hex(JSON.stringify(suppliers));
    if (suppliers.length === 0 || hash === engine.centralPurchaseState().suppliersHash) return;
    await cloud.deviceCall('POST', '/v1/suppliers', authorization, { suppliers }, report);
    engine.setSuppliersPushedHash(hash);
    result.suppliersPushed = suppliers.length;
  };

  /** Gives where to read on; null at the end. */
  const pullPage = async (since: number): Promise<number | null> => {
    const path = `/v1/purchase-orders/inbound?since=${since}`;
    const answer = await cloud.deviceCall('GET', path, authorization, undefined, report);
    const page = { tenantId, deviceId, since, portions: listIn(answer, 'portions'), cursor: answer.cursor };
    const { created, blocked, refusal, reached } = engine.applyInboundCentralOrders(page);
    result.centralOrdersReceived += created.length;
    if (refusal !== null) result.centralOrderRefusal ??= refusal;
    return blocked === null && answer.more === true ? reached : null;
  };

  await unlessStatus(404, async () => {
    await pushSuppliers();
    let since: number | null = engine.centralPurchaseState().inboundCursor;
    for (let page = 0; page < MAX_PAGES && since !== null; page += 1) since = await pullPage(since);
  });
}

/** A listener to the passes that reports a refused order once, however often it comes again. */
export function onceForEachRefusal(report: (error: Error) => void): (result: CentralPurchasing) => void {
  let reported: string | undefined;
  return ({ centralOrderRefusal }) => {
    if (centralOrderRefusal === undefined || centralOrderRefusal === reported) return;
    reported = centralOrderRefusal;
    report(new Error(centralOrderRefusal));
  };
}
