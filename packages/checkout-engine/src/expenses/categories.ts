/*
 * Keeps a tenant's expense categories: lists them, seeds the usual ones where there are none, and
 * adds, renames or archives them. Reads go through categoriesOf, which loads the tenant's whole
 * list, so the lookup by id and the check for duplicate names see the same rows. Listing and
 * changing both run the seeding first within their own transaction, so a new shop has its
 * categories before it has saved any.
 */
import { newId } from '@kavru/domain/ids-and-hashes';
import { BOOK_NAME_MAX } from '@kavru/domain/input-limits';
import { asText } from '@kavru/domain/json-values';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { activeFlag, bookkeeperOf, entryText, requiredName } from '../money-accounts/entry-rules.ts';
import { ensureDefaultAccountsInTx } from '../money-accounts/money-accounts.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { ExpenseNotFoundError } from './errors.ts';

/** What money is spent on. An archived category keeps its expenses and takes no new ones. */
export interface ExpenseCategory {
  categoryId: string;
  nameFr: string;
  nameAr: string | null;
  active: boolean;
  /**
   * Ascending; equal values fall back to the French name.
   */
  sortOrder: number;
}

/**
 * French and Arabic names in pairs. Their order becomes the sort order: in an empty shop Loyer
 * gets 1 and Divers gets 9.
 */
const DEFAULT_CATEGORIES = [
  ['Loyer', 'الكراء'],
  ['Électricité et eau', 'الكهرباء والماء'],
  ['Salaires', 'الأجور'],
  ['Transport et livraison', 'النقل والتوصيل'],
  ['Fournitures et emballages', 'اللوازم والتغليف'],
  ['Entretien et réparations', 'الصيانة والإصلاح'],
  ['Téléphone et internet', 'الهاتف والإنترنت'],
  ['Impôts et taxes', 'الضرائب والرسوم'],
  ['Divers', 'متفرقات'],
] as const;

const CATEGORIES = `SELECT category_id AS categoryId, name_fr AS nameFr, name_ar AS nameAr, active,
    sort_order AS sortOrder
  FROM expense_category WHERE tenant_id = ? ORDER BY sort_order, name_fr`;

function categoriesOf(db: Db, tenantId: string): ExpenseCategory[] {
  // The flag is stored as a number, and only 1 counts as active.
  return db
    .all<Omit<ExpenseCategory, 'active'> & { active: number }>(CATEGORIES, tenantId)
    .map((row) => ({ ...row, active: row.active === 1 }));
}

/**
 * Accepts any value as the id: strict comparison with the known ids means that something other
 * than a string is simply not found. Archived categories are found too, so callers test active
 * themselves.
 */
export function getExpenseCategory(db: Db, tenantId: string, categoryId: unknown): ExpenseCategory {
  const category = categoriesOf(db, tenantId).find((known) => known.categoryId === categoryId);
  if (!category) throw new ExpenseNotFoundError(`expense category ${asText(categoryId)} not found`);
  return category;
}

/**
 * The next sort order is computed within the insert. The aggregate gives one row even for a tenant
 * without categories, where coalesce turns the null maximum into 0 and the first category gets 1;
 * after a highest value of 9, the next gets 10.
 */
const APPEND_CATEGORY = `INSERT INTO expense_category
  (category_id, tenant_id, name_fr, name_ar, active, sort_order, created_at)
  SELECT @categoryId, @tenantId, @nameFr, @nameAr, @active, coalesce(max(sort_order), 0) + 1, @now
  FROM expense_category WHERE tenant_id = @tenantId`;

function appendCategory(
  db: Db,
  tenantId: string,
  nameFr: string,
  nameAr: string | null,
  active = true,
): string {
  const categoryId = newId();
  const now = new Date().toISOString();
  db.run(APPEND_CATEGORY, { categoryId, tenantId, nameFr, nameAr, active: Number(active), now });
  return categoryId;
}

/** What a shop needs for its first expense: the usual categories, and accounts to pay from. */
export function ensureDefaultsInTx(db: Db, tenantId: string): void {
  // Stands before the early return, so it also runs for a shop that already has categories.
  ensureDefaultAccountsInTx(db, tenantId);
  // One row of any kind is enough to skip the seeding, since the query does not filter on active.
  // A default that was renamed or archived is therefore not written again.
  if (db.get(CATEGORIES, tenantId)) return;
  for (const [nameFr, nameAr] of DEFAULT_CATEGORIES) appendCategory(db, tenantId, nameFr, nameAr);
}

/** Archived ones too. Writes the usual ones in a shop that has none yet. */
export function listExpenseCategories(db: Db, tenantId: string): ExpenseCategory[] {
  // Listing can write, which is why a read needs a transaction here.
  withTransaction(db, () => ensureDefaultsInTx(db, tenantId));
  return categoriesOf(db, tenantId);
}

export interface SetExpenseCategory extends StaffRequest {
  /** Without it, a new category. */
  categoryId?: string | null | undefined;
  nameFr: string;
  /** An edit without it clears the Arabic name. */
  nameAr?: string | null | undefined;
  active?: boolean | undefined;
}

const UPDATE_CATEGORY =
  'UPDATE expense_category SET name_fr = ?, name_ar = ?, active = ? WHERE category_id = ?';

export function setExpenseCategory(ctx: EngineContext, params: SetExpenseCategory): ExpenseCategory {
  const { db } = ctx;
  const { tenantId } = params;
  const by = bookkeeperOf(ctx, params, 'expense.record', 'change the expense categories');
  const nameFr = requiredName(params.nameFr, 'nameFr');
  const nameAr = entryText(params.nameAr, 'nameAr', BOOK_NAME_MAX);
  const active = activeFlag(params.active);

  return withTransaction(db, () => {
    ensureDefaultsInTx(db, tenantId);
    // The category being edited is left out, so it can be saved under its unchanged name. Archived
    // ones stay in and keep their names taken.
    const others = categoriesOf(db, tenantId).filter(({ categoryId }) => categoryId !== params.categoryId);
    // Sensitivity "accent" ignores case but not accents: « loyer » clashes with « Loyer », while «
    // Impots » does not clash with « Impôts ».
    if (others.some((other) => other.nameFr.localeCompare(nameFr, 'fr', { sensitivity: 'accent' }) === 0)) {
      throw new RangeError(`a category named « ${nameFr} » already exists`);
    }
    // An id that is given must already exist; new categories get theirs from appendCategory, so a
    // caller cannot choose one.
    const before = params.categoryId ? getExpenseCategory(db, tenantId, params.categoryId) : null;
    const categoryId = before?.categoryId ?? appendCategory(db, tenantId, nameFr, nameAr, active);
    // With active undefined, an edit keeps the stored state, whereas a new category starts active.
    if (before) db.run(UPDATE_CATEGORY, nameFr, nameAr, Number(active ?? before.active), categoryId);
    ctx.audit({
      ...by,
      action: 'expense.category_set',
      subjectType: 'expense_category',
      subjectId: categoryId,
      detail: { nameFr, nameAr, active: active ?? true },
    });
    return getExpenseCategory(db, tenantId, categoryId);
  });
}
