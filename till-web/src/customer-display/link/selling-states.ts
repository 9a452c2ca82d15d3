/*
 * Turns the till's own records into the states and context a customer display shows. A basket, a
 * listed order and a finished sale each have their builder, and these share the product fields and
 * the exact sums in cents. The functions change none of their inputs. Amounts stay decimal
 * strings, where an empty one means that no price is known yet.
 */
import { DEFAULT_CURRENCY } from '@kavru/domain/country-packs';
import type { Product, TaxCategory } from '../../api/records/catalogue.ts';
import {
  type DisplayContext,
  type DisplayLine,
  type DisplayMethod,
  type DisplayProduct,
  type DisplayState,
  type FeaturedProduct,
  IDLE,
} from '../../api/records/customer-display.ts';
import type { Sale } from '../../api/records/sales.ts';
import type { SessionSummary } from '../../api/records/session.ts';
import { type BasketLine, quantityNow } from '../../basket/basket.ts';
import type { TicketQuote } from '../../basket/use-quote.ts';
import { SHOWN_METHODS } from '../../checkout/payment-props.ts';
import { formatScaled, parseScaled } from '../../format/exact-numbers.ts';
import { offeredLanguages } from '../../language/translate.ts';
import { isPricedBeforeTax } from '../../products/before-tax.ts';
import { productImageUrl } from '../../products/product-photo.ts';

const FEATURED_MAX = 12;
/**
 * Sorts products without a quick key behind those with an ordinary one.
 */
const NO_QUICK_KEY = 9999;

export function basketDisplayState(
  basket: readonly BasketLine[],
  { quote, priced }: Pick<TicketQuote, 'quote' | 'priced'>,
  {
    paying,
    method,
    taxCategories = [],
  }: { paying: boolean; method: DisplayMethod | null; taxCategories?: readonly TaxCategory[] | undefined },
): DisplayState {
  // An emptied basket gives the idle state, even while `paying` is set.
  if (basket.length === 0) return IDLE;
  // Each line is priced by itself, so a line without a price yet shows empty amounts instead of a
  // neighbour's.
  const lines = basket.map((line) => displayLine(line, priced(line)));
  return {
    phase: paying ? 'paying' : 'basket',
    lines,
    itemCount: lines.length,
    taxAdded: basket.some(({ product }) => isPricedBeforeTax(product, taxCategories)),
    subtotal: quote?.subtotal ?? '',
    taxTotal: quote?.taxTotal ?? '',
    total: quote?.total ?? '',
    saving: savingOf(lines.map((line) => line.saving)),
    method: paying ? method : null,
  };
}

/** An order that is paid from the list of orders lies on no ticket: all there is to show is its total. */
export function orderDisplayState(total: string, method: DisplayMethod | null): DisplayState {
  const nothing = { lines: [], itemCount: 0, subtotal: '', taxTotal: '', saving: null };
  return { phase: 'paying', ...nothing, total, method };
}

/**
 * The quantity comes from `quantityNow`, which may prefer the priced one: a label line of 0.208
 * priced as 0.200 is shown as 0.200. The four discounts are added into one saving, so 1.50 and
 * 0.25 show as 1.75.
 */
function displayLine(line: BasketLine, priced: ReturnType<TicketQuote['priced']>): DisplayLine {
  const { key, product } = line;
  return {
    key,
    ...displayProduct(product),
    quantity: quantityNow(line, priced),
    ...(product.unit === 'piece' && product.unitLabel && { unitLabel: product.unitLabel }),
    unitPrice: priced?.unitPrice ?? '',
    lineTotal: priced?.lineTotal ?? '',
    saving: savingOf([
      priced?.discountAmount,
      priced?.basketDiscountShare,
      priced?.promotionDiscount,
      priced?.promotionBasketShare,
    ]),
    promotionName: priced?.promotionName ?? null,
  };
}

export function paidDisplayState({ total, changeGiven, receiptNumber, tenders }: Sale): DisplayState {
  // The set is taken after mapping to the shown names, so two terminal payments count as one
  // method, card. Terminal and cash leave two names and give mixed, as does a sale without
  // tenders.
  const [first, ...others] = new Set(tenders.map(({ method }) => SHOWN_METHODS[method]));
  return {
    phase: 'paid',
    total,
    paid: formatScaled(centsIn(tenders.map(({ amount }) => amount)), 2),
    change: changeGiven,
    receiptNumber: receiptNumber ?? null,
    method: first && others.length === 0 ? first : 'mixed',
  };
}

/**
 * `filter` makes a new array, so the sort leaves the caller's list alone. Sorting comes before the
 * cut, so the lowest quick keys are the ones kept.
 */
export function featuredProducts(products: readonly Product[]): FeaturedProduct[] {
  return products
    .filter(({ active, imageHash }) => active && imageHash)
    .sort((a, b) => (a.quickKeyOrder ?? NO_QUICK_KEY) - (b.quickKeyOrder ?? NO_QUICK_KEY))
    .slice(0, FEATURED_MAX)
    .map((product) => ({ ...displayProduct(product), price: product.unitPrice }));
}

/**
 * Currency, second language and buyer number label are left out where they match the defaults, so
 * the context names just what differs.
 */
export function shopContext({ store, locale }: SessionSummary): DisplayContext {
  const buyerId = locale?.pack?.buyerIds[0]?.label.fr;
  return {
    storeName: store.name,
    storeAddress: null,
    ...(locale && locale.currency !== DEFAULT_CURRENCY && { currency: locale.currency }),
    ...(!offeredLanguages().includes('ar') && { second: 'en' }),
    ...(buyerId && buyerId !== 'ICE' && { buyerId }),
  };
}

function displayProduct({ productId, nameFr, nameAr, unit, imageHash }: Product): DisplayProduct {
  return { name: nameFr, nameAr, unit, image: imageHash ? productImageUrl(productId, imageHash) : null };
}

type Amounts = readonly (string | null | undefined)[];

/**
 * Adds whole cents as bigints, free of rounding errors: 1.50 and 0.25 become 150 + 25 = 175.
 * Missing amounts go in as an empty string.
 */
function centsIn(amounts: Amounts): bigint {
  return amounts.reduce((sum, amount) => sum + parseScaled(amount ?? '', 2), 0n);
}

/**
 * Null rather than "0.00" when nothing was saved; a negative sum gives null too.
 */
function savingOf(amounts: Amounts): string | null {
  const cents = centsIn(amounts);
  return cents > 0n ? formatScaled(cents, 2) : null;
}
