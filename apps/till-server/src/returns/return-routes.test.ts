import type { Sale } from '@kavru/checkout-engine/sales/sale-types';
import { newId } from '@kavru/domain/ids-and-hashes';
import { of } from '@kavru/tests/support/catalogue';
import { cash, openSellingShop } from '@kavru/tests/support/selling-shop';
import { enrolledManager } from '@kavru/tests/support/shop';
import { openTill } from '@kavru/tests/support/till';
import { describe, expect, test } from 'vitest';
import { approvalRoutes } from '../approvals/approval-routes.ts';
import { returnRoutes } from './return-routes.ts';

const shop = openSellingShop({ savon: '25', gel: '40' });
const { owner, cashier, sell } = shop;
const till = await openTill(shop, [returnRoutes, approvalRoutes]);
const manager = enrolledManager(shop.engine, owner);
const ask = (route: string, body?: object) => till.call(cashier, route, body);

/** What a manager types beside the cashier's request. */
function approver() {
  const { staffId, ...proof } = manager();
  return { approverStaffId: staffId, ...proof };
}

const soldSoap = () => sell([of('savon', '3')], [cash('75')]);
const back = (sale: Sale, quantity: string) => [{ originalLineId: sale.lines[0]!.lineId, quantity }];

function returnOf(sale: Sale, quantity = '1') {
  return { returnId: newId(), originalSaleId: sale.saleId, reason: 'cassé', lines: back(sale, quantity) };
}

function exchangeOf(sale: Sale) {
  return {
    exchangeId: newId(),
    returnId: newId(),
    saleCheckoutId: newId(),
    originalSaleId: sale.saleId,
    reasonCode: 'wrong_item',
    returnLines: back(sale, '1'),
    newLines: [{ productId: 'gel', quantity: '1' }],
    tenders: [cash('15')],
  };
}

test('a manager allows a cashier one return, and no other', async () => {
  const request = returnOf(soldSoap());
  expect(await ask('POST /api/returns', request)).toMatchObject({
    status: 403,
    body: { error: 'approval_required' },
  });

  const { body: approval } = await ask('POST /api/approvals', { kind: 'return', request, ...approver() });
  expect(approval).toEqual({
    approvalId: expect.any(String),
    approvedByStaffId: owner.staffId,
    expiresAt: expect.any(String),
    approverName: 'Test owner',
  });
  const { approvalId } = approval;
  const more = { ...request, lines: request.lines.map((line) => ({ ...line, quantity: '2' })), approvalId };
  expect(await ask('POST /api/returns', more)).toMatchObject({
    status: 409,
    body: { error: 'approval_invalid' },
  });

  const { body: posted } = await ask('POST /api/returns', { ...request, approvalId });
  expect(posted).toMatchObject({ refundTotal: '25.00', creditNote: { copy: 'original' } });
  const note = await ask(`GET /api/returns/${posted.returnId}/credit-note`);
  expect(note.body).toEqual({ ...posted.creditNote, copy: 'duplicate' });
  expect(await ask('GET /api/returns/none/credit-note')).toMatchObject({ status: 404 });
});

test('an approved exchange gives the receipt and the credit note at once', async () => {
  const request = exchangeOf(soldSoap());
  const { body: approval } = await ask('POST /api/approvals', { kind: 'exchange', request, ...approver() });
  const exchanged = await ask('POST /api/exchanges', { ...request, approvalId: approval.approvalId });
  expect(exchanged.body).toMatchObject({
    refundTotal: '25.00',
    netDue: '15.00',
    receiptText: expect.stringContaining('TOTAL:'),
    receipt: { copy: 'original', total: '40.00' },
    creditNote: { copy: 'original' },
  });
});

test('an exchange without new goods tells what a refund would give', async () => {
  const sale = soldSoap();
  const request = { originalSaleId: sale.saleId, returnLines: back(sale, '2') };
  const { body } = await till.call(owner, 'POST /api/exchanges/quote', request);
  expect(body).toMatchObject({
    refundTotal: '50.00',
    newTotal: '0.00',
    netDue: '0.00',
    netRefund: '50.00',
  });
});

test('a manager at the till cancels the tip of today', async () => {
  const businessDate = shop.engine.businessDateNow(shop.tenantId);
  const tip = { amount: '5', method: 'cash' } as const;
  const { saleId } = sell([of('savon', '1')], [cash('30')], { tip, businessDate });
  const route = `POST /api/sales/${saleId}/tip-reversal`;
  expect(await ask(route, { approver: 'Amina' })).toMatchObject({ status: 403 });
  expect(await ask(route, { approver: { staffId: owner.staffId } })).toMatchObject({
    status: 400,
    body: { message: 'approver.pin is required' },
  });
  expect((await ask(route, { approver: manager() })).body).toMatchObject({
    saleId,
    amount: '5.00',
    approvedByStaffId: owner.staffId,
  });
});

describe('no manager is asked to approve', () => {
  const sale = soldSoap();
  const tooMany = Array.from({ length: 10_001 }, () => ({}));
  const phones = { reason: 'lu deux fois', serials: tooMany };
  const noAmount = { checkoutId: 'c', customerId: 'awa' };

  test.each([
    ['another thing', '', { kind: 'refund' }, 'kind must be return or exchange'],
    ['nothing', '', { kind: 'return', request: null }, 'returnId is required'],
    [
      'an exchange for nothing',
      '',
      { kind: 'exchange', request: { ...exchangeOf(sale), newLines: undefined } },
      'lines must be a non-empty array',
    ],
    ['under no name', '', { kind: 'return', request: returnOf(sale) }, 'approverStaffId is required'],
    ['an action of another kind', '/manager', {}, 'kind must be imei_override or loyalty_redeem'],
    [
      'too many phones',
      '/manager',
      { kind: 'imei_override', subject: phones },
      'subject.serials must be a list',
    ],
    [
      'points without their worth',
      '/manager',
      { kind: 'loyalty_redeem', subject: noAmount },
      'subject.amount is required',
    ],
  ])('%s', async (_, path, body, message) => {
    expect(await ask(`POST /api/approvals${path}`, body)).toMatchObject({ status: 400, body: { message } });
  });
});

test('a manager allows a large payment with points', async () => {
  const subject = { checkoutId: newId(), customerId: 'awa', amount: 500 };
  const request = { kind: 'loyalty_redeem', subject, ...approver() };
  expect(await ask('POST /api/approvals/manager', request)).toMatchObject({
    status: 200,
    body: { approverName: 'Test owner' },
  });
});

test('a sale of another till is not taken back without the cloud', async () => {
  const request = { ...returnOf(soldSoap()), originalSaleId: newId() };
  expect(await till.call(owner, 'POST /api/returns', request)).toMatchObject({
    status: 409,
    body: { error: 'cross_till_return_requires_cloud' },
  });
});
