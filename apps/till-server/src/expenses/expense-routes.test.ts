import { newId } from '@kavru/domain/ids-and-hashes';
import { addDays } from '@kavru/domain/time/local-time';
import { addProduct, of } from '@kavru/tests/support/catalogue';
import { everyRow, insertRow } from '@kavru/tests/support/rows';
import { cash, openSellingShop } from '@kavru/tests/support/selling-shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, test } from 'vitest';
import { moneyAccountRoutes } from '../money-accounts/account-routes.ts';
import { shiftRoutes } from '../shifts/shift-routes.ts';
import { expenseRoutes } from './expense-routes.ts';

async function openBooks(currency?: string) {
  const shop = openSellingShop({}, currency);
  const till = await openTill(shop, [expenseRoutes, moneyAccountRoutes, shiftRoutes]);
  const call = (route: string, body?: object) => till.call(shop.owner, route, body);
  const ask = async (route: string, body?: object) => (await call(route, body)).body;
  const [rent, power] = (await ask('GET /api/expense-categories')).categories;
  const [{ accountId: safe }, { accountId: bank }] = (await ask('GET /api/accounts')).accounts;
  const expense = (more: object) => ({
    expenseId: newId(),
    categoryId: rent.categoryId,
    source: 'drawer',
    ...more,
  });
  return { shop, call, ask, power, safe, bank, expense };
}

test('drawer, accounts and the profit and loss agree to the centime', async () => {
  const { shop, call, ask, power, safe, bank, expense } = await openBooks();
  addProduct(shop, 'lampe', { unitPrice: '1200.00', cost_basis: '600.00' });
  shop.sell([of('lampe', '1')], [cash('1200')], { businessDate: shop.engine.businessDateNow(shop.tenantId) });
  await ask('POST /api/shift/cash', { kind: 'cash_drop', amount: '500', note: 'soir', accountId: safe });
  await ask('POST /api/accounts/transfer', { fromAccountId: safe, toAccountId: bank, amount: '400.05' });
  const receipt = `data:image/gif;base64,${Buffer.from([0xff, 0xd8, 0xff, 0]).toString('base64')}`;
  const rent = expense({ amount: '300.01', source: 'account', accountId: bank, receipt });
  expect(await ask('POST /api/expenses', rent)).toEqual(await ask('POST /api/expenses', rent));
  await ask('POST /api/expenses', expense({ amount: '150', categoryId: power.categoryId }));
  for (const mistake of [
    expense({ amount: '7' }),
    expense({ amount: '9', source: 'account', accountId: safe }),
  ]) {
    await ask('POST /api/expenses', mistake);
    await ask(`POST /api/expenses/${mistake.expenseId}/void`, { reason: 'erreur' });
  }

  expect((await ask('GET /api/accounts')).accounts).toMatchObject([
    { balance: '99.95' },
    { balance: '100.04' },
  ]);
  expect((await ask('GET /api/profit-and-loss')).pnl).toMatchObject({
    salesHt: '1000.00',
    cogs: '600.00',
    expenses: [{ name: 'Loyer', total: '300.01', count: 1 }, { total: '150.00' }],
    net: '-50.01',
  });
  expect(await ask('GET /api/expenses-export.csv')).toContain(';Loyer;9.00;Coffre;;;;oui;erreur');
  expect((await call(`GET /api/expenses/${rent.expenseId}/receipt`)).headers['content-type']).toBe(
    'image/jpeg',
  );
  const late = expense({ amount: '50' });
  await ask('POST /api/expenses', late);
  expect((await ask('POST /api/shift/close', { countedCash: '500' })).shift.expectedCash).toBe('500.00');
  expect((await ask(`POST /api/expenses/${late.expenseId}/void`, { reason: 'x' })).error).toBe(
    'expense_state',
  );
});

test('the back office hears of an expense and of its void, never of its photo', async () => {
  const { shop, ask, safe, expense } = await openBooks();
  await ask(`POST /api/accounts/${safe}/movements`, { kind: 'deposit', amount: '30', note: 'apport' });
  const paid = { source: 'account', businessDate: '2026-01-05', payee: 'Ali' };
  const rent = expense({ ...paid, accountId: safe, amount: '12.5', receipt: '/9j/AA==' });
  const { expenseId, recordedAt, staffId } = (await ask('POST /api/expenses', rent)).expense;
  const { voidedAt } = (await ask(`POST /api/expenses/${expenseId}/void`, { reason: 'erreur' })).expense;

  const { outletId, registerId } = shop.config;
  const recorded = {
    ...paid,
    expenseId,
    outletId,
    registerId,
    recordedAt,
    staffId,
    reference: null,
    note: null,
    categoryName: 'Loyer',
    amount: '12.50',
    accountKind: 'safe',
    accountName: 'Coffre',
  };
  const events = shop.engine.listPendingOutbox().filter(({ eventType }) => eventType.startsWith('expense.'));
  expect(events.map(({ payload }) => payload)).toEqual([
    { expense: recorded },
    { void: { expenseId, reason: 'erreur', voidedAt, voidedByStaffId: staffId } },
  ]);
});

test('a refusal books nothing', async () => {
  const { shop, call, ask, safe, bank, expense } = await openBooks();
  await call(`POST /api/accounts/${safe}/movements`, { kind: 'deposit', amount: '30', note: 'apport' });
  const fromSafe = { source: 'account', accountId: safe };
  const [old, gone] = [
    (await ask('POST /api/expense-categories', { nameFr: 'Publicité' })).category,
    (await ask('POST /api/accounts', { kind: 'other', name: 'Ancienne caisse' })).account,
  ];
  await ask('POST /api/expense-categories', { ...old, active: false });
  await ask('POST /api/accounts', { accountId: gone.accountId, name: gone.name, active: false });
  const voided = expense({ ...fromSafe, amount: '1' });
  await ask('POST /api/expenses', voided);
  await ask(`POST /api/expenses/${voided.expenseId}/void`, { reason: 'erreur' });
  const tomorrow = addDays(shop.engine.businessDateNow(shop.tenantId), 1);
  const books = () => ({ ...everyRow(shop.db), staff_session: null });
  const before = books();
  const refused: [number, string, object?][] = [
    [409, 'POST /api/expenses', expense({ ...fromSafe, amount: '30.01' })],
    [400, 'POST /api/expenses', expense({ ...fromSafe, amount: '1', businessDate: '2026-02-30' })],
    [400, 'POST /api/expenses', expense({ amount: '1', businessDate: '2020-01-01' })],
    [400, 'POST /api/expenses', expense({ amount: '1.005' })],
    [400, 'POST /api/expenses', expense({ ...fromSafe, amount: '1', businessDate: tomorrow })],
    [400, 'POST /api/expenses', expense({ amount: '1', receipt: 'data:image/png;base64,bm8gcGljdHVyZQ==' })],
    [400, 'POST /api/expenses', expense({ amount: '1', receipt: '/9j/'.padEnd(700_000, 'A') })],
    [404, 'POST /api/expenses', expense({ amount: '1', categoryId: 'x' })],
    [409, 'POST /api/expenses', expense({ amount: '1', categoryId: old.categoryId })],
    [409, 'POST /api/expenses', expense({ amount: '1', source: 'account', accountId: gone.accountId })],
    [409, `POST /api/expenses/${voided.expenseId}/void`, { reason: 'encore' }],
    [409, 'POST /api/accounts/transfer', { fromAccountId: safe, toAccountId: gone.accountId, amount: '1' }],
    [400, 'POST /api/accounts', { accountId: safe, name: 'Coffre', openingBalance: '5' }],
    [400, `POST /api/accounts/${safe}/movements`, { kind: 'withdrawal', amount: '1', note: ' ' }],
    [409, 'POST /api/shift/cash', { kind: 'paid_in', amount: '50', note: 'fond', accountId: safe }],
    [409, 'POST /api/accounts/transfer', { fromAccountId: bank, toAccountId: safe, amount: '1' }],
    [409, 'POST /api/accounts', { accountId: safe, name: 'Coffre', active: false }],
    [422, 'POST /api/accounts', { kind: 'bank', name: 'B', openingBalance: 'abc' }],
    [400, 'POST /api/accounts', { kind: 'bank', name: 'B', openingBalance: '-5' }],
    [400, 'POST /api/expense-categories', { nameFr: 'électricité et eau' }],
    [400, 'GET /api/expenses?to=x'],
    [400, 'GET /api/expenses?from=2025-01-01&to=2026-01-03'],
  ];
  for (const [status, route, body] of refused) expect((await call(route, body)).status, route).toBe(status);
  expect(books()).toEqual(before);
  expect((await call('POST /api/expenses', expense({ ...fromSafe, amount: '30' }))).status).toBe(200);
});

test('money that was booked before the currency lost its decimals is still read', async () => {
  const { shop, ask, safe } = await openBooks('XOF');
  insertRow(shop.db, 'account_movement', { account_id: safe, kind: 'opening', amount: '500.00' });
  expect((await ask('GET /api/accounts')).accounts[0].balance).toBe('500');
  expect((await ask(`GET /api/accounts/${safe}/movements?limit=x`)).movements).toMatchObject([
    { amount: '500' },
  ]);
});
