/*
 * Walks the trading days of a period and books each reduction three times: under its kind and
 * reason, under the member of staff, and in the grand total. `grantsOf` flattens a day's sales and
 * sale lines into a list of grants, and the report generator adds these up, yielding after each
 * day. Ranking and formatting wait until the last day is in. Amounts stay `Fixed` up to that point
 * and leave as strings.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { compareFrench } from '@kavru/domain/text-order';
import { mapSliced, type Sliced, sortSliced } from '../slices.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { type Period, type ShopDay, tradingDays } from './active-days.ts';
import { figureOf, tallyIn } from './stored-figures.ts';

/** In the order of the report, each with the total that it counts in. */
const COUNTED_AS = {
  line_discount: 'discounts',
  basket_discount: 'discounts',
  price_override: 'overrides',
  promotion: 'promotions',
} as const;

export type DiscountKind = keyof typeof COUNTED_AS;

/**
 * Object keys keep the order in which they are written, so moving an entry of `COUNTED_AS` also
 * moves its rows in `byReason`.
 */
const KIND_ORDER = Object.keys(COUNTED_AS);

/** What staff gave of their own accord. A changed price counts with what its line brought, without tax. */
interface Concessions {
  discountCount: number;
  discountAmount: string;
  overrideCount: number;
  overrideSales: string;
}

export interface DiscountSummaryReport {
  from: string;
  to: string;
  totals: Concessions & { promotionCount: number; promotionAmount: string };
  byReason: { kind: DiscountKind; reason: string; count: number; amount: string }[];
  /**
   * `saleCount` is of all the sales a person made in the period, reduced or not.
   */
  byCashier: ({ staffId: string } & Concessions & { saleCount: number })[];
}

interface Counted {
  count: number;
  amount: Fixed;
}

type Tally = Record<(typeof COUNTED_AS)[DiscountKind], Counted> & { saleCount: number };

/** What was taken off prices in a period, why, and by whom. Returns take nothing back here. */
export function* discountSummaryReport(db: Db, period: Period): Sliced<DiscountSummaryReport> {
  const scale = moneyScaleIn(db, period.tenantId);
  // A function, because counters are changed in place: one shared object would mix the figures of
  // every tally.
  const none = (): Counted => ({ count: 0, amount: Fixed.zero(scale) });
  const newTally = (): Tally => ({ discounts: none(), overrides: none(), promotions: none(), saleCount: 0 });
  const total = newTally();
  const cashiers = new Map<string, Tally>();
  const reasons = new Map<string, Counted & Pick<Grant, 'kind' | 'reason'>>();

  for (const day of tradingDays(db, period)) {
    const sales = db.all<SaleRow>(SALES, day);
    // Runs for sales without any grant too, so staff who gave nothing away also get a tally here.
    for (const { staffId } of sales) tallyIn(cashiers, staffId, newTally).saleCount += 1;
    for (const { kind, reason, staffId, amount } of grantsOf(db, day, sales, scale)) {
      // The kind is part of the key, so the same words given for a line and for a basket make two
      // rows.
      const ofReason = tallyIn(reasons, `${kind}|${reason}`, () => ({ kind, reason, ...none() }));
      const cashier = tallyIn(cashiers, staffId, newTally);
      // A basket discount of 2.00 adds 1 and 2.00 to its reason, to the cashier's `discounts` and
      // to the total `discounts`. A line discount goes to the same two `discounts` but to another
      // reason.
      for (const counted of [ofReason, cashier[COUNTED_AS[kind]], total[COUNTED_AS[kind]]]) {
        counted.count += 1;
        counted.amount = counted.amount.add(amount);
      }
    }
    yield;
  }

  // Kind outweighs amount: a line discount of 1.00 stands before a promotion of 500.00.
  const ranked = yield* sortSliced(
    [...reasons.values()],
    (a, b) =>
      KIND_ORDER.indexOf(a.kind) - KIND_ORDER.indexOf(b.kind) ||
      b.amount.cmp(a.amount) ||
      compareFrench(a.reason, b.reason),
  );
  const { promotions } = total;
  // Staff with neither a discount nor an override are left out of `byCashier`, even where
  // promotions ran on their sales.
  return {
    from: period.from,
    to: period.to,
    totals: {
      ...concessionsOf(total),
      promotionCount: promotions.count,
      promotionAmount: promotions.amount.toString(),
    },
    byReason: yield* mapSliced(ranked, (group) => ({ ...group, amount: group.amount.toString() })),
    byCashier: [...cashiers]
      .filter(([, { discounts, overrides }]) => discounts.count + overrides.count > 0)
      .sort(
        ([, a], [, b]) => b.discounts.amount.cmp(a.discounts.amount) || b.overrides.count - a.overrides.count,
      )
      .map(([staffId, tally]) => ({ staffId, ...concessionsOf(tally), saleCount: tally.saleCount })),
  };
}

function concessionsOf({ discounts, overrides }: Tally): Concessions {
  return {
    discountCount: discounts.count,
    discountAmount: discounts.amount.toString(),
    overrideCount: overrides.count,
    overrideSales: overrides.amount.toString(),
  };
}

interface Grant {
  kind: DiscountKind;
  reason: string;
  staffId: string;
  amount: Fixed;
}

/**
 * Lines share these fields with sales, which lets `grant` take either.
 */
type SaleRow = { staffId: string } & Record<
  'discount' | 'discountReason' | 'promotion' | 'promotionName',
  string | null
>;
type LineRow = SaleRow & { overrideReason: string | null; subtotal: string };

const SALES = `SELECT staff_id AS staffId, basket_discount_total AS discount, basket_discount_reason AS discountReason,
    promotion_basket_total AS promotion, promotion_basket_name AS promotionName
  FROM sale WHERE tenant_id = @tenantId AND business_date = @date`;

/** Most lines went at their price, and need not leave the database. */
const LINES = `SELECT s.staff_id AS staffId, l.discount_amount AS discount, l.discount_reason AS discountReason,
    l.promotion_discount AS promotion, l.promotion_name AS promotionName, l.override_reason AS overrideReason,
    l.line_subtotal AS subtotal
  FROM sale s JOIN sale_line l ON l.sale_id = s.sale_id
  WHERE s.tenant_id = @tenantId AND s.business_date = @date AND (l.override_reason IS NOT NULL
    OR trim(l.discount_amount, '0.') <> '' OR trim(l.promotion_discount, '0.') <> '')`;

function grantsOf(db: Db, day: ShopDay, sales: readonly SaleRow[], scale: number): Grant[] {
  const grants: Grant[] = [];
  const grant = (
    kind: DiscountKind,
    { staffId }: SaleRow,
    reason: string | null,
    stored: string | null,
  ): void => {
    // For an override this is what the line brought, not the difference from the old price.
    const amount = figureOf(stored, scale);
    // A price that was changed to nothing is the one the owner most wants to see.
    if (amount.isZero() && kind !== 'price_override') return;
    // Missing and blank reasons meet under one dash, which gives them a single row per kind.
    grants.push({ kind, reason: reason?.trim() || '—', staffId, amount });
  };
  for (const sale of sales) {
    grant('basket_discount', sale, sale.discountReason, sale.discount);
    grant('promotion', sale, sale.promotionName, sale.promotion);
  }
  // The query has dropped lines with nothing to report: trimming zeros and dots leaves nothing of
  // 0.00, but a 1 of 10.00. A line that stays can give up to three grants.
  for (const line of db.all<LineRow>(LINES, day)) {
    grant('line_discount', line, line.discountReason, line.discount);
    // Compared with null, so an override noted with a blank reason still counts.
    if (line.overrideReason !== null) grant('price_override', line, line.overrideReason, line.subtotal);
    grant('promotion', line, line.promotionName, line.promotion);
  }
  return grants;
}
