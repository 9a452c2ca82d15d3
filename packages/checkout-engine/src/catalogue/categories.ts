import { newId } from '@kavru/domain/ids-and-hashes';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { permittedAuthor } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';

export interface Category {
  categoryId: string;
  nameFr: string;
  nameAr: string | null;
  sortOrder: number;
  active: boolean;
  /** Archived products count, those of subcategories do not. */
  productCount: number;
  parentId: string | null;
}

// Reading

type CategoryRow = Omit<Category, 'active'> & { active: number };

const SELECT_CATEGORIES = `SELECT c.category_id AS categoryId, c.name_fr AS nameFr, c.name_ar AS nameAr,
    c.sort_order AS sortOrder, c.active,
    (SELECT COUNT(*) FROM product p WHERE p.category_id = c.category_id) AS productCount, c.parent_id AS parentId
  FROM category c WHERE c.tenant_id = ?`;
const CATEGORIES_IN_ORDER = `${SELECT_CATEGORIES} ORDER BY c.sort_order, c.name_fr COLLATE NOCASE`;
const CATEGORY_BY_ID = `${SELECT_CATEGORIES} AND c.category_id = ?`;

export function listCategories(db: Db, tenantId: string): Category[] {
  return db.all<CategoryRow>(CATEGORIES_IN_ORDER, tenantId).map(toCategory);
}

function findCategory(db: Db, tenantId: string, categoryId: string): Category | null {
  const row = db.get<CategoryRow>(CATEGORY_BY_ID, tenantId, categoryId);
  return row ? toCategory(row) : null;
}

function toCategory(row: CategoryRow): Category {
  return { ...row, active: row.active === 1 };
}

// By name

/** Two names with equal keys mean one category: "Épicerie" and "épicerie ". */
export function categoryKey(name: string): string {
  return name.trim().normalize('NFC').toLocaleLowerCase('fr');
}

const SAME_NAME = `SELECT category_id FROM category
  WHERE tenant_id = ? AND name_fr = ? COLLATE NOCASE AND category_id <> ?`;
const ALL_NAMES = 'SELECT category_id, name_fr FROM category WHERE tenant_id = ? AND category_id <> ?';

/** "Épicerie" and "épicerie " are one category, "Epicerie" is another. `exceptId` is left out of the search. */
function findCategoryIdByName(
  db: Db,
  tenantId: string,
  nameFr: string,
  exceptId: string = '',
): string | null {
  // SQLite ignores the case of A to Z only. That finds nearly every name by the index; the others are compared here.
  const same = db.get<{ category_id: string }>(SAME_NAME, tenantId, nameFr.trim(), exceptId);
  if (same) return same.category_id;
  const key = categoryKey(nameFr);
  const names = db.all<{ category_id: string; name_fr: string }>(ALL_NAMES, tenantId, exceptId);
  return names.find((category) => categoryKey(category.name_fr) === key)?.category_id ?? null;
}

const INSERT_CATEGORY = `INSERT INTO category (category_id, tenant_id, name_fr, sort_order)
  VALUES (@categoryId, @tenantId, @nameFr,
    (SELECT COALESCE(MAX(sort_order), 0) + 1 FROM category WHERE tenant_id = @tenantId))`;

/** The category of this name, made at the end of the list when the shop has none. Inside the caller's transaction. */
export function ensureCategory(db: Db, tenantId: string, nameFr: string): string {
  const existingId = findCategoryIdByName(db, tenantId, nameFr);
  if (existingId !== null) return existingId;
  const categoryId = newId();
  db.run(INSERT_CATEGORY, { categoryId, tenantId, nameFr: nameFr.trim() });
  return categoryId;
}

/** Each till has ids of its own for the shop's categories, so a category goes to another till with its name. */
export interface NamedCategory {
  categoryId: string;
  /** Tills of an earlier version send none. */
  categoryName?: string | undefined;
}

/** Each till has its own ids for categories, so what goes to another till names them. */
export function withCategoryNames<Entry extends { categoryId: string }>(
  db: Db,
  tenantId: string,
  entries: readonly Entry[],
): (Entry & NamedCategory)[] {
  const names = new Map(listCategories(db, tenantId).map(({ categoryId, nameFr }) => [categoryId, nameFr]));
  return entries.map((entry) => ({ ...entry, categoryName: names.get(entry.categoryId) }));
}

/** This till's id for a category of another till, when it has that category. */
export function ownCategoryId(
  db: Db,
  tenantId: string,
  { categoryId, categoryName }: NamedCategory,
): string | null {
  if (categoryExists(db, tenantId, categoryId)) return categoryId;
  return typeof categoryName === 'string' ? findCategoryIdByName(db, tenantId, categoryName) : null;
}

// The editor

export interface SetCategory extends StaffRequest {
  /** Absent to create one. */
  categoryId?: string | null | undefined;
  nameFr: string;
  nameAr?: string | null | undefined;
  sortOrder?: number | undefined;
  active?: boolean | undefined;
  /** Null or empty for the top level; absent to leave the category where it is. */
  parentId?: string | null | undefined;
}

const UPDATE_CATEGORY = `UPDATE category SET name_fr = @nameFr, name_ar = @nameAr, sort_order = @sortOrder,
    active = @active, parent_id = @parentId
  WHERE category_id = @categoryId`;

/** The cloud knows a product's category by its name only, so a new name is a change of every product in it. */
const MARK_PRODUCTS_CHANGED = 'UPDATE product SET catalogue_rev = catalogue_rev + 1 WHERE category_id = ?';

export function setCategory(ctx: EngineContext, params: SetCategory): Category {
  const { db } = ctx;
  const { tenantId, parentId } = params;
  const author = permittedAuthor(ctx, params, 'catalogue.edit', 'manage categories');

  const editedId = params.categoryId || null;
  if (parentId) assertPossibleParent(db, tenantId, parentId, editedId);
  const nameFr = params.nameFr.trim();
  if (nameFr === '') throw new RangeError('category name required');
  if (findCategoryIdByName(db, tenantId, nameFr, editedId ?? '') !== null) {
    throw new RangeError(`a category named "${nameFr}" already exists`);
  }

  return withTransaction(db, () => {
    const categoryId = editedId ?? ensureCategory(db, tenantId, nameFr);
    const current = findCategory(db, tenantId, categoryId);
    if (current === null) throw new RangeError(`unknown category ${categoryId}`);
    db.run(UPDATE_CATEGORY, {
      categoryId,
      nameFr,
      nameAr: params.nameAr === undefined ? current.nameAr : params.nameAr?.trim() || null,
      sortOrder: params.sortOrder ?? current.sortOrder,
      active: (params.active ?? current.active) ? 1 : 0,
      parentId: parentId === undefined ? current.parentId : parentId || null,
    });
    if (current.nameFr !== nameFr) db.run(MARK_PRODUCTS_CHANGED, categoryId);
    ctx.audit({
      ...author,
      action: editedId === null ? 'catalogue.category_created' : 'catalogue.category_updated',
      subjectType: 'category',
      subjectId: categoryId,
      detail: { nameFr, ...(parentId !== undefined && { parentId: parentId || null }) },
    });
    return findCategory(db, tenantId, categoryId)!;
  });
}

const ANY_SUBCATEGORY = 'SELECT 1 FROM category WHERE tenant_id = ? AND parent_id = ? LIMIT 1';

/** There are two levels: categories and their subcategories. */
function assertPossibleParent(db: Db, tenantId: string, parentId: string, childId: string | null): void {
  const parent = findCategory(db, tenantId, parentId);
  if (parent === null) throw new RangeError(`unknown parent category ${parentId}`);
  if (parentId === childId) throw new RangeError('a category cannot be its own parent');
  if (parent.parentId !== null) {
    throw new RangeError('a subcategory cannot have subcategories (one level only)');
  }
  if (childId !== null && db.get(ANY_SUBCATEGORY, tenantId, childId)) {
    throw new RangeError('this category has subcategories: it cannot become a subcategory itself');
  }
}

const CATEGORY_EXISTS = 'SELECT 1 FROM category WHERE category_id = ? AND tenant_id = ?';

export function categoryExists(db: Db, tenantId: string, categoryId: string): boolean {
  return db.get(CATEGORY_EXISTS, categoryId, tenantId) !== undefined;
}
