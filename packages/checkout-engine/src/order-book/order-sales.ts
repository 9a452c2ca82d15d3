import type { Db } from '../store/db.ts';
import { findOrder } from './order-records.ts';

const SALES_OF_ADDITIONS = `SELECT json_extract(lines_json, '$.saleId') AS saleId FROM cafe_order_revision
  WHERE order_id = ? AND operation = 'add' AND json_type(lines_json, '$.saleId') = 'text' ORDER BY revision`;

/** The sale that first paid the order, then those of its additions. */
export function orderSaleIds(db: Db, tenantId: string, orderId: string): string[] {
  const first = findOrder(db, tenantId, orderId)?.saleId;
  if (!first) return [];
  const additions = db.all<{ saleId: string }>(SALES_OF_ADDITIONS, orderId).map((row) => row.saleId);
  return [...new Set([first, ...additions])];
}

export interface CafeOrderSale {
  saleId: string;
  receiptNumber: string | null;
  total: string;
  postedAt: string;
  businessDate: string;
  /** Counted from 1. */
  seq: number;
  addition: boolean;
  cafeLineIds: string[];
}

const SELECT_SALE = `SELECT sale_id AS saleId, receipt_number AS receiptNumber, total, posted_at AS postedAt,
    business_date AS businessDate
  FROM sale WHERE sale_id = ? AND tenant_id = ?`;

const CAFE_LINES_OF_SALE = `SELECT cafe_line_id FROM sale_line
  WHERE sale_id = ? AND cafe_line_id IS NOT NULL ORDER BY rowid`;

/** A sale that another till made is not known here and is left out. */
export function cafeOrderSales(db: Db, tenantId: string, orderId: string): CafeOrderSale[] {
  return orderSaleIds(db, tenantId, orderId).flatMap((saleId, index) => {
    const sale = db.get<Omit<CafeOrderSale, 'seq' | 'addition' | 'cafeLineIds'>>(
      SELECT_SALE,
      saleId,
      tenantId,
    );
    if (!sale) return [];
    const lines = db.all<{ cafe_line_id: string }>(CAFE_LINES_OF_SALE, saleId);
    return {
      ...sale,
      seq: index + 1,
      addition: index > 0,
      cafeLineIds: lines.map((line) => line.cafe_line_id),
    };
  });
}
