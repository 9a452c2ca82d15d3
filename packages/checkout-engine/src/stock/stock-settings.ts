import { asText } from '@kavru/domain/json-values';
import { quantityOf } from '../amounts.ts';
import type { Product } from '../catalogue/product-record.ts';
import { getProduct } from '../catalogue/product-record.ts';
import { SerialTrackingError } from '../catalogue/serial-tracking.ts';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { permittedAuthor } from '../input-rules.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { IngredientLotTrackedError } from './errors.ts';

/** As a form sends it: "2,5" is 2.5, and an empty text or null clears the field. */
type QuantityInput = string | number | null | undefined;

/** What is left out keeps its value. */
export interface SetStockSettings extends StaffRequest {
  productId: string;
  trackLots?: boolean | undefined;
  /** Below this quantity the product is to be ordered again. */
  stockMin?: QuantityInput;
  /** The level to order up to. */
  stockMax?: QuantityInput;
  /** Net content of one piece, for the price per kilogram or litre on its label. */
  contentQty?: QuantityInput;
  contentUnit?: string | null | undefined;
  preferredSupplierId?: string | null | undefined;
}

type StockSettings = Pick<
  Product,
  'trackLots' | 'stockMin' | 'stockMax' | 'preferredSupplierId' | 'contentQty' | 'contentUnit'
>;

const SAVE_SETTINGS = `UPDATE product SET track_lots = @trackLots, stock_min = @stockMin, stock_max = @stockMax,
    preferred_supplier_id = @preferredSupplierId, content_qty = @contentQty, content_unit = @contentUnit
  WHERE product_id = @productId`;

/** These settings belong to this till: they are no change of the catalogue that the cloud is told of. */
export function setStockSettings(ctx: EngineContext, params: SetStockSettings): Product {
  const { tenantId, productId } = params;
  const author = permittedAuthor(ctx, params, 'stock.settings', "change a product's stock settings");
  const product = getProduct(ctx.db, productId, tenantId);
  const settings = settingsAfter(ctx.db, product, params);
  if (params.trackLots) assertLotsFit(ctx.db, product);

  return withTransaction(ctx.db, () => {
    ctx.db.run(SAVE_SETTINGS, { ...settings, trackLots: settings.trackLots ? 1 : 0, productId });
    ctx.audit({
      ...author,
      action: 'catalogue.stock_settings_updated',
      subjectType: 'product',
      subjectId: productId,
      detail: settings,
    });
    return getProduct(ctx.db, productId, tenantId);
  });
}

const SUPPLIER_EXISTS = 'SELECT 1 FROM supplier WHERE supplier_id = ? AND tenant_id = ?';

function settingsAfter(db: Db, product: Product, params: SetStockSettings): StockSettings {
  const stockMin = quantityAfter(params.stockMin, product.stockMin, 'min');
  const stockMax = quantityAfter(params.stockMax, product.stockMax, 'max');
  if (stockMin !== null && stockMax !== null && quantityOf(stockMax).cmp(quantityOf(stockMin)) < 0) {
    throw new RangeError('max cannot be below min');
  }

  const content = quantityAfter(params.contentQty, product.contentQty, 'content');
  const contentQty = content === null || quantityOf(content).isZero() ? null : content;
  const contentUnit = params.contentUnit === undefined ? product.contentUnit : params.contentUnit || null;
  if (contentUnit !== null && contentUnit !== 'kg' && contentUnit !== 'L') {
    throw new RangeError('content unit must be kg or L');
  }
  if ((contentQty === null) !== (contentUnit === null)) {
    throw new RangeError('give both the net content and its unit, or neither');
  }

  const preferredSupplierId =
    params.preferredSupplierId === undefined
      ? product.preferredSupplierId
      : params.preferredSupplierId || null;
  if (preferredSupplierId !== null && !db.get(SUPPLIER_EXISTS, preferredSupplierId, product.tenantId)) {
    throw new RangeError(`unknown supplier ${preferredSupplierId}`);
  }
  const trackLots = params.trackLots ?? product.trackLots;
  return { trackLots, stockMin, stockMax, preferredSupplierId, contentQty, contentUnit };
}

function quantityAfter(input: QuantityInput, current: string | null, field: string): string | null {
  if (input === undefined) return current;
  const text = input === null ? '' : asText(input).trim();
  if (text === '') return null;
  const given = quantityOf(text.replace(',', '.'));
  if (given.isNegative()) throw new RangeError(`${field} cannot be negative`);
  return given.toString();
}

// What cannot be tracked by lot

function assertLotsFit(db: Db, product: Product): void {
  assertNoCafeRecipeUse(db, product.productId);
  if (!product.trackLots && product.serialTracking) {
    throw new SerialTrackingError(
      'this product is tracked by serial number: it cannot also be tracked by lot',
    );
  }
}

const CAFE_RECIPE_USE = `SELECT 1 WHERE
  EXISTS (SELECT 1 FROM cafe_ingredient WHERE product_id = @productId AND archived_at IS NULL)
  OR EXISTS (SELECT 1 FROM recipe WHERE product_id = @productId AND active = 1)`;

/** What a recipe takes out of stock names no lot. */
function assertNoCafeRecipeUse(db: Db, productId: string): void {
  if (db.get(CAFE_RECIPE_USE, { productId })) throw new IngredientLotTrackedError(productId);
}
