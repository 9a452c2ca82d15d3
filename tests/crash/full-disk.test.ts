/*
 * Checks that a till with no disk space left answers 507, and accepts the same request once there
 * is room. For the database, a page limit stands in for the full disk, and all rows are compared
 * before and after the refusal. The settings are a file of their own and need a different trick.
 * All cases share one shop, so the expected receipt and credit note numbers depend on what was
 * posted earlier.
 */
import { existsSync, symlinkSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Sale } from '@kavru/checkout-engine/sales/sale-types';
import type { Connection } from '@kavru/checkout-engine/store/db';
import { newId } from '@kavru/domain/ids-and-hashes';
import { everyRow, insertRow } from '@kavru/tests/support/rows';
import { cash, openSellingShop } from '@kavru/tests/support/selling-shop';
import { TEST_PIN } from '@kavru/tests/support/shop';
import { openTill } from '@kavru/tests/support/till';
import { checkoutRoutes } from '@kavru/till-server/checkout/checkout-routes';
import { kitchenSettingsRoutes } from '@kavru/till-server/kitchen/settings-routes';
import { returnRoutes } from '@kavru/till-server/returns/return-routes';
import { draftRoutes } from '@kavru/till-server/sales/draft-routes';
import { beforeAll, expect, it } from 'vitest';

/** Whatever is done with so many lines needs new room in the file. */
const LINES = Array.from({ length: 60 }, () => ({ productId: 'savon', quantity: '1' }));
/**
 * A function, so that each sale has its own checkout id. Sixty pieces at 25 come to 1500, which
 * the cash covers exactly.
 */
const payment = () => ({ checkoutId: newId(), lines: LINES, tenders: [cash('1500')] });

const shop = openSellingShop({ savon: '25' });
const till = await openTill(shop, [checkoutRoutes, draftRoutes, returnRoutes, kitchenSettingsRoutes]);
let sold: Sale;
// Gives the return something to refer to and takes the first receipt number, which is why the sale
// below expects T-000002.
beforeAll(async () => {
  sold = (await till.call(shop.owner, 'POST /api/checkout', payment())).body.sale;
});

// Linux has a file whose disk is always full.
it.runIf(existsSync('/dev/full'))(
  'refuses settings on a full disk, and saves them when there is room',
  async () => {
    // The link takes the place of the new settings file, so writing it fails for lack of space.
    // The test never removes the link: the second save succeeds only if the first has left nothing
    // in its way.
    symlinkSync('/dev/full', join(dirname(shop.config.dbPath), 'settings.json.new'));
    const save = () => till.call(shop.owner, 'POST /api/settings/kitchen', { beep: false });
    expect(await save()).toMatchObject({ status: 507, body: { error: 'storage_full' } });
    expect(await save()).toMatchObject({ status: 200, body: { beep: false } });
  },
);

// Requests are functions because this table is built before beforeAll has filled in the sale.
// T-000002 also shows that the refused attempt used up no number.
it.each<[string, string, () => object, object]>([
  ['a sale', 'POST /api/checkout', payment, { sale: { receiptNumber: 'T-000002' } }],
  [
    'a return',
    'POST /api/returns',
    () => ({
      returnId: newId(),
      originalSaleId: sold.saleId,
      reason: 'trop petit',
      lines: sold.lines.map(({ lineId }) => ({ originalLineId: lineId, quantity: '1' })),
    }),
    { creditNoteNumber: 'A-000001' },
  ],
  ['a parked basket', 'POST /api/drafts', () => ({ lines: LINES }), { status: 'parked' }],
  [
    'a sign-in',
    'POST /api/login',
    () => ({ staffId: shop.cashier.staffId, pin: TEST_PIN }),
    { staff: { staffId: shop.cashier.staffId } },
  ],
])(
  'refuses %s on a full disk, keeps nothing of it, and takes it when there is room',
  async (_name, route, request, done) => {
    // Built once and sent twice, so the ids of a refused request must still be accepted later.
    const body = request();
    fillDisk(shop.db);
    // Taken after filling, since the filler rows are part of the database by then.
    const before = everyRow(shop.db);
    expect(await till.call(shop.owner, route, body)).toMatchObject({
      status: 507,
      body: { error: 'storage_full' },
    });
    expect(everyRow(shop.db)).toEqual(before);

    makeRoom(shop.db);
    expect(await till.call(shop.owner, route, body)).toMatchObject({ status: 200, body: done });
  },
);

function fillDisk(db: Connection): void {
  const { page_count: pages } = db.get<{ page_count: number }>('PRAGMA page_count')!;
  // With the limit at the present size the file cannot grow, though free space within its pages
  // can still be used.
  db.exec(`PRAGMA max_page_count = ${pages}`);
  // A sign-in is one short row, which the last page of its table may still have room for.
  const session = {
    tenant_id: shop.tenantId,
    staff_id: shop.cashier.staffId,
    device_id: shop.device.deviceId,
    created_at: '2026-01-05T08:00:00.000Z',
    expires_at: '2026-01-05T20:00:00.000Z',
  };
  // The loop has no other end than the error, and the insert that fails leaves no row.
  expect(() => {
    for (;;) insertRow(db, 'staff_session', session);
  }).toThrow('database or disk is full');
}

function makeRoom(db: Connection): void {
  // Lifts the limit but leaves the filler rows. The next case measures the file afresh.
  db.exec('PRAGMA max_page_count = 1000000');
}
