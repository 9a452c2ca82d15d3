import { tillApi } from '../../api/calls/till-api.ts';
import { newUuid } from '../../base/new-uuid.ts';
import { sessionStore } from '../../base/storage.ts';
import { basketToRequestLines } from '../../basket/basket.ts';
import type { SessionTable } from '../../selling/cafe/order-session.ts';
import { readOrderSession } from '../../selling/cafe/stored-order.ts';
import { discardTableDraft } from '../../selling/cafe/table-draft.ts';
import { loadStoredBasket } from '../../selling/ticket/use-ticket.ts';

/**
 * What another waiter has begun for a table and not sent makes room on the ticket. It is parked, and waits on the floor.
 * Answers with the table, if there was one.
 */
export async function setLeftTableAside(staffId: string): Promise<SessionTable | null> {
  const { table, editing, openOrderId, unansweredSend } = readOrderSession();
  // What the kitchen may have already is asked about first.
  if (!table?.serverStaffId || editing || openOrderId || unansweredSend) return null;
  if (table.serverStaffId === staffId) return null;
  const basket = loadStoredBasket();
  if (basket.length > 0) {
    // Under the ticket's own id: after a lost answer the next attempt writes over the first.
    const ticketId = sessionStore.read('kavru.cart.id.v1') || newUuid();
    await tillApi.parkBasket({
      draftId: sessionStore.read('kavru.cart.draft.v1') || ticketId,
      label: table.label,
      orderMode: 'sur_place',
      tableId: table.tableId,
      covers: table.covers ?? undefined,
      lines: basketToRequestLines(basket),
    });
  }
  discardTableDraft();
  return table;
}
