/*
 * Saves or removes a product's formula as a numbered change. Both exported functions hand a write
 * callback to changeFormula, which checks the gate, the device and the request id before it opens
 * a transaction. Inside, it reads the current formula, runs the callback unless the request
 * repeats the last one, and answers with the view read afterwards. Removal only clears the active
 * flag, so the row keeps its version and last request for the next change to be checked against.
 */
import { payloadHash } from '@kavru/domain/ids-and-hashes';
import type { Author, EngineContext, StaffRequest } from '../../context-types.ts';
import { getDevice } from '../../devices/identity.ts';
import { insertRecord, upsertRecord } from '../../store/insert-record.ts';
import { withTransaction } from '../../store/transaction.ts';
import { PreparationInvalidError, PreparationVersionConflictError } from '../errors.ts';
import { recipeManager } from '../gates.ts';
import { asReceived, isId, repeatsLastRequest } from '../request-rules.ts';
import { type Formula, formulaOf } from './formula-records.ts';
import { type FormulaInput, validateFormula } from './formula-rules.ts';
import { getPreparation, type PreparationView } from './preparation-view.ts';

export interface ChangePreparation extends StaffRequest {
  /**
   * A retry must carry the same id with the same content; the last change's id with other content
   * is refused as a conflict.
   */
  requestId: string;
  productId: string;
  /** The version that the manager has seen; 0 for an ingredient that never had a formula. */
  baseVersion: number;
}

const DELETE_LINES = 'DELETE FROM cafe_preparation_line WHERE product_id = ?';

export function savePreparation(ctx: EngineContext, p: ChangePreparation & FormulaInput): PreparationView {
  const { db } = ctx;
  const { productId } = p;
  // Hashed as received, before validation. An absent field and a null one hash alike, and
  // baseVersion is left out, so it does not tell two requests apart.
  const request = {
    op: 'save',
    yieldQuantity: p.yieldQuantity ?? null,
    shelfLifeDays: p.shelfLifeDays ?? null,
    lines: asReceived(p.lines, 'ingredientId', 'quantity'),
  };
  return changeFormula(ctx, p, 'save a préparation formula', request, (current, by, stamp) => {
    const version = nextVersion(p, current);
    const { lines, ...formula } = validateFormula(db, p.tenantId, p);
    upsertRecord(db, 'cafe_preparation', 'productId', {
      ...formula,
      productId,
      tenantId: by.tenantId,
      version,
      active: 1,
      lastRequestId: stamp.requestId,
      lastRequestHash: stamp.hash,
      updatedAt: stamp.at,
      updatedByStaffId: by.staffId,
    });
    // The lines are replaced as a whole and numbered again from 0; without this, the old ones
    // would mix with the new.
    db.run(DELETE_LINES, productId);
    for (const [seq, line] of lines.entries())
      insertRecord(db, 'cafe_preparation_line', { ...line, productId, seq });
    ctx.audit({
      ...by,
      action: 'cafe.preparation_saved',
      subjectType: 'product',
      subjectId: productId,
      detail: {
        version,
        yield: formula.yieldQuantity,
        shelfLifeDays: formula.shelfLifeDays,
        lines: lines.map((line) => [line.ingredientId, line.quantity]),
      },
    });
  });
}

const REMOVE_FORMULA = `UPDATE cafe_preparation SET active = 0, version = @version, last_request_id = @requestId,
    last_request_hash = @hash, updated_at = @at, updated_by_staff_id = @staffId
  WHERE product_id = @productId`;

/** The ingredient and its stock stay: from now on it is bought. */
export function removePreparation(ctx: EngineContext, p: ChangePreparation): PreparationView {
  const { productId } = p;
  return changeFormula(ctx, p, 'remove a préparation formula', { op: 'remove' }, (current, by, stamp) => {
    // A retried removal does not fail here, because changeFormula skips the callback for it.
    if (!current?.active) throw new PreparationInvalidError('no_formula', { productId });
    const version = nextVersion(p, current);
    ctx.db.run(REMOVE_FORMULA, { ...by, ...stamp, productId, version });
    ctx.audit({
      ...by,
      action: 'cafe.preparation_removed',
      subjectType: 'product',
      subjectId: productId,
      detail: { version },
    });
  });
}

/** Gate, transaction and answer around a change. `write` is left out for a request that comes a second time. */
function changeFormula(
  ctx: EngineContext,
  p: ChangePreparation,
  action: string,
  request: object,
  write: (
    current: Formula | undefined,
    by: Author,
    stamp: { requestId: string; hash: string; at: string },
  ) => void,
): PreparationView {
  const { db } = ctx;
  const { tenantId, productId, requestId } = p;
  const by = recipeManager(ctx, p, action);
  const { outletId } = getDevice(db, p.deviceId, tenantId);
  if (!isId(requestId)) throw new PreparationInvalidError('request_id');
  const hash = payloadHash({ productId: productId ?? null, ...request });

  return withTransaction(db, () => {
    const current = formulaOf(db, tenantId, productId);
    // This has to come before the version check in the callback: a retry of a change from 3 to 4
    // still says baseVersion 3 and would be refused as stale.
    if (!repeatsLastRequest(current, requestId, hash)) {
      write(current, by, { requestId, hash, at: new Date().toISOString() });
    }
    return getPreparation(db, tenantId, outletId, productId)!;
  });
}

/**
 * Removal counts as a version too: removing version 4 stores 5, and the next save must send
 * baseVersion 5 and stores 6.
 */
function nextVersion({ productId, baseVersion }: ChangePreparation, current: Formula | undefined): number {
  const version = current?.version ?? 0;
  if (baseVersion !== version) throw new PreparationVersionConflictError(productId, version);
  return version + 1;
}
