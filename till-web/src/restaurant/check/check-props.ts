import type { OrderController } from '../../cafe/order/use-cafe-order.ts';
import type { SessionTable } from '../../selling/cafe/order-session.ts';

/** The ticket while it stands on a table. */
export interface CheckProps {
  cafe: OrderController;
  table: SessionTable;
}

/** The ticket of a table, once the kitchen has heard of it. */
export interface SentCheckProps extends CheckProps {
  orderId: string;
}
