import { type KitchenTicket, ticketsOfOrder } from '../kitchen/tickets/ticket-record.ts';
import { type CafeOrder, loadOrder, loadRevision, type OrderRevision } from '../order-book/order-records.ts';
import type { Db } from '../store/db.ts';

/** The answer to whatever writes a revision. */
export interface OrderWrite {
  /** As it stands now, also when an old request is answered again. */
  order: CafeOrder;
  revision: OrderRevision;
  /** Those of this revision. */
  tickets: KitchenTicket[];
}

export function resultFor(db: Db, tenantId: string, orderId: string, revision: number): OrderWrite {
  return {
    order: loadOrder(db, tenantId, orderId),
    revision: loadRevision(db, orderId, revision),
    tickets: ticketsOfOrder(db, orderId).filter((ticket) => ticket.revision === revision),
  };
}
