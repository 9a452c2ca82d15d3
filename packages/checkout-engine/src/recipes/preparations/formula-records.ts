import { groupBy } from '@kavru/domain/group-by';
import type { ProductUnit } from '../../catalogue/product-record.ts';
import type { Db } from '../../store/db.ts';
import type { LastRequest } from '../request-rules.ts';
import { fitsUnit, idList, type StockItem, type StockItems } from '../stock-items.ts';

/** How the shop makes one batch of an ingredient: a syrup, a dough. Units are those of the day it was saved. */
export interface Formula extends LastRequest {
  productId: string;
  version: number;
  active: boolean;
  unit: ProductUnit;
  yieldQuantity: string;
  shelfLifeDays: number | null;
  lines: FormulaLine[];
}

export interface FormulaLine {
  ingredientId: string;
  quantity: string;
  unit: ProductUnit;
}

/** A preparation of plain ingredients is one level; one that contains it, two. */
export const PREPARATION_DEPTH_MAX = 3;

type FormulaRow = Omit<Formula, 'active' | 'lines'> & { active: number };

const FORMULA_COLUMNS = `f.product_id AS productId, f.version, f.active, f.unit, f.yield_quantity AS yieldQuantity,
  f.shelf_life_days AS shelfLifeDays, f.last_request_id AS lastRequestId, f.last_request_hash AS lastRequestHash`;

const FORMULAS_OF_IDS = `SELECT ${FORMULA_COLUMNS}
  FROM json_each(?) id CROSS JOIN cafe_preparation f ON f.product_id = id.value WHERE f.tenant_id = ?`;
const ACTIVE_FORMULAS = `SELECT ${FORMULA_COLUMNS} FROM cafe_preparation f WHERE f.tenant_id = ? AND f.active = 1`;

const LINES = `SELECT l.product_id AS productId, l.ingredient_id AS ingredientId, l.quantity, l.unit
  FROM json_each(?) id CROSS JOIN cafe_preparation_line l ON l.product_id = id.value ORDER BY l.seq`;

/** Removed ones too. */
export function formulasOf(db: Db, tenantId: string, productIds: Iterable<string>): Formula[] {
  return withLines(db, db.all<FormulaRow>(FORMULAS_OF_IDS, idList(productIds), tenantId));
}

export function formulaOf(db: Db, tenantId: string, productId: unknown): Formula | undefined {
  return typeof productId === 'string' ? formulasOf(db, tenantId, [productId])[0] : undefined;
}

export function activeFormulas(db: Db, tenantId: string): Formula[] {
  return withLines(db, db.all<FormulaRow>(ACTIVE_FORMULAS, tenantId));
}

function withLines(db: Db, rows: readonly FormulaRow[]): Formula[] {
  if (rows.length === 0) return [];
  const lines = groupBy(
    db.all<FormulaLine & { productId: string }>(LINES, idList(rows.map((row) => row.productId))),
    (line) => line.productId,
    ({ productId: _, ...line }) => line,
  );
  return rows.map((row) => ({ ...row, active: row.active === 1, lines: lines.get(row.productId) ?? [] }));
}

export function componentsOf(formula: Pick<Formula, 'lines'>): string[] {
  return formula.lines.map((line) => line.ingredientId);
}

/** What the formulas make, and what they make it of. */
export function productsIn(formulas: readonly Formula[]): string[] {
  return formulas.flatMap((formula) => [formula.productId, ...componentsOf(formula)]);
}

/** Unlike a recipe, a formula also wants its ingredients to be active products. */
export function fitsFormula(item: StockItem | undefined, writtenIn: string): boolean {
  return item?.active === true && fitsUnit(item, writtenIn);
}

/** Something in it has changed since it was saved: it gives no cost and no batch until it is saved again. */
export function isStale(formula: Formula, items: StockItems): boolean {
  return (
    !fitsFormula(items.get(formula.productId), formula.unit) ||
    formula.lines.some((line) => !fitsFormula(items.get(line.ingredientId), line.unit))
  );
}
