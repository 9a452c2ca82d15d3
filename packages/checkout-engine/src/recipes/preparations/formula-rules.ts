/*
 * Checks a formula before it is saved and returns it in the form to be stored, without writing
 * anything. `validateFormula` goes from the product to the yield, the shelf life and the lines,
 * and stops at the first fault with a `PreparationInvalidError`. Units come from the stock items,
 * not from the input. The graph check comes last, because it needs lines that have already been
 * found valid.
 */
import { RECIPE_LINES_MAX, SHELF_LIFE_DAYS_MAX } from '@kavru/domain/input-limits';
import { isWholeNumber, type JsonRecord } from '@kavru/domain/json-values';
import { wholeQuantity } from '../../amounts.ts';
import type { Db } from '../../store/db.ts';
import { PreparationInvalidError } from '../errors.ts';
import { entriesOf, idsIn, isId, positiveInput } from '../request-rules.ts';
import { namedItem, type StockItem, stockItem, stockItems } from '../stock-items.ts';
import {
  activeFormulas,
  componentsOf,
  type Formula,
  type FormulaLine,
  fitsFormula,
  PREPARATION_DEPTH_MAX,
} from './formula-records.ts';

const QTY_MAX = wholeQuantity(100_000);

export interface FormulaInput {
  productId: string;
  yieldQuantity: string;
  /**
   * Null and undefined both mean that batches get no expiry date.
   */
  shelfLifeDays?: number | null | undefined;
  lines: readonly Omit<FormulaLine, 'unit'>[];
}

/** The formula as it will be stored. The first fault refuses it. */
export function validateFormula(
  db: Db,
  tenantId: string,
  input: FormulaInput,
): Pick<Formula, 'unit' | 'yieldQuantity' | 'shelfLifeDays' | 'lines'> {
  const { productId, shelfLifeDays = null } = input;
  // The unit is saved with the formula so that `isStale` can later notice that the product has
  // changed its unit.
  const { unit } = preparedIngredient(db, tenantId, productId);
  const yieldQuantity = positiveInput(input.yieldQuantity, QTY_MAX);
  if (!yieldQuantity) throw new PreparationInvalidError('yield', { max: QTY_MAX.toString() });
  if (shelfLifeDays !== null && !isWholeNumber(shelfLifeDays, 1, SHELF_LIFE_DAYS_MAX)) {
    throw new PreparationInvalidError('shelf_life', { max: SHELF_LIFE_DAYS_MAX });
  }
  const entries = entriesOf(input.lines, 1, RECIPE_LINES_MAX);
  if (!entries) throw new PreparationInvalidError('line_count', { max: RECIPE_LINES_MAX });
  const lines = cleanLines(db, tenantId, productId, entries);
  assertGraph(db, tenantId, productId, componentsOf({ lines }));
  return { unit, yieldQuantity: yieldQuantity.toString(), shelfLifeDays, lines };
}

function preparedIngredient(db: Db, tenantId: string, productId: string): StockItem {
  // The shape is checked before the id is used for a lookup.
  if (!isId(productId)) throw new PreparationInvalidError('not_ingredient');
  const item = stockItem(db, tenantId, productId);
  if (!item?.active || item.flag === 'none')
    throw new PreparationInvalidError('not_ingredient', { productId });
  if (item.flag === 'archived') throw new PreparationInvalidError('archived', { productId });
  if (item.trackLots) throw new PreparationInvalidError('lot_tracked', { productId });
  return item;
}

function cleanLines(
  db: Db,
  tenantId: string,
  productId: string,
  entries: readonly JsonRecord[],
): FormulaLine[] {
  const items = stockItems(db, tenantId, idsIn(entries, 'ingredientId'));
  return entries.map((entry, line) => {
    const ingredientId = isId(entry.ingredientId) ? entry.ingredientId : null;
    if (ingredientId === productId) throw new PreparationInvalidError('self', { line });
    // Only earlier entries are compared, so the second of two equal ingredients is the one
    // reported. `line` counts from 0.
    if (entries.slice(0, line).some((earlier) => earlier.ingredientId === ingredientId)) {
      throw new PreparationInvalidError('duplicate', { line, ingredientId });
    }
    const item = namedItem(items, ingredientId);
    // There is no saved unit to compare with yet, so the item is checked against its own.
    if (!item || !fitsFormula(item, item.unit))
      throw new PreparationInvalidError('component', { line, ingredientId });
    const quantity = positiveInput(entry.quantity, QTY_MAX);
    if (!quantity) throw new PreparationInvalidError('quantity', { line });
    return { ingredientId: item.productId, quantity: quantity.toString(), unit: item.unit };
  });
}

/** No preparation may contain itself, and none may get too deep: also not one that contains the one being saved. */
function assertGraph(db: Db, tenantId: string, productId: string, componentIds: readonly string[]): void {
  // Only active formulas count: an ingredient whose formula was removed has depth 0, like a plain
  // one. The formula being saved then replaces its stored version, so the walk sees the state
  // after saving.
  const graph = new Map<string, readonly string[]>(
    activeFormulas(db, tenantId).map((formula) => [formula.productId, componentsOf(formula)]),
  );
  graph.set(productId, componentIds);

  const depths = new Map<string, number>();
  // Filling made of cream, cream of syrup and syrup of sugar gives sugar 0, syrup 1, cream 2 and
  // filling 3, which is allowed. Giving sugar a formula of its own lifts filling to 4 and is
  // refused. The path is tested before the stored depths, and a depth is stored only once its
  // components are done, so a cycle throws instead of recursing forever.
  const depthOf = (id: string, path: readonly string[]): number => {
    const components = graph.get(id);
    if (!components) return 0;
    if (path.includes(id)) throw new PreparationInvalidError('cycle', { productId: id });
    const depth =
      depths.get(id) ?? 1 + Math.max(0, ...components.map((part) => depthOf(part, [...path, id])));
    depths.set(id, depth);
    return depth;
  };
  // The saved one first, so that a cycle is told by its name.
  const tooDeep = [productId, ...graph.keys()].find((id) => depthOf(id, []) > PREPARATION_DEPTH_MAX);
  if (tooDeep !== undefined) {
    throw new PreparationInvalidError('depth', { productId: tooDeep, max: PREPARATION_DEPTH_MAX });
  }
}
