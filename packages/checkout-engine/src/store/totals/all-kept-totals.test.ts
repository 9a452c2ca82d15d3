import { insertRow } from '@kavru/tests/support/rows';
import { openSellingShop } from '@kavru/tests/support/selling-shop';
import { expect, it } from 'vitest';
import { balanceOf } from '../../money-accounts/account-ledger.ts';
import { ALL_KEPT_TOTALS } from './all-kept-totals.ts';
import { ensureTotals, outdateTotals } from './kept-totals.ts';

const SOLD = `SELECT product_id, quantity, subtotal, total, lines
  FROM sold_by_day JOIN sold_kind USING (kind) ORDER BY product_id`;

it('keeps the same totals that a recount finds', () => {
  const { engine, db, tenantId, owner, sell } = openSellingShop({ tea: '10', cake: '12.50' });
  const tea = { productId: 'tea', quantity: '2' };
  sell([tea, tea, { productId: 'cake', quantity: '0.333' }], [{ method: 'cash', amount: '50' }]);
  sell([tea], [{ method: 'cash', amount: '20' }]);
  const { accountId } = engine.listMoneyAccounts(tenantId)[0]!;
  for (const [place, amount] of ['12.50', '12.50', '-0.50', '7', '-1.49'].entries()) {
    insertRow(db, 'account_movement', {
      movement_id: `m${place}`,
      tenant_id: tenantId,
      account_id: accountId,
      kind: 'deposit',
      amount,
    });
  }
  const { supplierId } = engine.createSupplier({ ...owner, displayName: 'Atlas' });
  const paid = { ...owner, registerId: 'r', supplierId, method: 'cheque', reference: '1' } as const;
  engine.recordSupplierPayment({ ...paid, paymentId: 'p1', amount: '100.10' });
  engine.recordSupplierPayment({ ...paid, paymentId: 'p2', amount: '30.05', direction: 'refund' });
  for (const displayName of ['Nadia', 'Omar']) engine.createCustomer({ ...owner, displayName });
  db.run("UPDATE outbox SET status = 'quarantined'");
  db.run("UPDATE outbox SET status = 'accepted' WHERE rowid = 1");

  const totals = () => ({
    // Each movement is rounded by itself in a currency without decimals.
    account: [2, 0].map((scale) => balanceOf(db, accountId, scale).toString()),
    supplier: engine.supplierBalances(tenantId)[0]!.balance,
    outbox: db.all('SELECT status, events FROM outbox_outcome ORDER BY status'),
    sold: db.all(SOLD),
    lastSales: db.all('SELECT product_id, business_date FROM product_last_sale ORDER BY product_id'),
  });
  const expected = {
    account: ['30.01', '31'],
    supplier: '-70.05',
    outbox: db.all('SELECT status, count(*) AS events FROM outbox GROUP BY status ORDER BY status'),
    sold: [
      { product_id: 'cake', quantity: '0.333', subtotal: '3.47', total: '4.16', lines: 1 },
      { product_id: 'tea', quantity: '2.000', subtotal: '16.67', total: '20.00', lines: 3 },
    ],
    lastSales: ['cake', 'tea'].map((product_id) => ({ product_id, business_date: '2026-01-15' })),
  };
  expect(expected.outbox).toHaveLength(2);
  expect(totals()).toEqual(expected);
  for (const kept of ALL_KEPT_TOTALS) {
    outdateTotals(db, kept);
    ensureTotals(db, kept);
  }
  expect(totals()).toEqual(expected);
});
