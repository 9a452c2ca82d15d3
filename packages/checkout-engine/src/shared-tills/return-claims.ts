import { Fixed } from '@kavru/decimal/fixed';
import { isRecord, type JsonRecord } from '@kavru/domain/json-values';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { isCloudMoney, isCloudQuantity, isFeedPosition } from './cloud-values.ts';
import { ensureState } from './till-count.ts';

// One item sold once must never be refunded twice: a claim is a return that another till made, a hold one that it
// is about to make.

/** What other tills returned of a sale line, and what they hold. */
export interface RemoteReturns {
  claims: { quantity: string; line_total: string; tax_amount: string }[];
  heldQty: Fixed;
}

const CLAIMS_OF_LINE = `SELECT quantity, line_total, tax_amount FROM remote_return_claim
  WHERE original_line_id = ?`;
const HOLDS_OF_LINE = 'SELECT quantity FROM remote_return_hold WHERE original_line_id = ?';

export function remoteReturnsForLine(db: Db, lineId: string): RemoteReturns {
  const holds = db.all<{ quantity: string }>(HOLDS_OF_LINE, lineId);
  return {
    claims: db.all<RemoteReturns['claims'][number]>(CLAIMS_OF_LINE, lineId),
    heldQty: holds.reduce((sum, hold) => sum.add(Fixed.fromString(hold.quantity, 3)), Fixed.zero(3)),
  };
}

// A return of this till may come back from the cloud. It counts already, as the return that it is.
const INSERT_CLAIM = `INSERT INTO remote_return_claim
  (return_id, original_line_id, original_sale_id, device_id, quantity, line_total, tax_amount, received_at)
  SELECT @returnId, @originalLineId, @originalSaleId, @deviceId, @quantity, @lineTotal, @taxAmount, @at
  WHERE NOT EXISTS (SELECT 1 FROM "return" WHERE return_id = @returnId)
  ON CONFLICT (return_id, original_line_id) DO NOTHING`;

/** A return of another till, one line of it, as the cloud sends it. */
interface Claim {
  returnId: string;
  originalLineId: string;
  originalSaleId: string;
  deviceId: string;
  quantity: string;
  lineTotal: string;
  taxAmount: string;
}

function isClaim(claim: unknown): claim is Claim {
  return (
    isRecord(claim) &&
    hasTexts(claim, 'returnId', 'originalLineId', 'originalSaleId', 'deviceId') &&
    isCloudQuantity(claim.quantity) &&
    isCloudMoney(claim.lineTotal) &&
    isCloudMoney(claim.taxAmount)
  );
}

function hasTexts(record: JsonRecord, ...names: string[]): boolean {
  return names.every((name) => typeof record[name] === 'string');
}

/** Stores what is well formed, inside the caller's transaction, and gives how many claims were new. */
export function insertClaims(db: Db, claims: readonly unknown[], at: string): number {
  let inserted = 0;
  for (const claim of claims.filter(isClaim)) {
    const { returnId, originalLineId, originalSaleId, deviceId, quantity, lineTotal, taxAmount } = claim;
    const row = { returnId, originalLineId, originalSaleId, deviceId, quantity, lineTotal, taxAmount, at };
    inserted += db.run(INSERT_CLAIM, row).changes;
  }
  return inserted;
}

interface Hold {
  originalSaleId: string;
  originalLineId: string;
  quantity: string;
}

function isHold(hold: unknown): hold is Hold {
  return (
    isRecord(hold) && hasTexts(hold, 'originalSaleId', 'originalLineId') && isCloudQuantity(hold.quantity)
  );
}

/** A page of the feed of returns, as the cloud answers it. */
export interface ClaimsPage {
  claims: readonly unknown[];
  /** Everything that other tills hold now, not only what is new. */
  reservations: readonly unknown[];
  cursor: unknown;
}

const DELETE_HOLDS = 'DELETE FROM remote_return_hold WHERE tenant_id = ?';
const INSERT_HOLD = `INSERT INTO remote_return_hold (tenant_id, original_sale_id, original_line_id, quantity)
  VALUES (?, ?, ?, ?)`;
const SET_CURSOR = 'UPDATE multi_till_state SET claims_cursor = ?, updated_at = ? WHERE tenant_id = ?';

export function applyReturnClaims(db: Db, tenantId: string, page: ClaimsPage): { inserted: number } {
  const at = new Date().toISOString();
  return withTransaction(db, () => {
    const inserted = insertClaims(db, page.claims, at);
    db.run(DELETE_HOLDS, tenantId);
    for (const { originalSaleId, originalLineId, quantity } of page.reservations.filter(isHold)) {
      db.run(INSERT_HOLD, tenantId, originalSaleId, originalLineId, quantity);
    }
    if (isFeedPosition(page.cursor)) {
      ensureState(db, tenantId);
      db.run(SET_CURSOR, page.cursor, at, tenantId);
    }
    return { inserted };
  });
}
