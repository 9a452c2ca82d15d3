import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import type { CrossTillReservation } from '@kavru/checkout-engine/returns/cross-till-returns';
import type { ReturnLineRequest } from '@kavru/checkout-engine/returns/return-request';
import type { CloudClient } from '../cloud-client.ts';
import { requireAuth } from './device-access.ts';

/** Goods of another till's sale that a customer brings back to this one. */
export interface RemoteReturn {
  returnId: string;
  originalSaleId: string;
  lines: ReturnLineRequest[];
}

/** Has the cloud hold the lines for this one return, so that no other till takes the same goods back. */
export async function reserveCrossTillReturn(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
  request: RemoteReturn,
): Promise<Pick<CrossTillReservation, 'reservationId' | 'expiresAt'>> {
  const report = { pending: engine.countPendingOutbox() };
  const answer = await cloud.deviceCall('POST', '/v1/returns/reserve', requireAuth(config), request, report);
  const { reservationId, expiresAt, lines, sale, priorReturns } = answer as unknown as CrossTillReservation;
  const { tenantId } = config;
  const { returnId } = request;
  engine.acceptCrossTillReservation({
    tenantId,
    returnId,
    reservationId,
    expiresAt,
    lines,
    sale,
    priorReturns,
  });
  return { reservationId, expiresAt };
}
