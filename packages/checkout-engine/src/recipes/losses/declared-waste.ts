import type { Fixed } from '@kavru/decimal/fixed';
import { payloadHash } from '@kavru/domain/ids-and-hashes';
import { isFilledText, type JsonRecord } from '@kavru/domain/json-values';
import { wholeQuantity } from '../../amounts.ts';
import type { EngineContext, TillRequest } from '../../context-types.ts';
import { businessDateNow } from '../../locale/settings.ts';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import { explode } from '../dishes/explode.ts';
import { defaultOptions, loadRecipePlan, type RecipePlan, usableRecipe } from '../dishes/recipe-plan.ts';
import { WasteInvalidError, WasteRequestConflictError } from '../errors.ts';
import { atCounter } from '../gates.ts';
import {
  asReceived,
  BAD_REQUEST_ID,
  cleanNote,
  entriesOf,
  idsIn,
  isId,
  positiveInput,
} from '../request-rules.ts';
import { atCosts, unitCostsFor } from '../unit-costs.ts';
import {
  insertWasteDocument,
  MANUAL_CODES,
  type WasteSource,
  type WasteView,
  wasteView,
} from './waste-document.ts';

const WASTE_LINES_MAX = 30;
const WASTE_INGREDIENT_MAX = wholeQuantity(1000);
const WASTE_PRODUCT_MAX = wholeQuantity(500);

/** Such a declaration could take the id that a cancellation or a return will need. */
const SYSTEM_WASTE_ID = /^\s*k[cr]:/i;

export interface PostIngredientWaste extends TillRequest {
  requestId: string;
  code: string;
  note?: string | null | undefined;
  /** Ingredients, or made products. */
  lines: readonly { productId: string; quantity: string }[];
}

const EARLIER = 'SELECT tenant_id AS tenantId, request_hash AS hash FROM ingredient_waste WHERE waste_id = ?';

/** Staff declare what was dropped, has gone off or was given away. */
export function postIngredientWaste(ctx: EngineContext, p: PostIngredientWaste): WasteView {
  const { db } = ctx;
  const { tenantId, requestId: wasteId } = p;
  const { by, outletId } = atCounter(ctx, p);
  ctx.requirePermission(by.staffId, 'stock.adjust', 'declare waste');
  if (!isId(wasteId)) throw new WasteInvalidError(BAD_REQUEST_ID);
  if (SYSTEM_WASTE_ID.test(wasteId)) {
    throw new WasteInvalidError(
      'requestId may not start with kc: or kr: (reserved for kitchen and return waste)',
    );
  }
  const requestHash = payloadHash({
    code: p.code ?? null,
    note: p.note ?? null,
    lines: asReceived(p.lines, 'productId', 'quantity'),
  });

  return withTransaction(db, () => {
    const earlier = db.get<{ tenantId: string; hash: string | null }>(EARLIER, wasteId);
    if (earlier) {
      if (earlier.tenantId !== tenantId || earlier.hash !== requestHash)
        throw new WasteRequestConflictError(wasteId);
      return wasteView(db, wasteId);
    }
    const code = MANUAL_CODES.find((known) => known === p.code);
    if (!code) throw new WasteInvalidError(`code must be one of ${MANUAL_CODES.join(', ')}`);
    const note = cleanNote(p.note, WasteInvalidError);
    const sources = sourcesOf(db, tenantId, p.lines);

    const now = new Date();
    insertWasteDocument(ctx, {
      ...by,
      outletId,
      wasteId,
      code,
      note,
      requestHash,
      sources,
      kind: 'manual',
      businessDate: businessDateNow(db, tenantId, now.getTime()),
      at: now.toISOString(),
    });
    return wasteView(db, wasteId);
  });
}

function sourcesOf(db: Db, tenantId: string, lines: unknown): WasteSource[] {
  const entries = entriesOf(lines, 1, WASTE_LINES_MAX);
  if (!entries) throw new WasteInvalidError(`a waste declaration has 1 to ${WASTE_LINES_MAX} lines`);
  const plan = loadRecipePlan(db, tenantId, idsIn(entries, 'productId'));
  const lost = entries.map((entry, index) => checkedLine(plan, entry, index));
  const ingredientIds = lost.flatMap(({ used }) => used.map((row) => row.ingredientId));
  const costs = unitCostsFor(db, tenantId, ingredientIds);
  return lost.map(({ used, ...source }) => ({ ...source, rows: atCosts(used, costs) }));
}

interface LostProduct {
  productId: string;
  quantity: Fixed;
  used: readonly { ingredientId: string; quantity: Fixed }[];
}

function checkedLine(plan: RecipePlan, entry: JsonRecord, index: number): LostProduct {
  const refusal = (message: string) => new WasteInvalidError(message, index);
  const { productId } = entry;
  if (!isFilledText(productId)) throw refusal('a product is required');
  const quantity = positiveInput(entry.quantity);
  if (!quantity) throw refusal('the quantity must be above 0 with at most 3 decimals');

  const item = plan.products.get(productId);
  if (item?.flag === 'ingredient') {
    if (quantity.cmp(WASTE_INGREDIENT_MAX) > 0)
      throw refusal(`at most ${WASTE_INGREDIENT_MAX} per ingredient line`);
    return { productId, quantity, used: [{ ingredientId: productId, quantity }] };
  }
  // A dish may once have been ticked as an ingredient by mistake: with a recipe it is a dish.
  if (item?.flag === 'archived' && !item.hasRecipe) throw refusal('this ingredient is archived');
  if (!usableRecipe(plan, productId))
    throw refusal('neither an ingredient nor a product with a usable recipe');
  if (quantity.cmp(WASTE_PRODUCT_MAX) > 0)
    throw refusal(`at most ${WASTE_PRODUCT_MAX} per made-product line`);
  const optionIds = defaultOptions(plan, productId).map((option) => option.optionId);
  const used = explode(plan, productId, optionIds, quantity);
  if (used.length === 0) throw refusal('this recipe uses no ingredient');
  return { productId, quantity, used };
}
