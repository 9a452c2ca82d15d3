/*
 * Fills one shop with tenders, a refund and repayments, then checks which of them are listed, how
 * they are written to CSV and which ranges are refused. The tests only read from that shop, so
 * their order does not matter. Several entries sit on an edge: close to midnight, at the same
 * instant, or with an odd reference.
 */
import { toCsv } from '@kavru/domain/csv';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeAll, expect, it, test } from 'vitest';
import { atOnce } from '../slices.ts';
import type { SqlValue } from '../store/db.ts';
import { mobileMoneyColumns, mobileMoneyPayments } from './mobile-money-payments.ts';

/** In Casablanca, which is one hour ahead of UTC. */
const JANUARY = { from: '2026-01-01', to: '2026-01-31' };

let shop: TestShop;
beforeAll(() => {
  shop = openTestShop();
  const { db, tenantId, cashier } = shop;
  const mine = { tenant_id: tenantId, staff_id: cashier.staffId };
  const sale = {
    ...mine,
    sale_id: 'sale',
    business_date: '2026-01-31',
    posted_at: '2026-01-31T10:00:00.000Z',
  };
  insertRow(db, 'sale', { ...sale, receipt_number: 'T-000001' });
  const pay = (tender: Record<string, SqlValue>) => insertRow(db, 'tender', { sale_id: 'sale', ...tender });
  // Cash must not turn up in any result.
  pay({ method: 'cash', amount: '10' });
  // Stored without decimals, yet expected as 10.00: amounts are brought to the scale of the shop's
  // money.
  pay({ method: 'mobile_money', amount: '10', provider: 'wave', reference: 'TX 1' });
  pay({ method: 'mobile_money', amount: '5', provider: 'mixx' });
  // Posted at the same instant as the sale, so the order of kinds decides which comes first.
  insertRow(db, 'return', {
    ...mine,
    return_id: 'return',
    original_sale_id: 'sale',
    business_date: '2026-01-31',
    posted_at: '2026-01-31T10:00:00.000Z',
    refund_to_mobile_money: '4.00',
    mobile_money_refund_provider: 'wave',
    mobile_money_refund_reference: '=TX2',
  });
  insertRow(db, 'customer', { tenant_id: tenantId, customer_id: 'customer' });
  const repay = (entryId: string, at: string, reference: string) =>
    insertRow(db, 'customer_ledger_entry', {
      ...mine,
      entry_id: entryId,
      customer_id: 'customer',
      kind: 'repayment',
      payment_method: 'mobile_money',
      amount: '7.00',
      reference,
      occurred_at: at,
    });
  // 22:30 UTC is 23:30 in the shop, still January. The second colon belongs to the reference.
  repay('late in the evening', '2026-01-31T22:30:00.000Z', 'wave:TX:3');
  // 23:10 UTC is 00:10 on February 1 in the shop.
  repay('after midnight', '2026-01-31T23:10:00.000Z', 'wave:TX4');
  // Has no colon to split at, so it is left out although its date fits.
  repay('without provider', '2026-01-15T10:00:00.000Z', 'TX5');
});

/**
 * `range` is spread last, so a test names only what differs from January.
 */
const payments = (range: object = {}) =>
  atOnce(mobileMoneyPayments(shop.db, shop.tenantId, { ...JANUARY, ...range }));

it('finds every payment that went through a wallet, on the day of the shop', () => {
  expect(payments().map((row) => [row.kind, row.provider, row.reference, row.amount, row.direction])).toEqual(
    [
      ['sale', 'wave', 'TX 1', '10.00', 'in'],
      ['sale', 'mixx', '', '5.00', 'in'],
      ['return', 'wave', '=TX2', '4.00', 'out'],
      ['repayment', 'wave', 'TX:3', '7.00', 'in'],
    ],
  );
  expect(payments({ from: '2026-02-01', to: '2026-02-01' })).toMatchObject([
    { documentId: 'after midnight', businessDate: '2026-02-01', number: null },
  ]);
});

it('writes them as a file that a spreadsheet program opens', () => {
  // Titles and cells both come from this object, which keeps them in the same order.
  const columns = mobileMoneyColumns('Africa/Casablanca');
  const rows = payments({ provider: 'wave' }).map((movement) =>
    Object.values(columns).map((cell) => cell(movement)),
  );
  // The leading apostrophe keeps a spreadsheet from running `=TX2` as a formula. The tender
  // through mixx is filtered out.
  expect(toCsv(Object.keys(columns), rows)).toBe(
    [
      '\ufeffdate;heure;type;numero;operateur;reference;montant;sens',
      '2026-01-31;11:00;vente;T-000001;Wave;TX 1;10.00;entree',
      "2026-01-31;11:00;retour;;Wave;'=TX2;4.00;sortie",
      '2026-01-31;23:30;reglement;;Wave;TX:3;7.00;entree',
      '',
    ].join('\r\n'),
  );
});

test.each([
  [{ to: '2026-02-30' }, 'from and to must be dates YYYY-MM-DD'],
  [{ from: '2026-02-01' }, 'from must not be after to'],
  [
    { provider: 'paypal' },
    'unknown mobile-money provider "paypal" (wave, orange_money, free_money, mtn_momo, moov_money, mixx, sama_money, coris_money)',
  ],
])('%o is refused', (range, message) => {
  // The call stays inside the arrow function because the error comes while `atOnce` runs the
  // generator.
  expect(() => payments(range)).toThrow(new RangeError(message));
});
