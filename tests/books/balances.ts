/*
 * Compares what the application reports with what the ledger worked out for itself, after the same
 * trading. Each function takes a `Period`, reads one kind of source (the API, the CSV exports or
 * the outbox of events) and hands pairs of figures to `ledger.agree` or `ledger.agreeOn`. Decimal
 * texts are first turned into bigint hundredths or thousandths, so sums are exact and rounding
 * happens only where `divided` is called. Where the application tells one figure in several
 * places, each of them is held against the same ledger entry.
 */
import { parseCsv, withoutFormulaGuard } from '@kavru/domain/csv';
import { cents, divided, milli, sum, total, unitsOf } from './arithmetic.ts';
import { ARTICLES, BY_LOT, CUSTOMERS, FIRST_POINTS, INGREDIENTS, type Json } from './house.ts';
import type { Period } from './reports.ts';

// What stands at the end of all days: balances, stock, the files for the accountant and the events for the cloud.

export async function holdBalances({ ledger, query }: Period): Promise<void> {
  const { get } = ledger.house;
  for (const customer of CUSTOMERS) {
    const balance = ledger.debts.of(customer);
    ledger.agreeOn(customer, await get(`/api/customers/${customer}/ledger`), { balance });
    const { statement } = await get(`/api/customers/${customer}/statement?${query}`);
    // The period has to cover the customer's whole history: it opens at zero, and its totals alone
    // must make up the balance. Credit sales of 100.00 less repayments of 30.00 and a decrease of
    // 5.00 leave 6500 hundredths.
    ledger.agreeOn(`statement of ${customer}`, statement, { openingBalance: 0n, closingBalance: balance });
    const { creditSales, repayments, adjustmentsIncrease, adjustmentsDecrease } = statement.totals;
    const moved =
      cents(creditSales) + cents(adjustmentsIncrease) - cents(repayments) - cents(adjustmentsDecrease);
    ledger.agree(`totals of ${customer}`, moved, balance);
    // Credit is what counts against the debts, so it is taken off. The rest pattern gathers
    // whatever other buckets there are, and a new age bucket is counted without a change here.
    const { credit, ...ages } = statement.aging.buckets;
    ledger.agree(
      `ages of the debts of ${customer}`,
      sum(Object.values<string>(ages), cents) - cents(credit),
      balance,
    );
    const points = Number(FIRST_POINTS + ledger.points.of(customer));
    ledger.agreeOn(`points of ${customer}`, await get(`/api/customers/${customer}/loyalty`), {
      balance: points,
    });
  }
  for (const account of (await get('/api/accounts')).accounts) {
    ledger.agreeOn(account.name, account, { balance: ledger.accounts.of(account.accountId) });
  }
  for (const supplier of (await get('/api/purchasing/overview')).suppliers) {
    const { statement } = await get(`/api/suppliers/${supplier.supplierId}/statement`);
    const balance = ledger.suppliers.of(supplier.supplierId);
    // The overview and the supplier's own statement must both tell the ledger's balance.
    for (const told of [supplier, statement]) ledger.agreeOn(supplier.displayName, told, { balance });
  }
}

export async function holdStock({ ledger, query }: Period): Promise<void> {
  const { get, coin, shop } = ledger.house;
  const names = [...Object.keys(ARTICLES), ...INGREDIENTS];
  for (const name of names) {
    ledger.agree(
      `stock of ${name}`,
      milli((await get(`/api/stock/${name}/movements`)).onHand),
      ledger.stock.of(name),
    );
  }
  ledger.agree(
    'stock against its journal',
    shop.engine.verifyStockProjection(shop.tenantId).mismatches.length,
    0,
  );
  const { lots } = await get(`/api/products/${BY_LOT}/lots`);
  // A bound rather than an equality, so it is noted directly. This field is a whole number of
  // thousandths already and needs no `milli`.
  if (lots.some((lot: Json) => lot.onHandMilli < 0))
    ledger.disagreements.push('a lot holds less than nothing');
  const held = names.filter((name) => ledger.stock.of(name) > 0n);
  // Thousandths times ten-thousandths, divided by 100,000, give hundredths: 1.5 at 2.0000 is 1500
  // * 20000 / 100000 = 300. Each article is rounded to the coin before the sum, because rounding
  // the sum once could give another figure. Articles with nothing on hand carry no value.
  const costValue = sum(held, (name) =>
    divided(ledger.stock.of(name) * ledger.averageCosts[name]!, 100_000n, coin),
  );
  ledger.agreeOn('stock', (await get('/api/margin-reports/inventory')).totals, { costValue });

  const thrownAway = (await get(`/api/cafe/waste?${query}`)).flatMap((document: Json) => document.lines);
  for (const row of (await get(`/api/cafe/variance?${query}`)).rows) {
    const listed = sum(thrownAway, (line: Json) =>
      line.ingredientId === row.productId ? milli(line.quantity) : 0n,
    );
    for (const told of [listed, milli(row.waste)])
      ledger.agree(`waste of ${row.productId}`, told, ledger.wasted.of(row.productId));
    // No opening stock enters here, so the flows alone must lead to the closing figure: 10
    // received, 6.5 used and 0.5 wasted leave 3000 thousandths.
    const flows =
      milli(row.receipts) -
      milli(row.theoretical) -
      milli(row.waste) +
      milli(row.countAdjustment) +
      milli(row.other);
    for (const told of [flows, milli(row.closing)])
      ledger.agree(`flows of ${row.productId}`, told, ledger.stock.of(row.productId));
  }
  const { voids } = await get(`/api/reports/restaurant?${query}`);
  const { afterSendByProduct } = (await get(`/api/reports/cafe?${query}`)).losses;
  for (const name of Object.keys(ARTICLES)) {
    // An article without losses may have no row; `milli(undefined)` is zero. Only the first match
    // is read here, whereas the voids below are summed over several rows.
    const lost = afterSendByProduct.find((row: Json) => row.productId === name);
    ledger.agree(`losses of ${name}`, milli(lost?.quantity), ledger.dropped.of(name));
    ledger.agree(
      `voids of ${name}`,
      sum(voids, (row: Json) => (row.productId === name ? milli(row.quantity) : 0n)),
      ledger.voided.of(name),
    );
  }
}

/**
 * The columns of sale-lines.csv that lie between quantity times price and the line's total. One
 * left out would show up as a difference on each line that uses it.
 */
const REDUCTIONS = [
  'remise_promotion',
  'remise_ligne',
  'part_formule',
  'part_promotion_ticket',
  'part_remise_ticket',
];
/**
 * Movement types whose amounts lower the expected cash. Any type not listed counts as money coming
 * in, so a new kind of payment out belongs here.
 */
const OUT_OF_DRAWER = ['cash_refund', 'paid_out', 'cash_drop', 'supplier_payment'];

export async function holdExports({
  ledger,
  query,
  sold,
  returned,
  sales,
  net,
  tips,
  takings,
}: Period): Promise<void> {
  const { coin, taxIncluded } = ledger.house;
  // Gives each row as an object keyed by column title. The byte order mark is removed first, or it
  // would stick to the first title and that column could not be found by name. `unitsOf` throws on
  // anything but plain digits with an optional minus, so the formula guard has to come off too.
  const rowsOf = async (path: string): Promise<Record<string, string>[]> => {
    const [titles, ...rows] = parseCsv(
      (await ledger.house.get(`${path}?${query}&delimiter=,`)).replace('\uFEFF', ''),
    );
    return rows.map((row) =>
      Object.fromEntries(titles!.map((title, index) => [title, withoutFormulaGuard(row[index]!)])),
    );
  };
  // Holds the named columns against the ledger's totals and returns the rows for closer checks. A
  // column that is absent adds up to zero without an error, so its title must match the export
  // exactly.
  const file = async (kind: string, totals: Record<string, bigint> = {}) => {
    const rows = await rowsOf(`/api/exports/${kind}.csv`);
    for (const [column, own] of Object.entries(totals))
      ledger.agree(`${kind}.csv, ${column}`, total(rows, column), own);
    return rows;
  };
  const sums = (lines: Period['lines']) =>
    [total(lines, 'lineSubtotal'), total(lines, 'taxAmount'), total(lines, 'lineTotal')] as const;
  const [[base, tva, total_ttc], [baseBack, taxBack, totalBack]] = [sums(sold), sums(returned)];
  const tickets = await file('sales', {
    sous_total_ht: base,
    tva,
    total_ttc,
    credit_client: total(sales, 'receivableAmount'),
    remise_ticket: total(sold, 'basketDiscountShare'),
  });
  for (const row of tickets) {
    // Takes the amount after each payment mode, at the start or after a bar: "cash:20.00 |
    // card:5.50" gives 2550. Change and tip are not part of the ticket, so they come off before
    // the comparison.
    const paid = sum(row.paiements!.match(/(?<=^\w+:|\| \w+:)[\d.]+/g) ?? [], cents);
    ledger.agree(
      `sales.csv, ${row.ticket}`,
      paid - cents(row.monnaie_rendue) - cents(row.pourboire),
      cents(row.total_ttc),
    );
  }
  for (const row of await file('sale-lines', { base_ht: base, tva, total_ttc })) {
    // Thousandths times hundredths, divided by 1000, give hundredths: 1.5 at 4.20 is 1500 * 420 /
    // 1000 = 630.
    const gross = divided(milli(row.quantite) * cents(row.prix_unitaire_ttc), 1000n, coin);
    const reductions = sum(REDUCTIONS, (column) => cents(row[column]));
    const apart = gross - reductions - cents(row.total_ttc);
    // Where the tax comes on top, it is rounded once for each unit and once for the line.
    const onTop = taxIncluded === (ARTICLES[row.produit!]!.tax === 'books');
    // Half a coin for each unit and one for the line: 3 units with a coin of 1 allow 2 + 1 = 3
    // hundredths either way. Where tax is not added on top, nothing is allowed. A difference
    // within bounds is passed on as zero, a larger one as it is.
    const rounding = onTop ? divided(milli(row.quantite) * coin, 2000n, 1n) + coin : 0n;
    ledger.agree(
      `sale-lines.csv, ${row.ticket}, ${row.produit}`,
      apart >= -rounding && apart <= rounding ? 0n : apart,
      0n,
    );
  }
  await file('returns', {
    remboursement_ht: baseBack,
    remboursement_tva: taxBack,
    remboursement_ttc: totalBack,
  });
  await file('return-lines', { base_ht: baseBack, tva: taxBack, total_ttc: totalBack });
  await file('tax-daily', {
    tva_ventes: tva,
    tva_remboursee: taxBack,
    base_ht_nette: net('lineSubtotal'),
    tva_nette: net('taxAmount'),
  });
  await file('customers', { solde_du: sum(CUSTOMERS, (customer) => ledger.debts.of(customer)) });
  await file('shifts', { especes_attendues: sum(ledger.shifts, (shift) => shift.expected) });

  const [tipRows, cashRows] = [await file('tips', { montant: tips() }), await file('cash-movements')];
  // Each shift must come out by itself, not just the total. Cash tips are added from their own
  // export: 200.00 in, 50.00 dropped and a tip of 3.00 make 15300 hundredths.
  for (const { shiftId, expected } of ledger.shifts) {
    const moved = sum(
      cashRows.filter((row) => row.session_id === shiftId),
      (row) => (OUT_OF_DRAWER.includes(row.type!) ? -cents(row.montant) : cents(row.montant)),
    );
    const tipped = total(
      tipRows.filter((row) => row.session_id === shiftId && row.mode === 'cash'),
      'montant',
    );
    ledger.agree('cash-movements.csv', moved + tipped, expected);
  }
  const movements = await file('stock-movements');
  // Movements know an article by its sku and the ledger by its name; the products export links the
  // two.
  for (const { sku, nom_fr: name, stock } of await file('products')) {
    const moved = sum(movements, (row) => (row.sku === sku ? milli(row.quantite) : 0n));
    for (const told of [moved, milli(stock)])
      ledger.agree(`exported stock of ${name}`, told, ledger.stock.of(name!));
  }
  for (const [path, column, own] of [
    ['/api/reports/cafe/cafe-products.csv', 'total_net_ttc', net('lineTotal')],
    ['/api/reports/cafe/cafe-modes.csv', 'total_net_ttc', net('lineTotal')],
    ['/api/reports/restaurant/restaurant-waiters.csv', 'net_ttc', takings((sale) => sale.tableLabel).net],
    ['/api/margin-reports/csv/margin-days.csv', 'ca_ht', net('lineSubtotal')],
  ] as const) {
    ledger.agree(path, total(await rowsOf(path), column), own);
  }
  // Voided expenses stay in the export with `annulee` filled in, and the ledger's side leaves them
  // out as well.
  const standing = (await rowsOf('/api/expenses-export.csv')).filter((row) => !row.annulee);
  ledger.agree(
    'exported expenses',
    total(standing, 'montant'),
    sum(ledger.expenses, (one) => (one.voided ? 0n : one.amount)),
  );
}

/**
 * The order matters: the documents are compared below as one serialized list.
 */
const OUTBOX = 'SELECT payload_json AS json FROM outbox WHERE event_type = ? ORDER BY local_sequence';

/** A back office that knows only the events comes to the same. */
export function holdOutbox({ ledger, sales, returns, lines, tips }: Period): void {
  const { db, engine, device } = ledger.house.shop;
  const told = (type: string, member: string): Json[] =>
    db.all<{ json: string }>(OUTBOX, type).map(({ json }) => JSON.parse(json)[member]);
  const [sold, returned] = [told('sale.posted', 'sale'), told('sale.returned', 'return')];
  // The comparison is of exact text, including the order of documents, lines and members. A member
  // that one kind of document lacks becomes null on both sides. The result is only 1 or 0, so a
  // mismatch does not tell which document differs.
  const figures = (documents: Json[]) =>
    JSON.stringify(documents.map((one) => [one.total, one.refundTotal, one.lines, one.tenders]));
  ledger.agree(
    'events of sales and returns',
    Number(figures([...sold, ...returned]) === figures([...sales, ...returns])),
    1,
  );
  const tipped = sum(sold, (sale) => cents(sale.tip?.amount));
  ledger.agree('events of tips', tipped - total(told('sale.tip_reversed', 'tipReversal'), 'amount'), tips());

  const entries = told('customer.ledger_entry', 'entry');
  // Credit sales are taken from the sale events, and the entries supply the rest. Every kind
  // except an increase lowers the debt, so a new kind that raises it must be named here.
  const changed = sum(entries, (entry) =>
    entry.kind === 'adjustment_increase' ? cents(entry.amount) : -cents(entry.amount),
  );
  ledger.agree(
    'events of debts',
    total(sold, 'receivableAmount') + changed,
    sum(CUSTOMERS, (customer) => ledger.debts.of(customer)),
  );
  // A void is an event of its own that points to the expense by id; the recorded event still
  // stands in the outbox and has to be filtered out.
  const voided = told('expense.voided', 'void').map((one) => one.expenseId);
  const standing = told('expense.recorded', 'expense').filter((one) => !voided.includes(one.expenseId));
  ledger.agree(
    'events of expenses',
    total(standing, 'amount'),
    sum(ledger.expenses, (one) => (one.voided ? 0n : one.amount)),
  );

  // Comes before the first use of `costOf`, which reads the outbox anew at each call and would
  // miss facts queued later.
  engine.enqueueCafeCloudFacts(device.tenantId, device.deviceId, 10_000);
  // Costs are read to ten decimals and not rounded; a text with more, apart from zeros at the end,
  // makes `unitsOf` throw.
  const costOf = (type: string) =>
    sum(
      told(type, 'recipeCost').flatMap((fact) => fact.lines),
      (line) => unitsOf(line.cost, 10),
    );
  const dishes = lines.filter((line) => ARTICLES[line.productId]!.recipe);
  // The sign of each line does here what subtracting the return events does on the other side.
  const cost = sum(dishes, ({ sign, asSold, quantity }) => sign * ledger.recordedCost(asSold, quantity));
  ledger.agree('events of costs', costOf('cafe_sale.costed') - costOf('cafe_return.costed'), cost);
  ledger.agree('breaks in the audit chain', engine.verifyAuditChain(device.deviceId).breaks.length, 0);
}
