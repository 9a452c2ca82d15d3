import { quantityOf } from '../amounts.ts';
import { moneySum, valueIfCosted } from '../purchasing/amounts.ts';
import type { Db } from '../store/db.ts';

/** Goods that arrived damaged. They never entered the stock: the shop that received them bears the loss. */
export interface TransferLoss {
  transferId: string;
  number: string;
  receiptId: string;
  productId: string;
  sku: string | null;
  nameFr: string | null;
  quantity: string;
  unitCost: string | null;
  /** With two decimals in every currency; null without a known cost. */
  value: string | null;
}

// Receipts that other tills posted are only copied here, and their losses are not this shop's.
const DAMAGED = `SELECT t.transfer_id AS transferId, t.number, r.receipt_id AS receiptId, l.product_id AS productId,
    l.sku, l.name_fr AS nameFr, d.quantity_damaged AS quantity, coalesce(d.unit_cost, l.unit_cost) AS unitCost
  FROM stock_transfer_receipt r
    JOIN stock_transfer t ON t.transfer_id = r.transfer_id
    JOIN stock_transfer_receipt_line d ON d.receipt_id = r.receipt_id
    JOIN stock_transfer_line l ON l.line_id = d.line_id
  WHERE r.local = 1 AND r.business_date = ? AND t.tenant_id = ?
  ORDER BY r.received_at, t.number, l.line_no`;

export function transferLossesOn(
  db: Db,
  tenantId: string,
  businessDate: string,
): { total: string; lines: TransferLoss[] } {
  const losses = db
    .all<Omit<TransferLoss, 'value'>>(DAMAGED, businessDate, tenantId)
    .filter(({ quantity }) => !quantityOf(quantity).isZero())
    .map((loss) => ({ ...loss, value: valueIfCosted(quantityOf(loss.quantity), loss.unitCost) }));
  return {
    total: moneySum(losses.map((loss) => loss.value)).toString(),
    lines: losses.map((loss) => ({ ...loss, value: loss.value?.toString() ?? null })),
  };
}
