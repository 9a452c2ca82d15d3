import { isUuid } from '@kavru/domain/ids-and-hashes';
import { asText, type JsonRecord, membersOf } from '@kavru/domain/json-values';
import { productExists } from '../catalogue/product-record.ts';
import type { EngineContext } from '../context-types.ts';
import { insertSupplier } from '../customers/supplier-records.ts';
import { getDevice } from '../devices/identity.ts';
import { cutText } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { PurchasingIdConflictError } from './errors.ts';
import { aboutOrder, checkedOrderLine, insertOrderInTx } from './purchase-orders.ts';
import { isRecorded } from './request-rules.ts';

// The owner may order for several outlets at once in the back office. Each till gets its outlet's portion.

interface ThisTill {
  tenantId: string;
  deviceId: string;
}

type CentralOrderOutcome =
  | { status: 'created' | 'exists'; poId: string }
  | { status: 'missing_products'; poId: string; missing: string[] };

const MAX_SUPPLIER_NAME = 200;

/** Stores one portion as an ordinary order that has gone out. Nobody signs for it. */
function applyInboundCentralOrder(
  ctx: EngineContext,
  { tenantId, deviceId, order }: ThisTill & { order: JsonRecord },
): CentralOrderOutcome {
  const { db } = ctx;
  getDevice(db, deviceId, tenantId);
  const { centralPoId: poId } = order;
  const { supplierId, displayName, phone } = membersOf(order.supplier);
  const sent = Array.isArray(order.lines) ? order.lines.map(membersOf) : [];
  const lineIds = new Set(sent.map((line) => line.lineId));
  if (!isUuid(poId) || !isUuid(supplierId) || sent.length === 0 || lineIds.size < sent.length) {
    throw new RangeError(`malformed central order ${JSON.stringify(poId)}`);
  }
  if (isRecorded(db, tenantId, 'purchase order', poId)) return { status: 'exists', poId };
  const missing = sent.map((line) => asText(line.productId)).filter((id) => !productExists(db, tenantId, id));
  if (missing.length > 0) return { status: 'missing_products', poId, missing };
  const lines = sent.map(centralLine);
  if (lines.some(({ poLineId }) => isRecorded(db, tenantId, 'order line', poLineId))) {
    throw new PurchasingIdConflictError('order line id already used');
  }

  withTransaction(db, () => {
    if (!isRecorded(db, tenantId, 'supplier', supplierId)) {
      const name = cutText(asText(displayName ?? ''), MAX_SUPPLIER_NAME);
      insertSupplier(db, { supplierId, tenantId, displayName: name, phone: textOr(phone) });
    }
    const central = { number: textOr(order.number), createdBy: textOr(order.createdBy) };
    const number = insertOrderInTx(db, {
      tenantId,
      poId,
      supplierId,
      lines,
      central,
      createdBy: 'cloud',
      expectedDate: textOr(order.expectedDate),
      note: textOr(order.note),
    });
    ctx.audit({
      tenantId,
      deviceId,
      staffId: null,
      ...aboutOrder(poId),
      action: 'purchase_order.central_received',
      detail: {
        number,
        centralNumber: central.number,
        by: central.createdBy,
        supplierId,
        lines: lines.length,
      },
    });
  });
  return { status: 'created', poId };
}

function centralLine({ lineId, productId, quantity, unitCostExpected }: JsonRecord) {
  if (!isUuid(lineId)) throw new RangeError(`malformed central order line ${JSON.stringify(lineId)}`);
  return checkedOrderLine(lineId, {
    productId: asText(productId),
    quantity: asText(quantity),
    unitCostExpected: textOr(unitCostExpected),
  });
}

function textOr(value: unknown): string | null {
  return value === undefined || value === null ? null : asText(value);
}

// The feed

export interface CentralOrderPage {
  created: string[];
  existing: number;
  /** The portion that waits until the catalogue has brought its products. */
  blocked: { centralPoId: string; missing: string[] } | null;
  /** What is wrong with the first portion that this till cannot store. */
  refusal: string | null;
  /** Where the next page begins. */
  reached: number;
}

const ADVANCE = 'UPDATE central_purchase_state SET inbound_cursor = max(inbound_cursor, ?) WHERE id = 1';

/**
 * The stored cursor never moves back, and never past a portion that could not be applied. One that is refused comes again
 * at every pass until the back office has corrected it, and holds up no other.
 */
export function applyInboundCentralOrders(
  ctx: EngineContext,
  page: ThisTill & { since: number; portions: readonly unknown[]; cursor: unknown },
): CentralOrderPage {
  const { tenantId, deviceId, since } = page;
  const result: CentralOrderPage = { created: [], existing: 0, blocked: null, refusal: null, reached: since };
  for (const order of page.portions.map(membersOf).sort((a, b) => position(a.seq) - position(b.seq))) {
    const outcome = outcomeOf(() => applyInboundCentralOrder(ctx, { tenantId, deviceId, order }));
    if (outcome.status === 'missing_products') {
      result.reached = Math.max(result.reached, position(order.seq) - 1);
      result.blocked = { centralPoId: outcome.poId, missing: outcome.missing };
      break;
    }
    if (outcome.status === 'refused') result.refusal ??= outcome.why;
    else if (outcome.status === 'created') result.created.push(outcome.poId);
    else result.existing += 1;
    result.reached = Math.max(result.reached, position(order.seq));
  }
  if (!result.blocked) result.reached = Math.max(result.reached, position(page.cursor));
  // A page from beyond the cursor follows one with a refused portion.
  const isNext = since <= centralPurchaseState(ctx.db).inboundCursor;
  if (isNext && result.refusal === null) ctx.db.run(ADVANCE, result.reached);
  return result;
}

function outcomeOf(
  apply: () => CentralOrderOutcome,
): CentralOrderOutcome | { status: 'refused'; why: string } {
  try {
    return apply();
  } catch (error) {
    // Of a quantity that is no number.
    const isUnreadable = error instanceof SyntaxError;
    if (isUnreadable || error instanceof RangeError || error instanceof PurchasingIdConflictError) {
      return { status: 'refused', why: error.message };
    }
    throw error;
  }
}

/** What is no position moves nothing. */
function position(value: unknown): number {
  const number = Number(asText(value));
  return Number.isSafeInteger(number) ? number : 0;
}

export interface CentralPurchaseState {
  inboundCursor: number;
  /** Of the list of suppliers that the cloud took last. */
  suppliersHash: string | null;
}

const STATE = `SELECT inbound_cursor AS inboundCursor, suppliers_hash AS suppliersHash
  FROM central_purchase_state WHERE id = 1`;

export function centralPurchaseState(db: Db): CentralPurchaseState {
  return db.get<CentralPurchaseState>(STATE) ?? { inboundCursor: 0, suppliersHash: null };
}

const SET_HASH = 'UPDATE central_purchase_state SET suppliers_hash = ? WHERE id = 1';

export function setSuppliersPushedHash(db: Db, hash: string): void {
  db.run(SET_HASH, hash);
}
