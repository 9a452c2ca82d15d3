import { Fixed } from '@kavru/decimal/fixed';
import { canonicalJson } from '@kavru/domain/canonical-json';
import { newId } from '@kavru/domain/ids-and-hashes';
import { storedAmount } from '@kavru/domain/money';
import { quantityOf, sumOf } from '../amounts.ts';
import type { SaleLineRequest } from '../basket/requests.ts';
import { resolveStation } from '../cafe-menu/product-settings.ts';
import { productCategoryId } from '../catalogue/product-record.ts';
import { kitchenKey, qtyText } from '../kitchen/tickets/ticket-lines.ts';
import { CompedLineChangedError } from '../order-book/order-errors.ts';
import {
  type OrderLineInput,
  type OrderRevision,
  pricingInputs,
  type RevisionLine,
} from '../order-book/order-records.ts';
import { lineGrossOf } from '../pricing/cafe/line-gross.ts';
import { CafeLineIdDuplicateError } from '../pricing/cafe/pricing-plan.ts';
import { type PricingOptions, priceBasket } from '../pricing/price-basket.ts';
import type { PricedLine } from '../pricing/priced-line.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';

// The ids of lines

export function assertDistinctLineIds(lines: readonly Pick<SaleLineRequest, 'cafeLineId'>[]): void {
  const seen = new Set<string>();
  for (const { cafeLineId } of lines) {
    if (cafeLineId == null) continue;
    if (seen.has(cafeLineId)) throw new CafeLineIdDuplicateError(cafeLineId);
    seen.add(cafeLineId);
  }
}

/** A line that is new to an order gets its id here, whatever id the request gave it. */
export function assignCafeLineIds(lines: readonly SaleLineRequest[]): OrderLineInput[] {
  assertDistinctLineIds(lines);
  return lines.map((line) => ({ ...line, cafeLineId: newId() }));
}

/** Of several lines with one id the last one counts. */
export function linesById(lines: readonly RevisionLine[]): Map<string, RevisionLine> {
  return new Map(lines.map((line) => [line.input.cafeLineId, line]));
}

/**
 * A scale's label whose price changed since the scan is sold as another quantity, and only that can be refunded. What the
 * kitchen has been sent stays as much as it was.
 */
export function asSold(
  lines: readonly OrderLineInput[],
  sold: readonly PricedLine[],
  sent: ReadonlyMap<string, RevisionLine> = new Map(),
): OrderLineInput[] {
  return lines.map((line, index) => {
    if (!line.labelPrice) return line;
    const earlier = sent.get(line.cafeLineId)?.input;
    const isSent = earlier?.productId === line.productId && earlier.labelPrice === line.labelPrice;
    return { ...line, quantity: isSent ? earlier.quantity : qtyText(quantityOf(sold[index]!.quantity)) };
  });
}

// From priced lines to those of a revision

/** What a revision says about the content of its order. */
export type RevisionContent = Pick<OrderRevision, 'lines' | 'pricedBasket' | 'total'>;

export interface LinesToPrice extends Pick<PricingOptions, 'businessDate' | 'validateAvailability'> {
  tenantId: string;
  outletId: string;
  at: number;
  inputs: readonly OrderLineInput[];
  defaultStation: string;
  /** The lines of the revision before. What they have stays on sale, and what is on the house there stays so. */
  previous?: readonly RevisionLine[];
  /** The order began at another till, whose stations may differ: what was sent stays where it is being made. */
  isTakenOver?: boolean;
}

/** The content of a revision at today's prices. */
export function priceRevision(db: Db, p: LinesToPrice): RevisionContent {
  const { tenantId, outletId, at, businessDate, inputs, defaultStation, previous } = p;
  const before = linesById(previous ?? []);
  const basket = priceBasket(db, {
    tenantId,
    lines: pricingInputs(inputs.map((input) => ({ ...before.get(input.cafeLineId), input }))),
    basketDiscount: null,
    at,
    outletId,
    businessDate,
    cafeSale: true,
    validateAvailability: p.validateAvailability ?? (previous ? 'added-only' : 'all'),
    baseLines: previous?.map((line) => line.input),
  });
  const { lines, total } = buildRevisionLines(db, {
    tenantId,
    inputs: asSold(inputs, basket.lines, before),
    priced: basket.lines,
    defaultStation,
  });
  return {
    lines: lines.map((line, index) => {
      const earlier = before.get(line.input.cafeLineId);
      const station = (p.isTakenOver && earlier?.station) || line.station;
      return keepComp({ ...line, station }, earlier, basket.lines[index]!);
    }),
    pricedBasket: pricedBasketOf(basket.promotionBasket),
    total,
  };
}

export function pricedBasketOf(
  chosen: { promotionId: string; name: string; total: Fixed | string } | null,
): OrderRevision['pricedBasket'] {
  return {
    promotion: chosen && {
      promotionId: chosen.promotionId,
      discount: chosen.total.toString(),
      name: chosen.name,
    },
  };
}

const IS_INCLUSIVE =
  'SELECT 1 FROM tax_category WHERE tax_category_id = ? AND tenant_id = ? AND inclusive = 1';

export function buildRevisionLines(
  db: Db,
  p: {
    tenantId: string;
    inputs: readonly OrderLineInput[];
    priced: readonly PricedLine[];
    defaultStation: string;
  },
): Pick<RevisionContent, 'lines' | 'total'> {
  const { tenantId } = p;
  const scale = moneyScaleIn(db, tenantId);
  const zero = Fixed.zero(scale).toString();
  const lines = p.inputs.map((input, index): RevisionLine => {
    const priced = p.priced[index];
    if (priced?.productId !== input.productId || priced.cafeLineId !== input.cafeLineId) {
      throw new Error('priced lines do not match the order lines');
    }
    const { productId, promotionId, taxCategoryId } = priced;
    return {
      input: storedInput(input, priced),
      nameFr: priced.nameFr ?? '',
      nameAr: priced.nameAr ?? null,
      station: resolveStation(db, tenantId, productId, productCategoryId(db, productId), p.defaultStation),
      modifiers: priced.modifiers ?? [],
      combo: priced.combo ?? null,
      priced: {
        baseUnitPrice: priced.baseUnitPrice ?? priced.unitPrice,
        effectiveUnitPrice: priced.unitPrice,
        taxCategoryId,
        taxRate: priced.taxRatePercent,
        taxInclusive: db.get(IS_INCLUSIVE, taxCategoryId, tenantId) !== undefined,
        promotion: promotionId
          ? {
              promotionId,
              discount: priced.promotionDiscount ?? zero,
              name: priced.promotionName ?? promotionId,
            }
          : null,
        comboShare: priced.combo ? (priced.comboShare ?? zero) : null,
        lineGross: lineGrossOf(priced, scale).toString(),
      },
    };
  });
  return { lines, total: totalOf(lines, scale) };
}

/** What was given by hand belongs to the sale. The note is kept as pricing read it: blanks around it are no change. */
function storedInput(input: OrderLineInput, { kitchenNote }: PricedLine): OrderLineInput {
  const { discount: _discount, lotId: _lotId, kitchenNote: _asTyped, ...kept } = input;
  return { ...kept, unitPriceOverride: null, overrideReason: null, ...(kitchenNote && { kitchenNote }) };
}

export function totalOf(lines: readonly RevisionLine[], scale: number): string {
  const grosses = lines.map((line) => storedAmount(line.priced.lineGross, scale));
  return sumOf(grosses, scale).toString();
}

/** What is on the house stays as it was offered; only what it would have cost follows the new prices. */
function keepComp(line: RevisionLine, previous: RevisionLine | undefined, priced: PricedLine): RevisionLine {
  if (!previous?.comp) return line;
  if (kitchenKey(line) !== kitchenKey(previous)) throw new CompedLineChangedError(line.input.cafeLineId);
  return {
    ...line,
    comp: { ...previous.comp, originalGross: priced.discountAmount ?? line.priced.lineGross },
  };
}

// Comparing two revisions

export function sameForKitchen(a: readonly RevisionLine[], b: readonly RevisionLine[]): boolean {
  const keysOf = (lines: readonly RevisionLine[]): string => lines.map(kitchenKey).sort().join('\n');
  return keysOf(a) === keysOf(b);
}

export function samePrices(a: RevisionContent, b: RevisionContent): boolean {
  const pricesOf = ({ lines, pricedBasket }: RevisionContent): string =>
    canonicalJson([
      Object.fromEntries(lines.map((line) => [line.input.cafeLineId, line.priced])),
      pricedBasket,
    ]);
  return pricesOf(a) === pricesOf(b);
}

/** The kitchen does not care for them, but the payment takes them from the order: a wrong one must be correctable. */
export function sameSerials(a: readonly RevisionLine[], b: readonly RevisionLine[]): boolean {
  const before = linesById(a);
  const serialsOf = (line: RevisionLine | undefined): string => JSON.stringify(line?.input.serials ?? []);
  return b.every((line) => serialsOf(line) === serialsOf(before.get(line.input.cafeLineId)));
}

/** Whether something that the guest left as it was costs something else now. */
export function pricesChanged(previous: readonly RevisionLine[], next: readonly RevisionLine[]): boolean {
  const before = linesById(previous);
  return next.some((line) => {
    const earlier = before.get(line.input.cafeLineId);
    return (
      earlier && kitchenKey(earlier) === kitchenKey(line) && unitPriceKey(earlier) !== unitPriceKey(line)
    );
  });
}

function unitPriceKey({ priced, combo }: RevisionLine): string {
  return canonicalJson({
    e: priced.effectiveUnitPrice,
    p: priced.promotion?.discount ?? null,
    c: combo && [combo.comboPrice, combo.upcharge],
  });
}
