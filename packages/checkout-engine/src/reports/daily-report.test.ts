import { queryPlansOf } from '@kavru/tests/support/query-plans';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, expect, it } from 'vitest';
import type { SqlValue } from '../store/db.ts';
import { dailyReport } from './daily-report.ts';

const DAY = '2026-03-02';
const AT = `${DAY}T10:00:00.000Z`;

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

type Row = Record<string, SqlValue>;

const add = (table: string, row: Row) =>
  insertRow(shop.db, table, { tenant_id: shop.tenantId, business_date: DAY, ...row });
const addPart = (table: string, row: Row) => insertRow(shop.db, table, row);

/** A sale with one line and the payments named. */
function sell(saleId: string, total: string, tenders: Row[], { rate = '20', ...sale }: Row = {}): void {
  add('sale', { sale_id: saleId, checkout_id: saleId, staff_id: shop.cashier.staffId, total, ...sale });
  const line = { product_id: 'tea', line_subtotal: total, tax_rate_percent: rate, line_total: total };
  addPart('sale_line', { sale_id: saleId, ...line });
  for (const tender of tenders) addPart('tender', { sale_id: saleId, ...tender });
}

function tip(saleId: string, method: string, amount: string, more: Row = {}): void {
  const { staffId } = shop.cashier;
  add('sale_tip', {
    sale_id: saleId,
    kind: 'tip',
    method,
    amount,
    staff_id: staffId,
    occurred_at: AT,
    ...more,
  });
}

const report = () => shop.engine.dailyReport(shop.tenantId, DAY);

it('reads like a plain cash day when nothing else was used', () => {
  const nothing = {
    businessDate: DAY,
    saleCount: 0,
    subtotal: '0.00',
    taxTotal: '0.00',
    total: '0.00',
    cashTendered: '0.00',
    changeGiven: '0.00',
    receivable: '0.00',
    returnCount: 0,
    refundTotal: '0.00',
    byRate: [],
    returnsByReason: [],
    transferLossTotal: '0.00',
    transferLosses: [],
  };
  expect(report()).toStrictEqual(nothing);

  const cash = { cash_tendered: '10', change_given: '2.5' };
  sell('morning', '7.50', [{ method: 'cash', amount: '10' }], cash);
  sell('yesterday', '99.00', [], { business_date: '2026-03-01' });
  sell('copy of another till', '99.00', [], { tenant_id: `${shop.tenantId}#ref` });
  expect(report()).toStrictEqual({
    ...nothing,
    saleCount: 1,
    total: '7.50',
    cashTendered: '10.00',
    changeGiven: '2.50',
    byRate: [{ ratePercent: '20', lines: 1, subtotal: '7.50', tax: '0.00' }],
  });
});

it('lists tax rates as text, lowest first character first', () => {
  for (const rate of ['20', '7', '10']) sell(`at ${rate}`, '1.00', [], { rate });
  expect(report().byRate.map((row) => row.ratePercent)).toEqual(['10', '20', '7']);
});

it('shows what the terminal took for goods, without the tips that were paid with it', () => {
  const card = { method: 'external_terminal', amount: '110' };
  sell('plain', '110.00', [card]);
  sell('tipped', '100.00', [card]);
  tip('tipped', 'external_terminal', '10.00');
  expect(report().byMethod).toEqual([{ method: 'external_terminal', count: 2, amount: '210.00' }]);
});

it('lists every other way to pay in a fixed order, and who took the points', () => {
  const wave = { method: 'mobile_money', provider: 'wave' };
  const points = { method: 'loyalty', amount: '5', points: 50 };
  sell('one', '40.00', [{ ...wave, amount: '10' }, { ...wave, amount: '2.50' }, points]);
  sell('two', '30.00', [{ method: 'mobile_money', provider: 'mixx', amount: '20' }, points], {
    staff_id: shop.owner.staffId,
  });
  sell('three', '8.00', [{ method: 'cheque', amount: '8' }]);
  const { byMethod, mobileMoney, loyaltyByStaff } = report();
  expect(byMethod).toEqual([
    { method: 'cheque', count: 1, amount: '8.00' },
    { method: 'loyalty', count: 2, amount: '10.00', points: 100 },
    { method: 'mobile_money', provider: 'wave', count: 2, amount: '12.50' },
    { method: 'mobile_money', provider: 'mixx', count: 1, amount: '20.00' },
  ]);
  expect(mobileMoney).toEqual({ count: 3, amount: '32.50' });
  expect(loyaltyByStaff).toEqual([
    { staffId: shop.cashier.staffId, displayName: 'Test cashier', count: 1, amount: '5.00', points: 50 },
    { staffId: shop.owner.staffId, displayName: 'Test owner', count: 1, amount: '5.00', points: 50 },
  ]);
});

it('counts returns by their reason, and only refunds in points that gave points back', () => {
  sell('sale', '50.00', []);
  const giveBack = (returnId: string, refundTotal: string, more: Row = {}) =>
    add('return', { return_id: returnId, original_sale_id: 'sale', refund_total: refundTotal, ...more });
  giveBack('broken', '10.00', { refund_to_points: '4.00', points_refunded: 40 });
  addPart('return_reason', { return_id: 'broken', tenant_id: shop.tenantId, reason_code: 'other' });
  giveBack('silent', '2.00', { refund_to_points: '0.00', points_refunded: 0 });
  expect(report()).toMatchObject({
    returnCount: 2,
    refundTotal: '12.00',
    loyaltyRefunds: { count: 1, amount: '4.00', points: 40 },
    returnsByReason: [
      { reasonCode: 'other', count: 1, refundTotal: '10.00' },
      { reasonCode: 'unspecified', count: 1, refundTotal: '2.00' },
    ],
  });
});

it('still tells the cash tip that was taken after it was cancelled', () => {
  sell('sale', '10.00', []);
  tip('sale', 'cash', '3.00', { tip_id: 'tip' });
  tip('sale', 'cash', '-3.00', { kind: 'reversal', reverses_tip_id: 'tip' });
  expect(report().tips).toMatchObject({ count: 1, reversals: 1, cash: '0.00', cashTaken: '3.00' });
});

it('counts goods that arrived damaged as a loss of the shop that received them', () => {
  const transfer = { direction: 'in', number: 'TR-1', status: 'received' };
  addPart('stock_transfer', { transfer_id: 'transfer', tenant_id: shop.tenantId, ...transfer });
  const receive = (receiptId: string, lineNo: number, local: 0 | 1, damaged: string, cost: string | null) => {
    const lineId = `line ${lineNo}`;
    const sent = { transfer_id: 'transfer', line_no: lineNo, product_id: 'tea', unit_cost: cost };
    addPart('stock_transfer_line', { line_id: lineId, ...sent });
    const receipt = { transfer_id: 'transfer', received_at: AT, business_date: DAY, local };
    addPart('stock_transfer_receipt', { receipt_id: receiptId, ...receipt });
    addPart('stock_transfer_receipt_line', {
      receipt_id: receiptId,
      line_id: lineId,
      quantity_damaged: damaged,
    });
  };
  receive('here', 1, 1, '1.500', '3.3300');
  receive('without cost', 2, 1, '1.000', null);
  receive('intact', 3, 1, '0.000', '3.0000');
  receive('at another till', 4, 0, '9.000', '3.0000');
  const { transferLossTotal, transferLosses } = report();
  expect(transferLossTotal).toBe('5.00');
  expect(transferLosses.map(({ receiptId, value }) => [receiptId, value])).toEqual([
    ['here', '5.00'],
    ['without cost', null],
  ]);
});

it('takes as long in an old shop as in a new one', () => {
  const plans = queryPlansOf(shop.engine, (db) => dailyReport(db, shop.tenantId, DAY));
  expect(plans.filter((step) => step.startsWith('SCAN'))).toEqual([]);
  expect(plans.filter((step) => /^SEARCH (s|sale|r|sale_tip|t) .*tenant_id=\?\)$/.test(step))).toEqual([]);
});
