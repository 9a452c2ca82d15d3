import type { Discount, SaleLineRequest } from '../sales/sale-types.ts';
import type { Db } from '../store/db.ts';
import type { ComboSnapshot, OptionSnapshot } from './line-snapshot.ts';
import { CafeOrderNotFoundError } from './order-errors.ts';
import type { OrderMode } from './order-modes.ts';

export interface CafeOrder {
  orderId: string;
  tenantId: string;
  /** The till that created it. */
  deviceId: string;
  registerId: string;
  businessDate: string;
  orderNumber: number;
  /** Of the till that numbered it, where several share a kitchen. */
  orderPrefix: string | null;
  mode: OrderMode;
  label: string | null;
  status: 'open' | 'paid' | 'cancelled';
  currentRevision: number;
  /** Set when this till took the order over from another one. */
  takenOverAt: string | null;
  /** Only on the check of a table, which the label names. */
  tableId: string | null;
  covers: number | null;
  serverStaffId: string | null;
}

/** A line as it stood at one revision, with the prices that stay valid until the order is paid or revised. */
export interface RevisionLine {
  input: SaleLineRequest;
  nameFr: string;
  nameAr: string | null;
  modifiers: OptionSnapshot[];
  combo: ComboSnapshot | null;
  priced: {
    baseUnitPrice: string;
    /** With the options. */
    effectiveUnitPrice: string;
    taxRate: string;
    taxInclusive: boolean;
    promotion: { promotionId: string; discount: string; name?: string | null } | null;
    comboShare: string | null;
  };
  /** The line is on the house. */
  comp?: { reason: string };
}

export interface OrderRevision {
  revision: number;
  lines: RevisionLine[];
  pricedBasket: { promotion: { promotionId: string; discount: string; name?: string | null } | null };
  total: string;
}

/** What an open order is paid by, whatever the catalogue says meanwhile. */
export interface FrozenOrder extends Omit<OrderRevision, 'revision'> {
  orderId: string;
}

const SELECT_ORDER = `SELECT order_id AS orderId, tenant_id AS tenantId, device_id AS deviceId,
    register_id AS registerId, business_date AS businessDate, order_number AS orderNumber,
    order_prefix AS orderPrefix, mode, label, status, current_revision AS currentRevision,
    taken_over_at AS takenOverAt, table_id AS tableId, covers, server_staff_id AS serverStaffId
  FROM cafe_order WHERE order_id = ? AND tenant_id = ?`;

export function loadOrder(db: Db, tenantId: string, orderId: string): CafeOrder {
  const order = db.get<CafeOrder>(SELECT_ORDER, orderId, tenantId);
  if (!order) throw new CafeOrderNotFoundError(orderId);
  return order;
}

const SELECT_REVISION = `SELECT revision, lines_json AS linesJson, total
  FROM cafe_order_revision WHERE order_id = ? AND revision = ?`;

export function loadRevision(db: Db, orderId: string, revision: number): OrderRevision {
  const row = db.get<{ revision: number; linesJson: string; total: string }>(
    SELECT_REVISION,
    orderId,
    revision,
  );
  if (!row) throw new Error(`café order ${orderId} has no revision ${revision}`);
  const snapshot = JSON.parse(row.linesJson) as Pick<OrderRevision, 'lines' | 'pricedBasket'>;
  return {
    revision: row.revision,
    lines: snapshot.lines,
    pricedBasket: snapshot.pricedBasket,
    total: row.total,
  };
}

export function frozenOf(order: Pick<CafeOrder, 'orderId'>, revision: OrderRevision): FrozenOrder {
  const { lines, pricedBasket, total } = revision;
  return { orderId: order.orderId, lines, pricedBasket, total };
}

/** The lines to price again. What is on the house is priced too, and then taken off whole. */
export function pricingInputs(lines: readonly RevisionLine[]): SaleLineRequest[] {
  return lines.map(({ input, comp }) => {
    if (!comp) return { ...input };
    const discount: Discount = { kind: 'percent', value: '100', reason: `Offert : ${comp.reason}` };
    return { ...input, discount };
  });
}
