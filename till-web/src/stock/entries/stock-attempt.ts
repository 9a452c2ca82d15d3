import { tillApi } from '../../api/calls/till-api.ts';
import type { ImeiOverride, StockAdjustment, StockReceipt } from '../../api/records/stock.ts';
import { parseScaled } from '../../format/exact-numbers.ts';
import { formatQuantity } from '../../format/money.ts';
import { leftToRight, translate } from '../../language/translate.ts';
import type { Attempt, Trace } from '../../ui/sending/request-without-id.ts';

/** Receipts and adjustments carry no id: each is known again in the product's history, by its reason and quantity. */
export function stockAttempt(
  booking: StockReceipt | StockAdjustment,
  imeiOverride?: ImeiOverride,
): Attempt<Trace> {
  const request = { ...booking, ...(imeiOverride && { imeiOverride }) };
  return {
    list: async () =>
      (await tillApi.movements(booking.productId)).movements.map((movement) => ({
        id: movement.movementId,
        mark: markOf(movement),
        shown: translate('quantité : {quantity}', {
          quantity: leftToRight(formatQuantity(movement.quantityDelta)),
        }),
      })),
    mark: markOf('quantity' in booking ? { reason: 'receipt', quantityDelta: booking.quantity } : booking),
    typed: booking,
    post: () => ('quantity' in request ? tillApi.receiveStock(request) : tillApi.adjustStock(request)),
  };
}

function markOf({ reason, quantityDelta }: { reason: string; quantityDelta: string }): string {
  return `${reason} ${parseScaled(quantityDelta, 3)}`;
}
