/*
 * Each function plays one event of the back office: it draws amounts and choices from `throws`,
 * posts them to the till and books the same movement in the ledger by its own arithmetic. A post
 * that names an error code may come back empty, and then that movement stays out of the books. The
 * functions share the ledger's drawer, accounts, stock, debts and supplier balances, so what one
 * books is the starting point of the next. `closeShift` and `openShift` belong together in that
 * order, as the count of closed shifts decides which drawer expenses can still be voided.
 */
import { newId } from '@kavru/domain/ids-and-hashes';
import { divided, fine, milli, sum, written } from './arithmetic.ts';
import { ARTICLES, BOUGHT, BY_LOT, CUSTOMERS, INGREDIENTS, type Json, SAUCE } from './house.ts';
import type { Ledger } from './ledger.ts';

// Money and goods that move without a sale.

async function accountsOf({ house }: Ledger): Promise<string[]> {
  // Sorted by name, so that a pick from the list does not hang on the order in which the till
  // answers.
  const { accounts } = await house.get('/api/accounts');
  return accounts
    .sort((a: Json, b: Json) => a.name.localeCompare(b.name))
    .map((account: Json) => account.accountId);
}

/**
 * The count is drawn at random, so the variance is rarely zero and can have either sign: 48_500n
 * counted against a drawer of 50_000n gives -1_500n.
 */
export async function closeShift(ledger: Ledger): Promise<void> {
  const counted = ledger.house.someMoney(999_999);
  const { shift } = await ledger.house.post('/api/shift/close', {
    countedCash: written(counted),
    acknowledgeOpenOrders: true,
  });
  ledger.agreeOn('the shift', shift, { expectedCash: ledger.drawer, variance: counted - ledger.drawer });
  // The length of `shifts` doubles as the number of the current shift, which `spend` stores and
  // `voidExpense` compares.
  ledger.shifts.push({ shiftId: shift.shiftId, expected: ledger.drawer });
  // From here until `openShift`, `bookReturn` leaves the drawer alone.
  ledger.shiftIsOpen = false;
}

/**
 * The float replaces the drawer's amount instead of adding to it, so the old shift must have been
 * closed, and its expected cash recorded, before.
 */
export async function openShift(ledger: Ledger): Promise<void> {
  ledger.drawer = ledger.house.someMoney(99_999);
  ledger.shiftIsOpen = true;
  await ledger.house.post('/api/shift/open', { openingFloat: written(ledger.drawer) });
}

export async function moveCash(ledger: Ledger): Promise<void> {
  const { post, throws, someMoney } = ledger.house;
  const kind = throws.oneOf(['paid_in', 'paid_out', 'cash_drop']);
  // Money paid out never has an account on the other side; the other two kinds have one only some
  // of the time.
  const accountId =
    kind !== 'paid_out' && throws.chance(60) ? throws.oneOf(await accountsOf(ledger)) : undefined;
  const amount = someMoney(20_000);
  if (
    !(await post(
      '/api/shift/cash',
      { kind, amount: written(amount), note: 'Monnaie', accountId, movementId: newId() },
      'expense_state',
    ))
  )
    return;
  // The account moves against the drawer: a cash drop of 1_500n takes 1_500n from the drawer and
  // adds it to the account, while a pay-in does the reverse.
  const intoDrawer = kind === 'paid_in' ? amount : -amount;
  ledger.drawer += intoDrawer;
  if (accountId) ledger.accounts.add(accountId, -intoDrawer);
}

export async function moveBetweenAccounts(ledger: Ledger): Promise<void> {
  const { post, throws, someMoney } = ledger.house;
  const accounts = await accountsOf(ledger);
  // Reversing the list swaps the direction of the transfer. The cast relies on at least two
  // accounts.
  const [fromAccountId, toAccountId] = (throws.chance(50) ? accounts : accounts.reverse()) as [
    string,
    string,
  ];
  const [deposit, moved] = [someMoney(50_000), someMoney(20_000)];
  await post(`/api/accounts/${fromAccountId}/movements`, {
    kind: 'deposit',
    amount: written(deposit),
    note: 'Apport',
  });
  // Booked before the transfer is tried, because the deposit stands even if the transfer is
  // refused.
  ledger.accounts.add(fromAccountId, deposit);
  if (
    !(await post(
      '/api/accounts/transfer',
      { fromAccountId, toAccountId, amount: written(moved) },
      'expense_state',
    ))
  )
    return;
  ledger.accounts.add(fromAccountId, -moved);
  ledger.accounts.add(toAccountId, moved);
}

/**
 * A negative amount puts the money back, which is how `voidExpense` undoes a payment.
 */
function payFrom(ledger: Ledger, from: string, amount: bigint): void {
  if (from === 'drawer') ledger.drawer -= amount;
  else ledger.accounts.add(from, -amount);
}

export async function spend(ledger: Ledger): Promise<void> {
  const { get, post, throws, someMoney, today } = ledger.house;
  const { categoryId } = throws.oneOf<Json>((await get('/api/expense-categories')).categories);
  const from = throws.oneOf(['drawer', ...(await accountsOf(ledger))]);
  const [expenseId, amount] = [newId(), someMoney(9999)];
  const source = from === 'drawer' ? { source: 'drawer' } : { source: 'account', accountId: from };
  if (
    !(await post(
      '/api/expenses',
      { expenseId, categoryId, amount: written(amount), ...source },
      'expense_state',
    ))
  )
    return;
  // The date decides in which period `holdMargins` counts the expense, and the shift whether it
  // can still be voided from the drawer.
  ledger.expenses.push({
    expenseId,
    date: today(),
    amount,
    from,
    shift: ledger.shifts.length,
    voided: false,
  });
  payFrom(ledger, from, amount);
}

export async function voidExpense(ledger: Ledger): Promise<void> {
  // An expense from an account can be voided at any time, one from the drawer only in its own
  // shift. Paid when two shifts were closed, it carries 2 and drops out once a third is closed,
  // since that drawer has been counted.
  const expense = ledger.house.throws.oneOf(
    ledger.expenses.filter(
      ({ voided, from, shift }) => !voided && (from !== 'drawer' || shift === ledger.shifts.length),
    ),
  );
  if (!expense) return;
  await ledger.house.post(`/api/expenses/${expense.expenseId}/void`, { reason: 'Erreur' });
  // Marked and not removed: `holdMargins` skips voided expenses when it adds up the period.
  expense.voided = true;
  payFrom(ledger, expense.from, -expense.amount);
}

export async function settleDebt(ledger: Ledger): Promise<void> {
  const { post, throws, someMoney } = ledger.house;
  const [customer, amount] = [throws.oneOf(CUSTOMERS), someMoney(5000)];
  // Without mobile money, cash fills two of the four places.
  const way = throws.oneOf([
    'cash',
    ledger.house.hasMobileMoney ? 'mobile_money' : 'cash',
    'increase',
    'decrease',
  ]);
  // All ways but an increase lower the debt, so an amount above it is skipped and the debt cannot
  // fall below zero here. Paying exactly all of it is allowed.
  if (way !== 'increase' && amount > ledger.debts.of(customer)) return;
  if (way === 'increase' || way === 'decrease') {
    await post(`/api/customers/${customer}/adjust`, {
      direction: way,
      amount: written(amount),
      reason: 'Erreur',
    });
  } else {
    const evidence = way === 'cash' ? {} : { provider: 'wave', reference: 'TX 3' };
    await post(`/api/customers/${customer}/repay`, { amount: written(amount), method: way, ...evidence });
  }
  ledger.debts.add(customer, way === 'increase' ? amount : -amount);
  // An adjustment changes the debt alone; a repayment also has to show up as cash in the drawer or
  // in the mobile money report.
  if (way === 'cash') ledger.drawer += amount;
  if (way === 'mobile_money') ledger.repaidByPhone.push({ date: ledger.house.today(), amount });
}

/** Ordered, received, perhaps in part sent back, invoiced and paid in part. Purchases have centimes in every currency. */
export async function buy(
  ledger: Ledger,
  names = BOUGHT.filter(() => ledger.house.throws.chance(30)),
): Promise<void> {
  const { get, post, throws, coin, someMoney, today } = ledger.house;
  if (names.length === 0) return;
  const { supplierId } = throws.oneOf<Json>(await get('/api/suppliers'));
  // Articles come in whole pieces, other goods in thousandths, and costs have four decimals: 1234n
  // is written as 1.234, and 123_456n as 12.3456.
  const lines = names.map((productId) => ({
    productId,
    quantity: ARTICLES[productId]
      ? String(throws.whole(2, 30))
      : written(BigInt(throws.whole(1000, 9999)), 3),
    unitCost: written(BigInt(throws.whole(10_000, 299_999)) * coin, 4),
  }));
  const [poId, receiptId] = [newId(), newId()];
  const ordered = await post('/api/purchase-orders', { poId, supplierId, lines });
  await post(`/api/purchase-orders/${poId}/send`, {});
  // All that was ordered is delivered. Order lines are matched by position, so the answer must
  // keep the order in which they were sent.
  const delivered = lines.map((line, index) => ({
    ...line,
    poLineId: ordered.lines[index].poLineId,
    lotNumber: line.productId === BY_LOT ? poId.slice(0, 8) : null,
  }));
  const receipt = await post('/api/supplier-receipts', { receiptId, poId, lines: delivered });
  for (const { productId, quantity, unitCost } of lines)
    ledger.receive(productId, milli(quantity), fine(unitCost));
  // Thousandths times ten-thousandths make seven decimals, and dividing by 100_000 leaves
  // centimes: 2000n at 120_000n is 2_400n. Each line is rounded before the sum.
  const worth = sum(lines, ({ quantity, unitCost }) => divided(milli(quantity) * fine(unitCost), 100_000n));
  ledger.agreeOn('a delivery', receipt, { total: worth });

  if (throws.chance(40)) {
    const { productId, unitCost } = lines[0]!;
    const back = {
      returnId: newId(),
      supplierId,
      receiptId,
      reason: 'Abîmé',
      lines: [{ productId, quantity: '1' }],
    };
    await post('/api/supplier-returns', back);
    // One whole unit is 1000n. Sending it back lowers the stock and what the supplier is owed, but
    // leaves the average cost as the delivery made it.
    ledger.stock.add(productId, -1000n);
    ledger.suppliers.add(supplierId, -divided(fine(unitCost), 100n));
  }
  // A fifth of the worth, so 10_000n bears 2_000n of tax.
  const tax = divided(worth, 5n);
  await post('/api/supplier-invoices', {
    invoiceId: newId(),
    supplierId,
    supplierReference: receiptId,
    invoiceDate: today(),
    receiptIds: [receiptId],
    totalExclTax: written(worth),
    taxTotal: written(tax),
  });
  const [amount, method] = [someMoney(60_000), throws.oneOf(['cash', 'cheque'])];
  const direction = throws.chance(20) ? 'refund' : 'payment';
  await post('/api/supplier-payments', {
    paymentId: newId(),
    supplierId,
    amount: written(amount),
    method,
    direction,
    reference: 'N° 1',
  });
  // A refund counts as a negative payment. With 12_000n invoiced, paying 5_000n leaves 7_000n
  // owed, while a refund of 5_000n makes it 17_000n and, in cash, fills the drawer.
  const paid = direction === 'payment' ? amount : -amount;
  ledger.suppliers.add(supplierId, worth + tax - paid);
  if (method === 'cash') ledger.drawer -= paid;
}

/** While orders are open and sales may still come back. */
export async function changeTariff(ledger: Ledger): Promise<void> {
  const { post, throws, someMoney, taxIncluded, coin } = ledger.house;
  if (throws.chance(25)) {
    // `checkLine` reads this rate for each sale booked from now on; sales already booked are not
    // checked again.
    ledger.rates.goods = throws.oneOf(coin === 1n ? ['20', '14', '0'] : ['18', '0']);
    await post('/api/tax-categories', {
      name: 'goods',
      ratePercent: ledger.rates.goods,
      inclusive: taxIncluded,
    });
    return;
  }
  const name = throws.oneOf(['coffee', 'salad', 'tajine', 'soda']);
  // Added to the current price, so repeated changes pile up. Lines that were already sent keep the
  // price stored with them.
  ledger.prices[name] = ledger.priceOf(name) + someMoney(99);
  const product = { sku: `SKU-${name}`, nameFr: name, unit: 'piece', taxCategoryName: ARTICLES[name]!.tax };
  await post('/api/products', { ...product, unitPrice: written(ledger.prices[name]) });
}

export async function throwAway(ledger: Ledger): Promise<void> {
  const { post, throws } = ledger.house;
  const productId = throws.oneOf([...INGREDIENTS, 'coffee', 'tajine']);
  const quantity = ARTICLES[productId] ? 2000n : BigInt(throws.whole(1, 999));
  const code = throws.oneOf(['casse', 'perime', 'offert']);
  await post('/api/cafe/waste', {
    requestId: newId(),
    code,
    lines: [{ productId, quantity: written(quantity, 3) }],
  });
  // A dish with a recipe is broken down into its ingredients, anything else is taken as itself:
  // 2000n of a dish that uses 9n of beans takes 18n, and 250n of an ingredient takes 250n.
  ledger.waste(ledger.usesOf({ productId }), quantity);
}

export async function correctStock(ledger: Ledger): Promise<void> {
  const { post, throws, coin } = ledger.house;
  const [productId, quantity] = [throws.oneOf(['soda', 'olives']), BigInt(throws.whole(1, 9)) * 1000n];
  if (throws.chance(50)) {
    const cost = BigInt(throws.whole(10_000, 99_999)) * coin;
    await post('/api/stock/receive', {
      productId,
      quantity: written(quantity, 3),
      unitCost: written(cost, 4),
    });
    // A receipt with a cost moves the average cost, whereas the adjustment below changes the
    // quantity alone.
    return ledger.receive(productId, quantity, cost);
  }
  await post('/api/stock/adjust', {
    productId,
    reason: 'damage',
    quantityDelta: written(-quantity, 3),
    note: 'Tombé',
  });
  ledger.stock.add(productId, -quantity);
}

export async function countIngredient(ledger: Ledger): Promise<void> {
  const { post, throws } = ledger.house;
  const [productId, counted] = [throws.oneOf(INGREDIENTS), BigInt(throws.whole(0, 9999))];
  await post('/api/cafe/counts', {
    requestId: newId(),
    lines: [{ productId, counted: written(counted, 3) }],
  });
  // The count replaces the stock, written as a difference: 1_200n held and 900n counted adds
  // -300n. A negative stock is lifted to the count in the same way.
  ledger.stock.add(productId, counted - ledger.stock.of(productId));
}

export async function makeSauce(ledger: Ledger): Promise<void> {
  const { post, throws } = ledger.house;
  const batches = BigInt(throws.whole(1, 3));
  const produced = batches * BigInt(throws.whole(800, 1100));
  const body = {
    requestId: newId(),
    productId: 'sauce',
    batches: String(batches),
    produced: written(produced, 3),
  };
  const made = await post('/api/cafe/productions', body);
  // Cost per unit produced, with four decimals: two batches that each use 500n at 40_000n and
  // yield 2_000n together come to 20_000n. Every ingredient needs an average cost by now, or the
  // multiplication throws.
  const cost = divided(
    sum(Object.entries(SAUCE), ([name, each]) => each * batches * ledger.averageCosts[name]!),
    produced,
  );
  ledger.agree('a litre of sauce', fine(made.unitCost), cost);
  // `take` divides by 1000, so a batch counts as 1000n. The sauce then enters stock at its
  // computed cost, like a bought good.
  ledger.take(SAUCE, batches * 1000n);
  ledger.receive('sauce', produced, cost);
}
