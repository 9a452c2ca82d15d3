import { Fixed } from '@kavru/decimal/fixed';
import { compareFrench } from '@kavru/domain/text-order';
import { addDays, daysBetween } from '@kavru/domain/time/local-time';
import { mapSliced, type Sliced, sortSliced } from '../slices.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { NAMES_A_CUSTOMER } from '../store/speed-indexes.ts';
import { allTime, type Period, tradingDays } from './active-days.ts';
import { figureOf, type Sign, tallyIn } from './stored-figures.ts';

interface ActiveCustomer {
  customerId: string;
  displayName: string;
  visits: number;
  /** Of all time. */
  lastPurchaseDate: string;
}

export interface CustomerActivityReport {
  from: string;
  to: string;
  inactiveDays: number;
  /** Amounts include tax, less refunds. */
  best: (ActiveCustomer & { net: string; averageBasket: string })[];
  inactive: (ActiveCustomer & { daysSince: number; lifetimeNet: string })[];
}

export interface CustomerActivityRequest extends Period {
  today: string;
  inactiveDays: number;
  /** Of the best; four times as many inactive customers are listed. */
  limit?: number | undefined;
}

interface Purchases {
  visits: number;
  net: Fixed;
}

interface CustomerTally {
  customerId: string;
  inPeriod: Purchases;
  ever: Purchases;
  /** Empty while they only brought back what another till sold them. */
  lastPurchaseDate: string;
}

type NamedTally = CustomerTally & { displayName: string };

/** A sale that earned 0 points remembers its customer, but only credit or points make a visit. */
const IS_VISIT = `${NAMES_A_CUSTOMER} AND (customer_id IS NOT NULL OR loyalty_points IS NOT 0)`;

/** A return finds its sale by id alone: that may be the copy of another till's. */
const PURCHASES = `SELECT coalesce(customer_id, loyalty_customer_id) AS customerId, total AS amount, 1 AS sign
  FROM sale WHERE tenant_id = @tenantId AND business_date = @date AND ${IS_VISIT}
  UNION ALL
  SELECT coalesce(customer_id, loyalty_customer_id), r.refund_total, -1
  FROM "return" r CROSS JOIN sale s ON s.sale_id = r.original_sale_id
  WHERE r.tenant_id = @tenantId AND r.business_date = @date AND ${IS_VISIT}`;

const NAME = `SELECT display_name AS displayName FROM customer
  WHERE customer_id = ? AND tenant_id = ? AND active = 1 AND coalesce(anonymized_at, '') = ''`;

/** Who bought most in a period, and who has stopped coming. */
export function* customerActivityReport(
  db: Db,
  request: CustomerActivityRequest,
): Sliced<CustomerActivityReport> {
  const { tenantId, from, to, today, inactiveDays, limit = 50 } = request;
  const tallies = yield* tallyCustomers(db, request);
  const looked = yield* mapSliced(tallies, (tally): NamedTally[] => {
    const name = db.get<{ displayName: string }>(NAME, tally.customerId, tenantId);
    return name && tally.ever.visits > 0 ? [{ ...tally, ...name }] : [];
  });
  const named = looked.flat();

  const best = yield* sortSliced(
    named.filter(({ inPeriod }) => inPeriod.visits > 0),
    (a, b) =>
      b.inPeriod.net.cmp(a.inPeriod.net) ||
      b.inPeriod.visits - a.inPeriod.visits ||
      compareFrench(a.displayName, b.displayName),
  );
  const lapsedBefore = addDays(today, -inactiveDays);
  const inactive = yield* sortSliced(
    named.filter(({ lastPurchaseDate }) => lastPurchaseDate < lapsedBefore),
    (a, b) => daysBetween(b.lastPurchaseDate, a.lastPurchaseDate) || b.ever.net.cmp(a.ever.net),
  );
  return {
    from,
    to,
    inactiveDays,
    best: best
      .slice(0, limit)
      .map(({ customerId, displayName, inPeriod: { visits, net }, lastPurchaseDate }) => ({
        customerId,
        displayName,
        visits,
        net: net.toString(),
        averageBasket: net.div(Fixed.whole(visits), net.scale).toString(),
        lastPurchaseDate,
      })),
    inactive: inactive.slice(0, 4 * limit).map(({ customerId, displayName, ever, lastPurchaseDate }) => ({
      customerId,
      displayName,
      lastPurchaseDate,
      daysSince: daysBetween(lastPurchaseDate, today),
      visits: ever.visits,
      lifetimeNet: ever.net.toString(),
    })),
  };
}

/** A lifetime's purchases take the whole history, but only the sales that name somebody. */
function* tallyCustomers(db: Db, { tenantId, from, to }: Period): Sliced<CustomerTally[]> {
  const scale = moneyScaleIn(db, tenantId);
  const nothing = (): Purchases => ({ visits: 0, net: Fixed.zero(scale) });
  const tallies = new Map<string, CustomerTally>();
  for (const day of tradingDays(db, allTime(tenantId))) {
    const inPeriod = day.date >= from && day.date <= to;
    for (const { customerId, amount, sign } of db.all<{ customerId: string; amount: string; sign: Sign }>(
      PURCHASES,
      day,
    )) {
      const tally = tallyIn(tallies, customerId, () => ({
        customerId,
        inPeriod: nothing(),
        ever: nothing(),
        lastPurchaseDate: '',
      }));
      const spent = figureOf(amount, scale, sign);
      for (const purchases of inPeriod ? [tally.ever, tally.inPeriod] : [tally.ever]) {
        purchases.net = purchases.net.add(spent);
        if (sign === 1) purchases.visits += 1;
      }
      if (sign === 1) tally.lastPurchaseDate = day.date;
    }
    yield;
  }
  return [...tallies.values()];
}
