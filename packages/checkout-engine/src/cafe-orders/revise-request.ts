import type { OrderMode } from '@kavru/domain/cafe/order-modes';
import type { VoidReason } from '@kavru/domain/cafe/table-service';
import type { SaleLineRequest } from '../basket/requests.ts';
import type { CafeOrder } from '../order-book/order-records.ts';
import { assertMode, normaliseOrderLabel } from '../order-book/order-rules.ts';
import type { OrderRequest } from './order-request.ts';
import type { OrderWrite } from './order-write.ts';

// One request revises an open order and changes a paid one.

export interface ReviseOrder extends OrderRequest {
  orderId: string;
  /** The whole new content. A line that the order has names its `cafeLineId`, a new one has none. */
  lines: readonly SaleLineRequest[];
  mode: OrderMode;
  label?: string | null | undefined;
  /** The revision that the screen showed. */
  baseRevision: number;
  /** Needed once the order is paid. */
  reason?: string | undefined;
  /** Needed to take something off a table's check. */
  voidReason?: VoidReason | null | undefined;
  defaultStation?: string | null | undefined;
}

export interface RevisedOrder extends OrderWrite {
  /** Something that the guest left as it was costs something else now. */
  priceChanged: boolean;
}

/** A table's check is eaten in and named after its table, whatever the request says. */
export function headingOf(order: CafeOrder, { mode, label }: ReviseOrder): Pick<CafeOrder, 'mode' | 'label'> {
  if (order.tableId) return { mode: 'sur_place', label: order.label };
  assertMode(mode);
  return { mode, label: normaliseOrderLabel(label) };
}
