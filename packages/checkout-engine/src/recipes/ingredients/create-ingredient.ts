import { Fixed } from '@kavru/decimal/fixed';
import { payloadHash } from '@kavru/domain/ids-and-hashes';
import { COST_SCALE } from '@kavru/domain/scales';
import { quantityOf, wholeQuantity } from '../../amounts.ts';
import { isProductUnit, NUMBERED_INGREDIENT, type ProductUnit } from '../../catalogue/product-record.ts';
import { upsertProduct } from '../../catalogue/product-writes.ts';
import type { Author, EngineContext, StaffRequest } from '../../context-types.ts';
import { getDevice } from '../../devices/identity.ts';
import { businessDateNow } from '../../locale/settings.ts';
import { receiveStockInTx } from '../../stock/receipts.ts';
import type { Db } from '../../store/db.ts';
import { moneyScaleIn } from '../../store/money-scale.ts';
import { withTransaction } from '../../store/transaction.ts';
import { IngredientRequestConflictError, RecipeInvalidError } from '../errors.ts';
import { recipeManager } from '../gates.ts';
import { decimalInput, exactInput, isId, positiveInput, trimmedText } from '../request-rules.ts';
import { VALUE_SCALE } from '../unit-costs.ts';
import { flagInTx } from './ingredient-flag.ts';
import { ingredientRefusal } from './ingredient-rules.ts';
import { type IngredientView, ingredientView } from './ingredient-view.ts';
import { type CleanPack, cleanPacks, type PackInput, savePacksInTx } from './purchase-packs.ts';

const NAME_MAX = 120;
const OPENING_MAX = wholeQuantity(1_000_000);

export interface CreateIngredient extends StaffRequest {
  /** Becomes the product's id. */
  requestId: string;
  nameFr: string;
  nameAr?: string | null | undefined;
  unit: string;
  pack?: Omit<PackInput, 'active'> | null | undefined;
  /** What is on the shelf today. */
  opening?: { quantity: string; unitCost?: string | null | undefined } | null | undefined;
  declaredCost?: string | null | undefined;
}

interface NewIngredient {
  nameFr: string;
  nameAr: string | null;
  unit: ProductUnit;
  pack: CleanPack | null;
  opening: { quantity: string; unitCost: string | null } | null;
  declaredCost: string | null;
}

/** A product that is not sold, with its flag, its first pack and its stock, all in one step. */
export function createIngredient(ctx: EngineContext, p: CreateIngredient): IngredientView {
  const { db } = ctx;
  const { tenantId, requestId: productId } = p;
  const by = recipeManager(ctx, p, 'create café ingredients');
  const ingredient = cleanIngredient(p);
  const hash = payloadHash(ingredient);
  const { outletId } = getDevice(db, p.deviceId, tenantId);

  return withTransaction(db, () => {
    if (wasCreated(db, tenantId, productId, hash)) return ingredientView(db, tenantId, outletId, productId);

    const { unit, pack, opening } = ingredient;
    const sku = insertProduct(db, tenantId, productId, ingredient);
    flagInTx(db, by, productId, false);
    if (pack) savePacksInTx(db, tenantId, { productId, unit }, [pack]);
    const movementId = opening && receiveOpeningStock(ctx, { ...by, outletId, productId }, opening);
    ctx.audit({
      ...by,
      action: 'cafe.ingredient_created',
      subjectType: 'product',
      subjectId: productId,
      detail: {
        h: hash,
        sku,
        unit,
        pack: pack && [pack.packId, pack.factor],
        opening: opening && [opening.quantity, opening.unitCost, movementId],
        declared: ingredient.declaredCost,
      },
    });
    return ingredientView(db, tenantId, outletId, productId);
  });
}

function cleanIngredient(p: CreateIngredient): NewIngredient {
  if (!isId(p.requestId)) throw ingredientRefusal('request_id');
  const nameFr = trimmedText(p.nameFr, NAME_MAX);
  const nameAr = trimmedText(p.nameAr ?? '', NAME_MAX);
  if (!nameFr || nameAr === null) throw ingredientRefusal('name');
  const { unit, pack, opening, declaredCost } = p;
  if (!isProductUnit(unit)) throw ingredientRefusal('unit');
  return {
    nameFr,
    nameAr: nameAr || null,
    unit,
    pack: pack == null ? null : cleanPacks([{ ...pack, active: true }])[0]!,
    opening: opening == null ? null : cleanOpening(opening),
    declaredCost:
      declaredCost == null ? null : valid(decimalInput(declaredCost)?.rescale(VALUE_SCALE), 'declaredCost'),
  };
}

function cleanOpening({
  quantity,
  unitCost,
}: NonNullable<CreateIngredient['opening']>): NewIngredient['opening'] {
  return {
    quantity: valid(positiveInput(quantity, OPENING_MAX), 'opening'),
    unitCost: unitCost == null ? null : valid(exactInput(unitCost, COST_SCALE), 'unitCost'),
  };
}

function valid(number: Fixed | null | undefined, field: string): string {
  if (!number) throw new RecipeInvalidError('recipe_quantity_invalid', { field });
  return number.toString();
}

const ANY_PRODUCT = 'SELECT 1 FROM product WHERE product_id = ?';
const CREATED_WITH_HASH = `SELECT 1 FROM audit_event
  WHERE action = 'cafe.ingredient_created' AND subject_id = ? AND +tenant_id = ?
    AND CASE WHEN json_valid(detail) THEN json_extract(detail, '$.h') END = ?`;

/** Whether this very request was answered before. Its audit event is what remembers it. */
function wasCreated(db: Db, tenantId: string, productId: string, hash: string): boolean {
  if (!db.get(ANY_PRODUCT, productId)) return false;
  if (!db.get(CREATED_WITH_HASH, productId, tenantId, hash))
    throw new IngredientRequestConflictError(productId);
  return true;
}

const FIRST_TAX_CATEGORY = `SELECT tax_category_id FROM tax_category WHERE tenant_id = ?
  ORDER BY effective_from > ?, name, tax_category_id LIMIT 1`;

/** Gives the SKU. Every product needs a price and a tax category, also one that is never sold. */
function insertProduct(db: Db, tenantId: string, productId: string, ingredient: NewIngredient): string {
  const tax = db.get<{ tax_category_id: string }>(
    FIRST_TAX_CATEGORY,
    tenantId,
    businessDateNow(db, tenantId),
  );
  if (!tax) throw ingredientRefusal('no_tax_category');
  const sku = nextSku(db, tenantId);
  const { nameFr, nameAr, unit } = ingredient;
  upsertProduct(db, {
    productId,
    tenantId,
    sku,
    nameFr,
    nameAr,
    unit,
    barcode: null,
    unitPrice: Fixed.zero(moneyScaleIn(db, tenantId)).toString(),
    taxCategoryId: tax.tax_category_id,
    active: true,
    cartonSize: null,
    reorderThreshold: null,
    costBasis: ingredient.declaredCost,
  });
  return sku;
}

// Compared as text, the longer first: the number may be too large for the database to count with.
const HIGHEST_NUMBER = `SELECT ltrim(substr(sku, 5), '0') AS digits FROM product
  WHERE tenant_id = ? AND ${NUMBERED_INGREDIENT}
  ORDER BY length(digits) DESC, digits DESC LIMIT 1`;

function nextSku(db: Db, tenantId: string): string {
  const highest = BigInt(db.get<{ digits: string }>(HIGHEST_NUMBER, tenantId)?.digits || 0);
  return `ING-${String(highest + 1n).padStart(4, '0')}`;
}

function receiveOpeningStock(
  ctx: EngineContext,
  place: Author & { outletId: string; productId: string },
  { quantity, unitCost }: NonNullable<NewIngredient['opening']>,
): string {
  return receiveStockInTx(ctx, {
    ...place,
    quantity: quantityOf(quantity),
    averageUnitCost: unitCost,
    movementUnitCost: unitCost,
    supplierId: null,
    note: 'Stock de départ',
  }).movementId;
}
