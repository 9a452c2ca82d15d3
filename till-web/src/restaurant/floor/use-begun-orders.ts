import { businessDateIn } from '@kavru/domain/time/local-time';
import { useState } from 'react';
import { tillApi } from '../../api/calls/till-api.ts';
import type { DiningTable } from '../../api/records/restaurant.ts';
import type { ParkedBasket } from '../../api/records/sales.ts';
import { useSession } from '../../api/session.ts';
import { sessionStore } from '../../base/storage.ts';
import { currentTableId } from '../../selling/cafe/order-session.ts';
import { discardTableDraft } from '../../selling/cafe/table-draft.ts';

type Table = Pick<DiningTable, 'tableId'>;

/** What was begun for a table and the kitchen does not have yet: one order is on the ticket, others are parked. */
export function useBegunOrders(parked: readonly ParkedBasket[]) {
  const { locale, businessDate } = useSession().me;
  const [ticketTableId, setTicketTableId] = useState(currentTableId);
  const [droppedIds, setDroppedIds] = useState<readonly string[]>([]);

  const isOnTicket = ({ tableId }: Table) => tableId === ticketTableId;
  const parkedOrderOf = ({ tableId }: Table) =>
    parked.find(({ table, draftId }) => table?.tableId === tableId && !droppedIds.includes(draftId));

  return {
    isOnTicket,
    isBegun: (table: Table) => isOnTicket(table) || parkedOrderOf(table) !== undefined,
    /** The parked order that a touch of the table would go on with. */
    waitingOrderOf: (table: Table) => (isOnTicket(table) ? undefined : parkedOrderOf(table)),

    /** New guests may sit there since yesterday, or the order is on the ticket of another window. */
    isDoubtful({ updatedAt, status }: ParkedBasket): boolean {
      return status === 'open' || businessDateIn(locale.timeZone, Date.parse(updatedAt)) < businessDate;
    },

    drop(table: Table): void {
      // The parked order that the ticket continued is given up with it. If that fails, it is still listed there.
      const draftId = isOnTicket(table)
        ? sessionStore.read('kavru.cart.draft.v1')
        : parkedOrderOf(table)?.draftId;
      if (draftId) {
        void tillApi.cancelDraft(draftId).catch(() => {});
        setDroppedIds([...droppedIds, draftId]);
      }
      if (!isOnTicket(table)) return;
      discardTableDraft();
      setTicketTableId(null);
    },
  };
}
