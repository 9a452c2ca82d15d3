/*
 * Fetches the till's reports and compares their figures with sums over the sales and returns that
 * the ledger holds. `periodOf` selects these once for a range of days and bundles them with
 * helpers for net amounts, takings and tips; the other functions each take that bundle and check
 * one or more reports. A difference is added to the ledger's disagreements and does not stop the
 * run. The selection is made when `periodOf` is called, so sales and returns booked later are not
 * in it.
 */
import type { Return } from '@kavru/checkout-engine/returns/return-record';
import type { Sale } from '@kavru/checkout-engine/sales/sale-types';
import { cents, divided, fine, milli, sum, total } from './arithmetic.ts';
import { type Ledger, paidBy } from './ledger.ts';

// Every report over some days, against the ledger.

export type Period = ReturnType<typeof periodOf>;

/**
 * Both ends are included. Dates are compared as text, which needs a form that sorts by day. A
 * return is selected by its own date, so its sale may lie outside the period.
 */
export function periodOf(ledger: Ledger, from: string, to: string) {
  const within = ({ businessDate }: { businessDate: string }) => businessDate >= from && businessDate <= to;
  const [sales, returns] = [ledger.sales.filter(within), ledger.returns.filter(within)];
  // `sign` lets sold and returned lines be summed together, and `asSold` leads from either kind to
  // the line of the sale.
  const sold = sales.flatMap((sale) => sale.lines.map((line) => ({ ...line, sign: 1n, asSold: line })));
  const returned = returns.flatMap((posted) =>
    posted.lines.map((line) => {
      // Searched in all sales of the ledger, not just those of the period, as the dish may have
      // been sold earlier.
      const asSold = ledger.saleOf(posted).lines.find(({ lineId }) => lineId === line.originalLineId)!;
      return { ...line, sign: -1n, asSold };
    }),
  );
  const lines = [...sold, ...returned];
  return {
    ledger,
    from,
    to,
    sales,
    returns,
    sold,
    returned,
    lines,
    query: `from=${from}&to=${to}`,
    // Returned lines carry positive amounts, so they are subtracted: 5_000n sold and 1_200n
    // returned is 3_800n.
    net: (name: 'lineSubtotal' | 'taxAmount' | 'lineTotal') => total(sold, name) - total(returned, name),
    /** Of the sales that fit, and of their returns. */
    takings(fits: (sale: Sale) => unknown) {
      // A return is judged by its original sale, so a refund falls under the same mode, table or
      // customer as the sale it undoes.
      const salesTotal = total(sales.filter(fits), 'total');
      const refundTotal = total(
        returns.filter((one: Return) => fits(ledger.saleOf(one))),
        'refundTotal',
      );
      return { salesTotal, refundTotal, net: salesTotal - refundTotal };
    },
    // Returns do not lower tips; only a sale in `cancelledTips` loses its tip. It is found by
    // identity, so that list must hold the very objects of `ledger.sales`.
    tips: (fits: (sale: Sale) => unknown = () => true) =>
      sum(
        sales.filter((sale) => fits(sale) && !ledger.cancelledTips.includes(sale)),
        (sale) => cents(sale.tip?.amount),
      ),
  };
}

export async function holdDailyReport({
  ledger,
  from: date,
  sales,
  returns,
  sold,
  tips,
}: Period): Promise<void> {
  // Only the first day is asked for, so the period must be a single day for the sums to match.
  const report = await ledger.house.get(`/api/reports/daily?date=${date}`);
  const what = `report of ${date}`;
  ledger.agreeOn(what, report, {
    saleCount: sales.length,
    returnCount: returns.length,
    refundTotal: total(returns, 'refundTotal'),
    subtotal: total(sales, 'subtotal'),
    taxTotal: total(sales, 'taxTotal'),
    total: total(sales, 'total'),
    receivable: total(sales, 'receivableAmount'),
  });
  // The cash tendered still holds the tip: 1_500n given for 1_000n and a tip of 200n returns 300n,
  // and 1_500n - 300n - 200n leaves the 1_000n that paid for goods.
  const cashKept = cents(report.cashTendered) - cents(report.changeGiven) - cents(report.tips?.cashTaken);
  // Cash, credit and the other methods must together cover the day's sales.
  const paid = cashKept + cents(report.receivable) + total(report.byMethod ?? [], 'amount');
  ledger.agree(`${what}, all payments`, paid, total(sales, 'total'));
  ledger.agree(`${what}, all rates`, total(report.byRate, 'tax'), total(sales, 'taxTotal'));
  for (const row of report.byRate) {
    // Rates are compared as numbers, so a different count of decimals in the text does not matter.
    // Returns stay out, as the report gives refunds on their own.
    const lines = sold.filter((line) => fine(line.taxRatePercent) === fine(row.ratePercent));
    ledger.agreeOn(`${what}, ${row.ratePercent} %`, row, {
      subtotal: total(lines, 'lineSubtotal'),
      tax: total(lines, 'taxAmount'),
    });
  }
  ledger.agreeOn(`${what}, mobile money`, report.mobileMoney, {
    amount: sum(sales, (sale) => paidBy(sale, 'mobile_money')),
  });
  ledger.agreeOn(`${what}, points refunded`, report.loyaltyRefunds, {
    amount: total(returns, 'refundToPoints'),
  });
  ledger.agreeOn(`${what}, tips`, report.tips, {
    total: tips(),
    cash: tips((sale) => sale.tip?.method === 'cash'),
  });
  ledger.agree(`${what}, tips by staff`, total(report.tips?.byStaff ?? [], 'total'), tips());
  // At most 200 sales are asked for, so the totals can only match on days with no more than that.
  const listed = await ledger.house.get(`/api/sales?date=${date}&limit=200`);
  ledger.agree(`sales listed for ${date}`, total(listed, 'total'), total(sales, 'total'));
}

export async function holdCafeReport({
  ledger,
  query,
  sales,
  lines,
  net,
  takings,
  tips,
}: Period): Promise<void> {
  const report = await ledger.house.get(`/api/reports/cafe?${query}`);
  const all = takings(() => true);
  ledger.agreeOn('café', report.summary, {
    ...all,
    saleCount: sales.length,
    netSubtotal: net('lineSubtotal'),
    netTax: net('taxAmount'),
  });
  ledger.agreeOn('café tips', report.summary.tips, { total: tips() });
  // Each breakdown has to add up to the same net takings, whichever way the sales are split.
  for (const part of ['products', 'stations', 'modes'])
    ledger.agree(`café ${part}`, total(report[part], 'net'), all.net);
  // Hours are held against sales before refunds, unlike the breakdowns above.
  ledger.agree('café hours', total(report.hours, 'salesTotal'), all.salesTotal);
  for (const row of report.modes) {
    // Sales without an order mode are gathered under `sans_commande`.
    ledger.agreeOn(
      `café ${row.mode}`,
      row,
      takings((sale) => (sale.orderMode ?? 'sans_commande') === row.mode),
    );
  }
  // Whether a line belonged to a formule is read from the sale, for returned lines too.
  const inFormules = lines.filter((line) => line.asSold.combo);
  ledger.agree(
    'café formules',
    total(report.formules, 'net'),
    sum(inFormules, (line) => line.sign * cents(line.lineTotal)),
  );
  ledger.agreeOn('café refunds', report.losses.refunds, {
    total: takings((sale) => sale.cafeOrderId).refundTotal,
  });
  ledger.agreeOn('café, passed over', report.skipped, {
    malformedModifiers: 0,
    malformedCombos: 0,
    unattributedLines: 0,
    malformedTickets: 0,
  });

  ledger.agreeOn('café margins', report.margins, { netSubtotal: net('lineSubtotal') });
  for (const row of report.margins.products) {
    const own = lines.filter((line) => line.productId === row.productId);
    // Uses the costs stored when the line was sold, so later deliveries do not change it. A
    // returned line takes its part of the cost off again.
    const cost = sum(own, ({ sign, quantity, asSold }) => sign * ledger.recordedCost(asSold, quantity));
    const netRevenue = sum(own, (line) => line.sign * cents(line.lineSubtotal));
    // The cost has ten decimals and is rounded to centimes just once, after the sum: 9n of beans
    // for 2000n at 150_000n is 2_700_000_000n, which gives 27n.
    ledger.agreeOn(`café margin of ${row.productId}`, row, { netRevenue, cost: divided(cost, 100_000_000n) });
  }
}

export async function holdRestaurantReport({
  ledger,
  query,
  sales,
  sold,
  takings,
  tips,
}: Period): Promise<void> {
  const report = await ledger.house.get(`/api/reports/restaurant?${query}`);
  const atTable = (sale: Sale) => sale.tableLabel;
  // Only sold lines count, so a later return does not lower the number or worth of what was
  // offered.
  const offered = sold.filter((line) => ledger.offered.has(line.cafeLineId ?? ''));
  // Checks are counted by order, since one order can be paid in several sales.
  ledger.agreeOn('restaurant', report.summary, {
    ...takings(atTable),
    tips: tips(atTable),
    checks: new Set(sales.filter(atTable).map((sale) => sale.cafeOrderId)).size,
    comps: offered.length,
    compTotal: sum(offered, (line) => ledger.worthOf(line)),
  });
  for (const part of ['waiters', 'days'])
    ledger.agree(`restaurant ${part}`, total(report[part], 'net'), takings(atTable).net);
  for (const check of report.openChecks) {
    // The quote may be refused because a price has changed; such a check is then not compared.
    const quote = await ledger.house.get(
      `/api/cafe/orders/${check.orderId}/quote`,
      'cafe_order_price_changed',
    );
    if (quote) ledger.agreeOn('an open check', check, { total: cents(quote.total) });
  }
}

/** At what the goods cost today. */
export async function holdMargins({ ledger, query, from, to, lines, net }: Period): Promise<void> {
  const { get, coin } = ledger.house;
  // Thousandths of each ingredient at four decimals, divided by 1000, give a unit cost with four
  // decimals: 9n at 150_000n is 1_350n. Only the product is known here, so options such as oat
  // milk or an extra shot are left out.
  const unitCost = (productId: string) =>
    divided(
      sum(Object.entries(ledger.usesOf({ productId })), ([name, each]) => each * ledger.averageCosts[name]!),
      1000n,
    );
  // Rounded line by line to the coin, unlike the café margins: 2000n at 1_350n is 27n. The sign
  // makes returned lines lower the cost.
  const cost = sum(lines, (line) =>
    divided(line.sign * milli(line.quantity) * unitCost(line.productId), 100_000n, coin),
  );
  const revenue = net('lineSubtotal');
  const report = await get(`/api/margin-reports/margin?${query}`);
  ledger.agreeOn('margin', report.totals, { revenue, cost, margin: revenue - cost });
  for (const part of ['byProduct', 'byCategory', 'byDay'])
    ledger.agree(`margin ${part}`, total(report[part], 'margin'), revenue - cost);

  // An expense counts on the day it was paid, both ends included, unless it was voided.
  const standing = ledger.expenses.filter(({ date, voided }) => !voided && date >= from && date <= to);
  const expensesTotal = sum(standing, (expense) => expense.amount);
  const { pnl } = await get(`/api/profit-and-loss?${query}`);
  ledger.agreeOn('profit and loss', pnl, {
    salesHt: revenue,
    cogs: cost,
    expensesTotal,
    net: revenue - cost - expensesTotal,
  });
}

export async function holdOtherReports({
  ledger,
  query,
  from,
  to,
  sales,
  returns,
  sold,
  net,
  takings,
}: Period): Promise<void> {
  const { get } = ledger.house;
  // Discounts are those given on sales; returns do not reduce them, while the history below is net
  // of returns.
  ledger.agreeOn('discounts', (await get(`/api/margin-reports/discounts?${query}`)).totals, {
    discountAmount: total(sold, 'discountAmount') + total(sold, 'basketDiscountShare'),
    promotionAmount: total(sold, 'promotionDiscount') + total(sold, 'promotionBasketShare'),
    overrideSales: total(
      sold.filter((line) => line.overrideReason),
      'lineSubtotal',
    ),
  });
  ledger.agreeOn('history', (await get(`/api/margin-reports/history?${query}`)).totals, {
    ttc: net('lineTotal'),
    ht: net('lineSubtotal'),
  });
  // Debts repaid by phone are money in without a sale, so they are added to what sales took by
  // mobile money.
  const repaid = sum(ledger.repaidByPhone, ({ date, amount }) => (date >= from && date <= to ? amount : 0n));
  ledger.agreeOn('mobile money', (await get(`/api/reports/mobile-money?${query}`)).totals[0], {
    in: sum(sales, (sale) => paidBy(sale, 'mobile_money')) + repaid,
    out: total(returns, 'refundToMobileMoney'),
  });
  for (const row of (await get(`/api/margin-reports/customers?${query}`)).best) {
    // The buyer is the sale's own customer, else the one of the loyalty points, else the first
    // named on a tender. The order matters when these differ.
    const customerOf = (sale: Sale) =>
      sale.customerId ?? sale.loyalty?.customerId ?? sale.tenders.find((one) => one.customerId)?.customerId;
    ledger.agreeOn(`purchases of ${row.customerId}`, row, {
      net: takings((sale) => customerOf(sale) === row.customerId).net,
    });
  }
}
