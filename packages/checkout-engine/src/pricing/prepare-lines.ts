import { Fixed } from '@kavru/decimal/fixed';
import type { OrderMode } from '@kavru/domain/cafe/order-modes';
import { isZeroAmount } from '@kavru/domain/money';
import { QUANTITY_SCALE, RATE_SCALE } from '@kavru/domain/scales';
import { assertQuantityInBounds } from '../amounts.ts';
import type { CartonBreakdown, NewlyOrdered, SaleLineRequest } from '../basket/requests.ts';
import { ProductInactiveError, ProductNotListedError } from '../catalogue/errors.ts';
import { getProduct, type Product } from '../catalogue/product-record.ts';
import { positiveLabelPrice, quantityFromLabelPrice } from '../catalogue/scale-labels.ts';
import { getTaxCategory, type TaxCategory } from '../catalogue/tax-categories.ts';
import type { FrozenOrder } from '../order-book/order-records.ts';
import type { Db } from '../store/db.ts';
import { type AvailabilityFilter, ProductSoldOutError } from './cafe/pricing-plan.ts';
import { CartonConversionError } from './errors.ts';
import { assertFrozenTax } from './frozen-prices.ts';

/** A requested line with its product and tax, checked against both. */
export interface PreparedLine {
  /** As requested, but with the quantity that a scale's label stands for at this price. */
  input: SaleLineRequest;
  product: Product;
  /** With the rate at which this line is taxed. */
  taxCategory: TaxCategory;
  /** Taxed at the rate of the order mode, not at the usual one. */
  modeRated: boolean;
}

export interface Preparation {
  tenantId: string;
  lines: readonly SaleLineRequest[];
  at: number;
  scale: number;
  orderMode?: OrderMode | null | undefined;
  frozen: FrozenOrder | null;
  needsAvailability: AvailabilityFilter;
  soldOut: ReadonlySet<string>;
}

export function prepareLines(db: Db, p: Preparation): PreparedLine[] {
  return p.lines.map((input, index) => {
    const product = productAtPrice(db, p, index, input.productId);
    const ordered = p.needsAvailability(index);
    if (ordered) assertOnSale(product, ordered, p.soldOut);
    const taxCategory = getTaxCategory(db, product.taxCategoryId, p.tenantId);
    if (p.frozen) assertFrozenTax(p.frozen, index, taxCategory);
    const modeRate = rateOfMode(taxCategory, p.orderMode);
    // An order that was sent is paid also when the carton has another size by now, and as the scale weighed it.
    const sold = p.frozen ? input : asLabelled(product, input, p.scale);
    if (input.cartonBreakdown && !p.frozen) assertCartons(product, input.cartonBreakdown, sold.quantity);
    return {
      input: sold,
      product,
      taxCategory: modeRate === null ? taxCategory : { ...taxCategory, ratePercent: modeRate },
      modeRated: modeRate !== null,
    };
  });
}

/** An order that was sent keeps the prices of that moment; everything else sells at today's. */
function productAtPrice(db: Db, p: Preparation, index: number, productId: string): Product {
  const product = getProduct(db, productId, p.tenantId, p.at);
  const frozenPrice = p.frozen?.lines[index]?.priced.baseUnitPrice;
  return frozenPrice === undefined ? product : { ...product, unitPrice: frozenPrice };
}

function assertOnSale(product: Product, ordered: NewlyOrdered, soldOut: ReadonlySet<string>): void {
  const { productId, sku, nameFr } = product;
  if (!product.active) {
    throw new ProductInactiveError(`product ${productId} (${sku}) is archived and cannot be sold`);
  }
  if (!product.listed) throw new ProductNotListedError(sku, nameFr);
  if (soldOut.has(productId)) throw new ProductSoldOutError(productId, nameFr, ordered);
}

/**
 * The rate for eating in, taking away or delivery where it differs from the usual one. Only where the tax is in
 * the price: what the guest pays never depends on the mode.
 */
function rateOfMode(category: TaxCategory, mode: OrderMode | null | undefined): string | null {
  const rate = mode && category.inclusive ? category.rateByMode?.[mode] : undefined;
  if (rate === undefined) return null;
  const usual = Fixed.fromString(category.ratePercent, RATE_SCALE);
  return Fixed.fromString(rate, RATE_SCALE).eq(usual) ? null : rate;
}

function assertCartons(product: Product, breakdown: CartonBreakdown, quantity: string): void {
  const { productId, cartonSize } = product;
  if (cartonSize === null) {
    throw new CartonConversionError(`product ${productId} has no cartonSize set; cannot sell by carton`);
  }
  const { cartons, units } = breakdown;
  const expected = Fixed.fromString(cartons, QUANTITY_SCALE)
    .times(cartonSize)
    .add(Fixed.fromString(units, QUANTITY_SCALE));
  if (!expected.eq(Fixed.fromString(quantity, QUANTITY_SCALE))) {
    throw new CartonConversionError(
      `${cartons} carton(s) of ${cartonSize} + ${units} unit(s) = ${expected}, but quantity given was ${quantity}`,
    );
  }
}

/** For goods that cost far more by now than their label says: the quantity asked for would be sold for next to nothing. */
const LEAST_QUANTITY = Fixed.fromUnits(1n, QUANTITY_SCALE);

/**
 * The customer pays what the scale's label says, whatever the goods cost by now. Their quantity is the one that a new
 * scan of the label would give, as long as they have a price.
 */
function asLabelled(product: Product, input: SaleLineRequest, scale: number): SaleLineRequest {
  const { labelPrice } = input;
  if (!labelPrice) return input;
  const { sku, unitPrice } = product;
  if (input.unitPriceOverride != null) {
    throw new RangeError(`a price-embedded label line cannot also carry a price override (product ${sku})`);
  }
  const paid = positiveLabelPrice(labelPrice, scale);
  if (isZeroAmount(unitPrice)) return input;
  const labelled = quantityFromLabelPrice(paid, unitPrice, scale);
  assertQuantityInBounds(labelled);
  return { ...input, quantity: (labelled.isZero() ? LEAST_QUANTITY : labelled).toString() };
}
