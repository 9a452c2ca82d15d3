import { addProduct, of } from '@kavru/tests/support/catalogue';
import { cash, openSellingShop } from '@kavru/tests/support/selling-shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, test } from 'vitest';
import { salesRoutes } from './sale-routes.ts';

const shop = openSellingShop({ savon: '25' });
addProduct(shop, 'phone', { unitPrice: '900', serial_tracking: 'serial' });
const till = await openTill(shop, [salesRoutes]);
const { engine, device, cashier, owner, sell, takeBack } = shop;
const ask = async (path: string) => (await till.call(cashier, `GET ${path}`)).body;

const first = sell([of('savon', '3')], [cash('75')]);
const second = sell([of('savon', '1')], [cash('25')], { businessDate: '2026-01-16' });

test.each([
  ['', [second, first]],
  ['?limit=1', [second]],
  ['?limit=', [second]],
  ['?date=2026-01-15', [first]],
  ['?q=T-000002&date=2026-01-15', [second]],
  ['?q=%20&date=2026-01-15', [second, first]],
  ['?q=99', []],
])('the history answers "%s"', async (query, expected) => {
  const found: { saleId: string }[] = await ask(`/api/sales${query}`);
  expect(found.map((sale) => sale.saleId)).toEqual(expected.map((sale) => sale.saleId));
  for (const sale of found) expect(sale).toMatchObject({ staffName: 'Test owner' });
});

test('a past sale tells what of it came back, and who allowed it', async () => {
  const back = [takeBack(first, [[0, '1']]), takeBack(first, [[0, '1']])];
  const { lineId } = first.lines[0]!;
  const detail = await ask(`/api/sales/${first.saleId}`);
  expect(detail).toMatchObject({
    sale: { saleId: first.saleId, lines: [{ lineId, sku: 'SKU-savon', nameFr: 'savon', unit: 'piece' }] },
    staffName: 'Test owner',
    returnedByLine: [
      { line_id: lineId, quantity: '1.000' },
      { line_id: lineId, quantity: '1.000' },
    ],
    receiptText: expect.stringContaining('DUPLICATA'),
  });
  expect(detail.returns).toEqual(
    back.reverse().map(({ returnId, creditNoteNumber, postedAt }) => ({
      returnId,
      creditNoteNumber,
      postedAt,
      refundTotal: '25.00',
      approvedByName: 'Test owner',
      requestedByName: null,
    })),
  );
  expect(detail).not.toHaveProperty('tipReversal');
  expect(await ask(`/api/sales/${first.saleId}/receipt`)).toMatchObject({ copy: 'duplicate' });
  expect(await ask('/api/sales/none')).toMatchObject({ error: 'sale_not_found' });
});

test('a sale shows whether its tip was cancelled and which units can still come back', async () => {
  const phones = of('phone', '2', { serials: ['A1', 'A2'] });
  engine.receiveStock({ ...owner, scope: device, ...phones });
  const sale = sell([phones], [cash('1810')], {
    tip: { amount: '10', method: 'cash' },
  });
  takeBack(sale, [], { lines: [{ originalLineId: sale.lines[0]!.lineId, quantity: '1', serials: ['A1'] }] });
  expect(await ask(`/api/sales/${sale.saleId}`)).toMatchObject({
    sale: { lines: [{ returnableSerials: ['A2'], serialKind: 'serial' }] },
    tipReversal: null,
  });

  const { scope, deviceId, deviceEpoch, saleId, businessDate } = sale;
  engine.reverseTip({ scope, deviceId, deviceEpoch, saleId, businessDate, sessionId: owner.sessionId });
  expect(await ask(`/api/sales/${saleId}`)).toMatchObject({
    tipReversal: { at: expect.any(String), staffId: owner.staffId },
  });
});
