import type { ImeiOverride, StockAdjustment, StockReceipt } from '../api/records/stock.ts';
import { isRefusal } from '../api/request.ts';
import { tillApi } from '../api/till-api.ts';
import { parseScaled } from '../format/exact-numbers.ts';
import { sessionStore } from '../shell/storage.ts';

type Booking = StockReceipt | StockAdjustment;

/** A request whose answer never came, and the product's latest movement before it was sent. */
interface Unanswered {
  booking: Booking;
  formId: string;
  latestId: string | null;
  sentAt: number;
}

const STORAGE_KEY = 'kavru.stock.unanswered';
/** After this long, the same quantity again is another delivery. */
const REMEMBERED_MS = 30 * 60_000;

/**
 * Receipts and adjustments carry no id by which the engine could know a repeat. So after a lost answer the product's
 * history is asked whether the request arrived. "earlier" says that it did, with other words than this one or from
 * a form that has been closed since (this may then be a second delivery of the same size), and that this one was not sent.
 */
export async function bookOnce(
  booking: Booking,
  formId: string,
  imeiOverride?: ImeiOverride,
): Promise<'booked' | 'earlier'> {
  const { movements } = await tillApi.movements(booking.productId);
  const lost = unansweredFor(booking.productId);
  if (lost) {
    const known = movements.findIndex(({ movementId }) => movementId === lost.latestId);
    const since = known < 0 ? movements : movements.slice(0, known);
    if (since.some((movement) => effectOf(movement) === effectOf(lost.booking))) {
      remember(null);
      const isRepeat = lost.formId === formId && JSON.stringify(lost.booking) === JSON.stringify(booking);
      return isRepeat ? 'booked' : 'earlier';
    }
  }

  remember({ booking, formId, latestId: movements[0]?.movementId ?? null, sentAt: Date.now() });
  const request = { ...booking, ...(imeiOverride && { imeiOverride }) };
  try {
    await ('quantity' in request ? tillApi.receiveStock(request) : tillApi.adjustStock(request));
  } catch (error) {
    if (isRefusal(error)) remember(null);
    throw error;
  }
  remember(null);
  return 'booked';
}

function effectOf(change: { quantity: string } | { reason: string; quantityDelta: string }): string {
  return 'quantity' in change
    ? `receipt ${parseScaled(change.quantity, 3)}`
    : `${change.reason} ${parseScaled(change.quantityDelta, 3)}`;
}

function unansweredFor(productId: string): Unanswered | undefined {
  const kept = sessionStore.readJson(STORAGE_KEY) as Unanswered | null | undefined;
  return kept?.booking?.productId === productId && Date.now() - kept.sentAt < REMEMBERED_MS
    ? kept
    : undefined;
}

/** Outlives the drawer, and a reload of the page. */
function remember(unanswered: Unanswered | null): void {
  sessionStore.write(STORAGE_KEY, JSON.stringify(unanswered));
}
