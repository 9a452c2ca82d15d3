import { Fixed } from '@kavru/decimal/fixed';
import { storedAmount } from '@kavru/domain/money';
import { HUNDRED } from '@kavru/domain/percent';
import { RATE_SCALE } from '@kavru/domain/scales';
import { quantityOf, sumOf, sumOfStored } from '../amounts.ts';
import {
  type Product,
  type ProductUnit,
  productsByIds,
  type SerialTracking,
} from '../catalogue/product-record.ts';
import { isTaxOnTop } from '../catalogue/tax-categories.ts';
import { returnedBefore } from '../returns/returned-lines.ts';
import type { SaleLine, SaleLineSerial } from '../sales/sale-types.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';

/** What the buyer kept of a line that was sold, or what is offered to them. */
export interface DocumentLine {
  productId: string;
  sku: string | null;
  nameFr: string;
  nameAr: string | null;
  unit: ProductUnit | null;
  unitLabel?: string;
  quantity: string;
  unitPrice: string;
  taxRatePercent: string;
  lineSubtotal: string;
  taxAmount: string;
  lineTotal: string;
  /** With tax. It is taken off already. */
  discount: string | null;
  priceGroup?: string;
  listUnitPrice?: string;
  serials?: SaleLineSerial[];
  serialKind?: SerialTracking;
}

/** A sale, or a priced basket, whose lines have no id and so no returns. */
interface Priced {
  lines: readonly SaleLine[];
  priceGroup?: { name: string };
}

/** The lines less what came back, at this till or another. A line that came back whole is left out. */
export function netLines(db: Db, tenantId: string, { lines, priceGroup }: Priced): DocumentLine[] {
  const scale = moneyScaleIn(db, tenantId);
  const productIds = [...new Set(lines.map((line) => line.productId))];
  const products = new Map(productsByIds(db, tenantId, productIds).map((found) => [found.productId, found]));

  return lines.flatMap((line) => {
    const returned = returnedBefore(db, line.lineId, scale);
    const quantity = quantityOf(line.quantity).sub(returned.quantity);
    if (quantity.isZero() || quantity.isNegative()) return [];
    const total = storedAmount(line.lineTotal, scale).sub(returned.total);
    const tax = storedAmount(line.taxAmount, scale).sub(returned.tax);
    const product = products.get(line.productId);
    const serials = serialsKept(db, line);
    const { listUnitPrice } = line;
    return {
      ...namesOf(line, product),
      quantity: quantity.toString(),
      unitPrice: line.unitPrice,
      taxRatePercent: line.taxRatePercent,
      lineSubtotal: total.sub(tax).toString(),
      taxAmount: tax.toString(),
      lineTotal: total.toString(),
      discount: discountOf(db, line, quantity, total),
      ...(listUnitPrice && priceGroup && { priceGroup: priceGroup.name, listUnitPrice }),
      ...(serials.length > 0 && { serials, serialKind: product?.serialTracking ?? 'serial' }),
    };
  });
}

/** A café line remembers what it was called when it was sold. */
function namesOf({ productId, nameFr, nameAr }: SaleLine, product: Product | undefined) {
  return {
    productId,
    sku: product?.sku ?? null,
    nameFr: nameFr || product?.nameFr || productId,
    nameAr: nameAr || product?.nameAr || null,
    unit: product?.unit ?? null,
    ...(product?.unit === 'piece' && product.unitLabel && { unitLabel: product.unitLabel }),
  };
}

const RETURNED_SERIALS = 'SELECT serial FROM return_line_serial WHERE original_line_id = ?';

function serialsKept(db: Db, { lineId, serials }: SaleLine): SaleLineSerial[] {
  if (!serials) return [];
  const returned = new Set(db.all<{ serial: string }>(RETURNED_SERIALS, lineId).map((row) => row.serial));
  return serials.filter(({ serial }) => !returned.has(serial));
}

/** What `quantity` would have cost with tax and without any reduction, less what it did cost. */
function discountOf(db: Db, line: SaleLine, quantity: Fixed, total: Fixed): string | null {
  const { scale } = total;
  const { discountAmount, basketDiscountShare, promotionDiscount, promotionBasketShare, comboShare } = line;
  const shares = [
    discountAmount,
    basketDiscountShare,
    promotionDiscount,
    promotionBasketShare,
    comboShare,
  ].map((share) => storedAmount(share ?? '0', scale));
  if (shares.every((share) => share.isZero())) return null;

  const listed = quantity.mulExact(storedAmount(line.unitPrice, scale));
  const withTax = HUNDRED.rescale(RATE_SCALE).add(rateOf(line.taxRatePercent));
  const full = taxComesOnTop(db, line, sumOf(shares, scale))
    ? listed.mulExact(withTax).div(HUNDRED, scale)
    : listed.rescale(scale);
  const discount = full.sub(total);
  return discount.isZero() || discount.isNegative() ? null : discount.toString();
}

/** The line's own figures tell, whatever became of its tax category. Only a line without any tax cannot. */
function taxComesOnTop(db: Db, line: SaleLine, reductions: Fixed): boolean {
  const stored = (amount: string) => storedAmount(amount, reductions.scale);
  if (stored(line.taxAmount).isZero()) return isTaxOnTop(db, line.taxCategoryId);
  const gross = line.labelPrice
    ? stored(line.labelPrice)
    : quantityOf(line.quantity).mul(stored(line.unitPrice), reductions.scale);
  return gross.sub(reductions).eq(stored(line.lineSubtotal));
}

function rateOf(percent: string): Fixed {
  return Fixed.fromString(percent, RATE_SCALE);
}

export interface DocumentTotals {
  /** One entry for each rate as the lines write it, the lowest first. */
  vat: { ratePercent: string; base: string; tax: string }[];
  subtotal: string;
  taxTotal: string;
  total: string;
}

export function totalsOf(lines: readonly DocumentLine[], scale: number): DocumentTotals {
  const sum = (some: readonly DocumentLine[], column: 'lineSubtotal' | 'taxAmount' | 'lineTotal') =>
    sumOfStored(some, column, scale).toString();
  const rates = [...new Set(lines.map((line) => line.taxRatePercent))].sort((a, b) =>
    rateOf(a).cmp(rateOf(b)),
  );
  return {
    vat: rates.map((ratePercent) => {
      const atRate = lines.filter((line) => line.taxRatePercent === ratePercent);
      return { ratePercent, base: sum(atRate, 'lineSubtotal'), tax: sum(atRate, 'taxAmount') };
    }),
    subtotal: sum(lines, 'lineSubtotal'),
    taxTotal: sum(lines, 'taxAmount'),
    total: sum(lines, 'lineTotal'),
  };
}
