/*
 * Checks ageing and statements through the engine, against ledger rows written straight into the
 * table so that each test picks its own kinds, amounts and days. Every test gets a new shop with
 * one customer, whose ledger starts empty. The first group covers how debts fall into buckets and
 * how payments settle them, the second which day an entry counts on and how the balance runs. The
 * last test sets amounts with decimals against a currency without them.
 */
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import type { LedgerKind } from './credit-ledger.ts';

let shop: TestShop;
let customerId: string;
beforeEach(() => {
  shop = openTestShop();
  customerId = shop.engine.createCustomer({ ...shop.cashier, displayName: 'Awa' }).customerId;
});

/**
 * Recorded at 23:30 UTC, so an entry without a sale would land on the next day if its date were
 * taken in a zone ahead of UTC.
 */
const addEntry = (kind: LedgerKind, amount: string, day: string, saleId: string | null = null) =>
  insertRow(shop.db, 'customer_ledger_entry', {
    tenant_id: shop.tenantId,
    customer_id: customerId,
    kind,
    amount,
    sale_id: saleId,
    occurred_at: `${day}T23:30:00.000Z`,
  });
const aging = (asOf: string) => shop.engine.customerAging(shop.tenantId, customerId, asOf);
const statement = (from: string, to: string) =>
  shop.engine.customerStatement(shop.tenantId, customerId, { from, to });

describe('what a customer owes by age', () => {
  it('falls into the bucket of each debt', () => {
    // 30, 31, 90 and 91 days before the end of June.
    addEntry('credit_sale', '1', '2026-05-31');
    addEntry('credit_sale', '20', '2026-05-30');
    addEntry('adjustment_increase', '300', '2026-04-01');
    addEntry('credit_sale', '4000', '2026-03-31');
    // Dated a day after the ageing, so it must not count: it would clear all 4321 and leave 4679
    // as credit.
    addEntry('repayment', '9000', '2026-07-01');
    expect(aging('2026-06-30')).toMatchObject({
      balance: '4321.00',
      buckets: { d0_30: '1.00', d31_60: '20.00', d61_90: '300.00', d90_plus: '4000.00', credit: '0.00' },
    });
  });

  it('shrinks from the oldest debt on, whenever the money came', () => {
    addEntry('repayment', '100', '2026-01-01');
    addEntry('credit_sale', '60', '2026-03-01');
    addEntry('credit_sale', '50', '2026-04-01');
    // The 100 came before either debt, yet it pays the older 60 in full and then 40 of the 50.
    expect(aging('2026-04-01')).toMatchObject({
      balance: '10.00',
      debts: [
        { paid: '60.00', outstanding: '0.00', ageDays: 31 },
        { paid: '40.00', outstanding: '10.00', ageDays: 0 },
      ],
    });
    // One day earlier the second debt does not exist yet, so 40 of the 100 is left over and the
    // balance is negative.
    expect(aging('2026-03-31')).toMatchObject({ balance: '-40.00', buckets: { credit: '40.00' } });
  });
});

describe('a statement', () => {
  it('carries the balance through the period, by the business dates of the sales', () => {
    const { tenantId } = shop;
    const sale = { business_date: '2026-03-02', receipt_number: 'T-000007' };
    insertRow(shop.db, 'sale', { sale_id: 'here', tenant_id: tenantId, ...sale });
    // This sale belongs to another tenant id, so the repayment that names it finds no business
    // date and stays on 1 March, in the opening balance.
    insertRow(shop.db, 'sale', { sale_id: 'copy', tenant_id: `${tenantId}#ref`, ...sale, register_id: 'r' });
    addEntry('credit_sale', '100', '2026-03-01', 'here');
    addEntry('adjustment_decrease', '30', '2026-03-09', 'here');
    addEntry('repayment', '5', '2026-03-01', 'copy');
    addEntry('repayment', '20', '2026-03-03');

    // Both entries of the sale count on 2 March, though recorded on the 1st and the 9th: -5 + 100
    // - 30 = 65. The 20 of 3 March comes too late.
    expect(statement('2026-03-02', '2026-03-02')).toMatchObject({
      displayName: 'Awa',
      openingBalance: '-5.00',
      closingBalance: '65.00',
      totals: { creditSales: '100.00', repayments: '0.00', adjustmentsDecrease: '30.00' },
      entries: [
        { signedAmount: '100.00', receiptNumber: 'T-000007', balanceAfter: '95.00' },
        { signedAmount: '-30.00', receiptNumber: 'T-000007', balanceAfter: '65.00' },
      ],
      aging: { balance: '65.00' },
    });
    expect(statement('2026-04-01', '2026-04-30')).toMatchObject({
      openingBalance: '45.00',
      closingBalance: '45.00',
      entries: [],
    });
  });

  it.each([
    ['2026-02-30', '2026-03-01', 'from must be a calendar date YYYY-MM-DD, got 2026-02-30'],
    ['2026-03-02', '2026-03-01', 'from must be on or before to'],
  ])('from %s to %s is refused', (from, to, message) => {
    expect(() => statement(from, to)).toThrow(new RangeError(message));
  });
});

// Each line is the step between two rounded balances. In the last row 12.50 shows as 13, and
// paying 13 leaves -0.50, which rounds to 0, so that line is 13 too.
it.each([
  { debts: ['12.50', '12.50'], paid: [], lines: ['13', '12'], balance: '25' },
  { debts: ['12.50', '12.50'], paid: ['25.00'], lines: ['13', '12', '25'], balance: '0' },
  { debts: ['12.50'], paid: ['13'], lines: ['13', '13'], balance: '0' },
])('statement and balance agree on $debts less $paid once the currency has no decimals', (account) => {
  for (const amount of account.debts) addEntry('credit_sale', amount, '2026-03-01');
  for (const amount of account.paid) addEntry('repayment', amount, '2026-03-02');
  insertRow(shop.db, 'locale_setting', { tenant_id: shop.tenantId, currency: 'XOF' });
  const { entries, closingBalance, aging: aged } = statement('2026-03-01', '2026-03-31');
  expect(entries.map(({ amount }) => amount)).toEqual(account.lines);
  const listed = shop.engine.listCustomers(shop.tenantId)[0]!.balance;
  expect([closingBalance, aged.balance, listed]).toEqual(Array(3).fill(account.balance));
});
