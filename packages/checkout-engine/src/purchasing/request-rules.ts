import type { Fixed } from '@kavru/decimal/fixed';
import { assertNoDuplicates, type FailingImeis, serialsForLine } from '../serials/line-check.ts';
import type { Db } from '../store/db.ts';
import { PurchasingIdConflictError } from './errors.ts';

// What the requests of all documents that move goods have in common.

/** A text that a request may leave out. */
export type OptionalText = string | null | undefined;

export function nonBlank(text: OptionalText): string | null {
  return text?.trim() || null;
}

const TENANT_OF = {
  'purchase order': 'SELECT tenant_id FROM purchase_order WHERE po_id = ?',
  'order line': `SELECT o.tenant_id FROM purchase_order_line l JOIN purchase_order o ON o.po_id = l.po_id
    WHERE l.po_line_id = ?`,
  receipt: 'SELECT tenant_id FROM supplier_receipt WHERE receipt_id = ?',
  invoice: 'SELECT tenant_id FROM supplier_invoice WHERE invoice_id = ?',
  payment: 'SELECT tenant_id FROM supplier_payment WHERE payment_id = ?',
  return: 'SELECT tenant_id FROM supplier_return WHERE return_id = ?',
  supplier: 'SELECT tenant_id FROM supplier WHERE supplier_id = ?',
} as const;

/** The caller chooses a document's id and repeats it with every retry, which then writes nothing. */
export function isRecorded(db: Db, tenantId: string, kind: keyof typeof TENANT_OF, id: string): boolean {
  const row = db.get<{ tenant_id: string }>(TENANT_OF[kind], id);
  if (row && row.tenant_id !== tenantId) throw new PurchasingIdConflictError(`${kind} id already used`);
  return row !== undefined;
}

/** Gives the units that a line names, in their stored form; null for a product without serial numbers. */
export type SerialReader = (productId: string, quantity: Fixed, given: unknown) => string[] | null;

/** For the lines of one document, on which a unit may stand only once. */
export function serialReader(db: Db, what: string, imei?: FailingImeis): SerialReader {
  const seen = new Map<string, Set<string>>();
  return (productId, quantity, given) => {
    const plan = serialsForLine(db, { productId, quantity, serials: given, what, imei });
    if (!plan) return null;
    const ofProduct = seen.get(productId) ?? new Set<string>();
    seen.set(productId, ofProduct);
    assertNoDuplicates(plan.serials, ofProduct);
    return plan.serials;
  };
}
