/*
 * Lists a tenant's promotions and creates or edits the ones that belong to the till. A save goes
 * through its checks in a fixed order: the author's permission, whether the promotion is central,
 * then the definition and what it targets. Only then does a transaction open, which reads the row
 * again, writes it, reads it back and audits the result. The same row-to-object conversion serves
 * the list and the save, so both return promotions in one shape.
 */
import { newId } from '@kavru/domain/ids-and-hashes';
import {
  canonicalPromotionInput,
  normalisePromotionOutlets,
  type PromotionDefinition,
  validatePromotion,
} from '@kavru/domain/promotion-rules';
import { categoryExists } from '../catalogue/categories.ts';
import { getProduct } from '../catalogue/product-record.ts';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { permittedAuthor } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { PromotionCentralReadOnlyError } from './errors.ts';
import { hydratePromotion, type Promotion, type PromotionRow } from './promotion-record.ts';

const ALL_PROMOTIONS = 'SELECT * FROM promotion WHERE tenant_id = ?';
/**
 * A local promotion has a null central status, so the status alone would drop it; the test on
 * origin keeps it in.
 */
const CURRENT_PROMOTIONS = `${ALL_PROMOTIONS} AND (origin = 'local' OR central_status = 'active')`;
/**
 * Active promotions come first, then the higher priority, and on equal priority the older one.
 */
const IN_ORDER = 'ORDER BY active DESC, priority DESC, created_at';

/** Without the history, the central promotions that the owner archived or withdrew are left out. */
export function listPromotions(
  db: Db,
  tenantId: string,
  { includeHistory = false }: { includeHistory?: boolean } = {},
): Promotion[] {
  const promotions = includeHistory ? ALL_PROMOTIONS : CURRENT_PROMOTIONS;
  return db.all<PromotionRow>(`${promotions} ${IN_ORDER}`, tenantId).map(hydratePromotion);
}

/** A promotion as somebody typed it: only a check makes it a definition. */
export type PromotionInput = Omit<PromotionDefinition, 'kind' | 'outletIds'> & {
  kind: string;
  /** Null for every outlet. Left out, an existing promotion keeps its outlets. */
  outletIds?: unknown;
};

export interface SavePromotion extends StaffRequest {
  /** Absent to create one. */
  promotionId?: string | null | undefined;
  promotion: PromotionInput;
}

/**
 * Searching within the tenant makes another tenant's promotion look like one that does not exist.
 */
const PROMOTION = `${ALL_PROMOTIONS} AND promotion_id = ?`;

const INSERT_PROMOTION = `INSERT INTO promotion
  (promotion_id, tenant_id, name, kind, target_kind, target_id, value, buy_qty, get_qty, threshold, basket_kind,
   starts_at, ends_at, priority, active, outlet_ids, created_at, updated_at, created_by_staff_id, origin)
  VALUES
  (@promotionId, @tenantId, @name, @kind, @targetKind, @targetId, @value, @buyQty, @getQty, @threshold, @basketKind,
   @startsAt, @endsAt, @priority, @active, @outletIds, @now, @now, @staffId, 'local')`;

/**
 * Origin, creation time and creator are left as they were. The row is found by its id alone, so
 * this relies on the caller having just read it under the tenant.
 */
const UPDATE_PROMOTION = `UPDATE promotion SET name = @name, kind = @kind, target_kind = @targetKind,
    target_id = @targetId, value = @value, buy_qty = @buyQty, get_qty = @getQty, threshold = @threshold,
    basket_kind = @basketKind, starts_at = @startsAt, ends_at = @endsAt, priority = @priority, active = @active,
    outlet_ids = @outletIds, updated_at = @now
  WHERE promotion_id = @promotionId`;

/** Creates or changes a promotion of this till. Nobody else learns of it: it stays on the till. */
export function savePromotion(ctx: EngineContext, params: SavePromotion): Promotion {
  const { db } = ctx;
  const { tenantId } = params;
  const author = permittedAuthor(ctx, params, 'promotion.manage', 'manage promotions');
  // An empty id counts as absent, so it creates a promotion instead of searching for one.
  const editedId = params.promotionId || null;
  // Refusing here tells the user that the promotion is read-only before any complaint about its
  // contents. An unknown id passes, and is refused inside the transaction.
  if (editedId !== null) refuseCentral(db.get<PromotionRow>(PROMOTION, tenantId, editedId));
  const definition = checkedDefinition(db, tenantId, params.promotion);
  // Null is a choice, every outlet, and must not be confused with a field left out. That is why
  // this looks at the raw input and not at the checked definition.
  const namesOutlets = params.promotion.outletIds !== undefined;

  return withTransaction(db, () => {
    // Null means that a new promotion is being created, undefined that the given id matched
    // nothing. The next check depends on that difference.
    const stored = editedId === null ? null : db.get<PromotionRow>(PROMOTION, tenantId, editedId);
    if (stored === undefined) throw new RangeError('unknown promotion');
    refuseCentral(stored);
    const promotionId = editedId ?? newId();
    // An edit that leaves the outlets out copies the stored text unchanged. If the definition's
    // value were written instead, a change of name could also change where the promotion applies.
    const keepsOutlets = stored !== null && !namesOutlets;
    const row = {
      ...definition,
      active: definition.active ? 1 : 0,
      outletIds: keepsOutlets ? stored.outlet_ids : outletsAsStored(definition.outletIds),
      promotionId,
      now: new Date().toISOString(),
    };
    // The author fills in the tenant and staff id that the insert needs. An update does not store
    // who made it on the row; the audit entry carries the author.
    if (stored === null) db.run(INSERT_PROMOTION, { ...row, ...author });
    else db.run(UPDATE_PROMOTION, row);

    // Read back so that the result and the audit entry show what is stored, including outlets that
    // were kept. The row was written just above in the same transaction, so it is there.
    const saved = hydratePromotion(db.get<PromotionRow>(PROMOTION, tenantId, promotionId)!);
    const { name, kind, active, startsAt, endsAt, outletIds } = saved;
    ctx.audit({
      ...author,
      action: stored === null ? 'promotion.created' : 'promotion.updated',
      subjectType: 'promotion',
      subjectId: promotionId,
      detail: { name, kind, active, startsAt, endsAt, outletIds },
    });
    return saved;
  });
}

function refuseCentral(row: PromotionRow | null | undefined): void {
  // A row that is null or undefined passes, which lets callers hand over the result of a lookup
  // directly.
  if (row?.origin === 'central') throw new PromotionCentralReadOnlyError(row.promotion_id);
}

/** The definition in the form that is stored, once it is known to be one that the till can apply. */
function checkedDefinition(db: Db, tenantId: string, input: PromotionInput): PromotionDefinition {
  // The canonical form is made first, since the validation and the target checks below work on it
  // and not on the raw input.
  const definition = canonicalPromotionInput(input);
  validatePromotion(definition, moneyScaleIn(db, tenantId));

  const { targetId } = definition;
  if (targetId !== null && definition.targetKind === 'product') getProduct(db, targetId, tenantId);
  if (targetId !== null && definition.targetKind === 'category') {
    if (!categoryExists(db, tenantId, targetId)) throw new RangeError('unknown category');
  }
  return { ...definition, outletIds: normalisePromotionOutlets(definition.outletIds) };
}

function outletsAsStored(outletIds: string[] | null): string | null {
  // Null must stay a database null: JSON.stringify would turn it into the text "null".
  return outletIds === null ? null : JSON.stringify(outletIds);
}
