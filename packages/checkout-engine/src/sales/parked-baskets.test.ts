/*
 * Checks the life of a parked basket on one till: parked, resumed, parked again, then sold or
 * cancelled once. Each test starts with a new shop that sells bread at 5.00 and jam at 12.00. The
 * helpers park and act use the same draft id unless told otherwise, so a second park meets the row
 * of the first. Closing for a sale is called directly, inside a transaction that stands for the
 * sale's own.
 */
import { addProduct, of } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { openSellingShop, type SellingShop } from '@kavru/tests/support/selling-shop';
import { beforeEach, expect, it } from 'vitest';
import { ProductNotFoundError } from '../catalogue/errors.ts';
import { engineContext } from '../contexts.ts';
import { withTransaction } from '../store/transaction.ts';
import { DraftClosedError, DraftNotFoundError } from './errors.ts';
import type { ParkBasket } from './parked-baskets.ts';
import { closeDraftInTx, getDraft } from './parked-baskets.ts';

let shop: SellingShop;
beforeEach(() => {
  shop = openSellingShop({ bread: '5.00', jam: '12.00' });
});

const park = (basket: Partial<ParkBasket> = {}, who = shop.cashier) =>
  shop.engine.parkBasket({ ...who, draftId: 'draft', lines: [of('bread', '2')], ...basket });
const act = (draftId = 'draft') => ({ ...shop.cashier, draftId });
const listed = (options?: { includeClosed?: boolean; now?: number }) =>
  shop.engine.listDrafts(shop.tenantId, shop.device.deviceId, options);

it('keeps one basket when the same one is parked again, with its new content', () => {
  // These are 102 characters with the blanks, which are trimmed before the cut to 80 and so do not
  // count towards the limit.
  const first = park({ label: ` ${'x'.repeat(100)} `, orderMode: 'emporter' });
  expect(first).toMatchObject({
    label: 'x'.repeat(80),
    orderMode: 'emporter',
    lines: [of('bread', '2')],
    lineCount: 1,
    totalSnapshot: '10.00',
    status: 'parked',
  });
  expect(shop.engine.resumeDraft(act()).status).toBe('open');

  // Parking again replaces and does not merge: the blank label and the missing orderMode become
  // null. 12.00 and 5.00 give the new total, while the cashier who parked it first stays its
  // creator, though the owner parks it now.
  const again = park({ label: '  ', lines: [of('jam', '1'), of('bread', '1')] }, shop.owner);
  expect(again).toMatchObject({
    label: null,
    orderMode: null,
    totalSnapshot: '17.00',
    status: 'parked',
    createdByStaffId: shop.cashier.staffId,
    createdAt: first.createdAt,
  });
  expect(listed()).toEqual([again]);
  const actions = shop.engine.listAuditEvents(shop.tenantId).map(({ action }) => action);
  expect(actions.filter((action) => action.startsWith('sale_draft.'))).toEqual([
    'sale_draft.parked',
    'sale_draft.resumed',
    'sale_draft.parked',
  ]);
});

it('sets a basket aside that cannot be priced, but none with unknown goods', () => {
  addProduct(shop, 'old', { unitPrice: '3.00', active: 0 });
  // The product exists, so the line is accepted, but it is not active, so the basket gets no
  // price.
  expect(park({ lines: [of('old', '1')] }).totalSnapshot).toBeNull();
  expect(() => park({ lines: [of('nothing', '1')] })).toThrow(ProductNotFoundError);
  expect(() => park({ lines: [of('bread', '1.2345')] })).toThrow(RangeError);
  expect(() => park({ lines: [] })).toThrow('a parked basket needs at least one line');
});

it('sells a basket once, even when two screens pay it', () => {
  park();
  const { engine, db, tenantId, device, cashier } = shop;
  const sell = (convertedSaleId: string) =>
    withTransaction(db, () => {
      // The sale's row is written before the draft is closed, so the refusal of the second sale
      // has a row to roll back.
      insertRow(db, 'sale', { sale_id: convertedSaleId, checkout_id: convertedSaleId, tenant_id: tenantId });
      const draft = { tenantId, deviceId: device.deviceId, draftId: 'draft', staffId: cashier.staffId };
      closeDraftInTx(engineContext(engine), draft, { convertedSaleId });
    });
  sell('first');
  expect(() => sell('second')).toThrow(new DraftClosedError('draft draft is already converted'));
  expect(db.all('SELECT sale_id FROM sale')).toEqual([{ sale_id: 'first' }]);
  expect(() => park()).toThrow(new DraftClosedError('draft draft is converted'));
  expect(listed()).toEqual([]);
  expect(listed({ includeClosed: true })).toMatchObject([{ status: 'converted', convertedSaleId: 'first' }]);
});

it('is cancelled once, with the reason', () => {
  park();
  const { engine } = shop;
  expect(engine.cancelDraft({ ...act(), reason: ' client parti ' })).toMatchObject({
    status: 'cancelled',
    cancelReason: 'client parti',
    resolvedByStaffId: shop.cashier.staffId,
  });
  expect(() => engine.cancelDraft(act())).toThrow(new DraftClosedError('draft draft is already cancelled'));
});

it('cuts a long label without leaving half an emoji, which the cloud would refuse', () => {
  // 79 letters and an emoji of two UTF-16 units make 81; a cut at 80 would fall inside the emoji,
  // so it goes as a whole.
  expect(park({ label: `${'x'.repeat(79)}🎂` }).label).toBe('x'.repeat(79));
});

it('stays on its till, and is marked as forgotten after a day', () => {
  park();
  const { engine, tenantId, db } = shop;
  const neighbour = shop.addDevice();
  expect(engine.listDrafts(tenantId, neighbour.deviceId)).toEqual([]);
  expect(getDraft(engine.db, tenantId, neighbour.deviceId, 'draft')).toBeNull();
  expect(() => engine.resumeDraft(act('other'))).toThrow(
    new DraftNotFoundError('draft other not found on this till'),
  );
  // The list is read as if 25 hours later, one more than the limit of 24.
  expect(listed({ now: Date.now() + 25 * 3_600_000 })[0]?.stale).toBe(true);

  // Hands the row to the other till: the id is then taken, and parking under it is refused instead
  // of overwriting that till's basket.
  db.run('UPDATE sale_draft SET device_id = ?', neighbour.deviceId);
  expect(() => park()).toThrow(new DraftNotFoundError('draft draft not found'));
});

it('knows whose order it is, until that table leaves the plan', () => {
  shop.db.run(
    `INSERT INTO dining_table (table_id, tenant_id, area_id, label, updated_at) VALUES ('t7', ?, 'room', '7', '')`,
    shop.tenantId,
  );
  expect(park({ tableId: 't7', covers: 9 }).table).toEqual({ tableId: 't7', label: '7', covers: 9 });
  expect(() => park({ tableId: 't7', covers: 0 })).toThrow('covers is a whole number 1..99');
  expect(listed()).toHaveLength(1);

  // The draft keeps its table id, but the label is looked up among tables that are not archived,
  // and without a label the table is null.
  shop.db.run("UPDATE dining_table SET archived_at = '2026-01-15T10:00:00.000Z'");
  expect(listed()[0]!.table).toBeNull();
});
