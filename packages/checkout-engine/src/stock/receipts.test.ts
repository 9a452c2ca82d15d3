/*
 * Takes goods into stock and corrects them through the engine, then checks the traces this leaves
 * in the movements, the average cost, the serial events and the audit trail. One helper opens a
 * shop with two products, rice counted by quantity and phones tracked by IMEI, and binds the owner
 * and the device to short calls. Refused input is tested as closely as accepted input: a receipt
 * that fails must leave no movement, no audit event and no cost. The phone test follows the same
 * units in, out and back in again, and reads what was queued for the cloud.
 */
import { addProduct } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, test } from 'vitest';
import { SerialTrackingError } from '../catalogue/serial-tracking.ts';
import { ImeiCheckDigitError, SerialRequiredError } from '../serials/errors.ts';
import type { AdjustStock } from './adjustments.ts';
import type { ReceiveStock } from './receipts.ts';

function openStockRoom() {
  const shop = openTestShop();
  const { engine, db, tenantId, device, owner } = shop;
  addProduct(shop, 'rice', { unitPrice: '10.00' });
  addProduct(shop, 'phone', { unitPrice: '900.00', serial_tracking: 'imei' });
  // The device doubles as the scope, since it carries the tenant and the outlet that a receipt or
  // an adjustment asks for.
  const caller = { ...owner, scope: device };
  const receive = (productId: string, quantity: string, more: Partial<ReceiveStock> = {}) =>
    engine.receiveStock({ ...caller, productId, quantity, ...more });
  const adjust = (productId: string, quantityDelta: string, more: Partial<AdjustStock> = {}) =>
    engine.adjustStock({ ...caller, productId, quantityDelta, reason: 'count', ...more });
  const onHand = (productId: string) => engine.getStockOnHand(tenantId, device.outletId, productId);
  const count = (table: string) => db.get<{ n: number }>(`SELECT count(*) AS n FROM ${table}`)!.n;
  return { ...shop, receive, adjust, onHand, count };
}

test('a receipt adds to stock and moves the average cost, weighed against the stock before it', () => {
  const { engine, tenantId, receive, onHand } = openStockRoom();
  // The movement keeps the cost as it was typed, '5', while the average below is given with four
  // decimals.
  expect(receive('rice', '10', { unitCost: '5' })).toMatchObject({
    quantityDelta: '10.000',
    reason: 'receipt',
    unitCost: '5',
    lotId: null,
  });
  receive('rice', '10', { unitCost: '6.0' });
  // Both receipts weigh the same: (10 x 5 + 10 x 6) / 20 = 5.5.
  expect(engine.averageCost(tenantId, 'rice')).toBe('5.5000');
  // Without a cost the goods count in stock but leave the average alone.
  receive('rice', '2.5');
  expect(engine.averageCost(tenantId, 'rice')).toBe('5.5000');
  expect(onHand('rice')).toBe('22.500');
  // Zero is a real cost, unlike a missing one, and pulls the average down: (22.5 x 5.5 + 22.5 x 0)
  // / 45 = 2.75.
  receive('rice', '22.5', { unitCost: '0' });
  expect(engine.averageCost(tenantId, 'rice')).toBe('2.7500');
});

test.each<[string, string, Partial<ReceiveStock>, string]>([
  ['a cost below zero', '1', { unitCost: '-0.5' }, 'unit cost cannot be negative'],
  ['a scanned code for its cost', '1', { unitCost: '6111234500026' }, 'unit cost amount is too large'],
  ['a cost with five decimals', '1', { unitCost: '1.00001' }, 'more precision than scale 4'],
  ['no quantity', '0', {}, 'received quantity must be positive, got 0.000'],
  ['a quantity below zero', '-1', {}, 'received quantity must be positive, got -1.000'],
  ['an unknown supplier', '1', { supplierId: 'nobody' }, 'supplier nobody not found'],
  [
    'an expiry date without a lot',
    '1',
    { unitCost: '4', expiryDate: '2027-01-01' },
    'an expiry date needs a lot number',
  ],
])('a receipt with %s changes nothing', (_what, quantity, more, refusal) => {
  const { engine, tenantId, receive, count } = openStockRoom();
  // Counted beforehand so that audit events already in the shop do not disturb the comparison.
  const events = count('audit_event');
  expect(() => receive('rice', quantity, more)).toThrow(refusal);
  expect([count('stock_movement'), count('audit_event') - events]).toEqual([0, 0]);
  // The case with the expiry date brings a valid cost of 4, so a null average shows that the cost
  // was not applied either.
  expect(engine.averageCost(tenantId, 'rice')).toBeNull();
});

test('an adjustment may take stock below zero, and the product is then reported', () => {
  const { engine, tenantId, device, receive, adjust, onHand } = openStockRoom();
  receive('rice', '1');
  // Nothing stops the write-off at zero: 1 - 3 leaves -2, which is what the report of negative
  // stock looks for.
  adjust('rice', '-3', { reason: 'waste', note: 'Sac percé' });
  expect(onHand('rice')).toBe('-2.000');
  expect(engine.listNegativeStockProducts(tenantId, device.outletId)).toEqual([
    { productId: 'rice', sku: 'SKU-rice', onHand: '-2.000' },
  ]);
  expect(() => adjust('rice', '0.000')).toThrow('stock adjustment quantity delta cannot be zero');
  expect(() => adjust('rice', '1', { lotId: 'none' })).toThrow('lot none is not a lot of this product');
});

/**
 * The last digit is a check digit by the Luhn rule. Doubling every second digit and adding up
 * gives 40 for this number, a multiple of ten. The next constant differs in that digit alone,
 * gives 41 and fails.
 */
const GOOD_IMEI = '351204770021460';
const BAD_IMEI = '351204770021461';

test('phones come in and go out by their IMEI, and the cloud hears of each', () => {
  const { db, tenantId, owner, receive, adjust, onHand } = openStockRoom();
  insertRow(db, 'supplier', { supplier_id: 'acme', tenant_id: tenantId, display_name: 'Acme' });
  // Two phones need two serials; one is refused before the check digits matter, as the serial
  // given here is a valid one.
  expect(() => receive('phone', '2', { serials: [GOOD_IMEI] })).toThrow(SerialRequiredError);
  expect(() => receive('phone', '1', { serials: [BAD_IMEI] })).toThrow(ImeiCheckDigitError);

  const serials = [GOOD_IMEI, BAD_IMEI];
  const imeiOverride = { reason: 'Lu sur la boîte' };
  // The same bad number that was refused above passes now, because a reason comes with it. Both
  // units are received, not just the one with a correct digit.
  const received = receive('phone', '2', { serials, imeiOverride, supplierId: 'acme' });
  expect(received.serials).toEqual(serials);
  expect(() => adjust('phone', '1', { reason: 'waste', serials: ['490154203237518'] })).toThrow(
    SerialTrackingError,
  );
  // The reason and the sign decide how the unit's event is named: damage with -1 becomes
  // 'written_off' below, a count with +1 becomes 'count_added'. The same IMEI may come back after
  // it was written off.
  const lost = adjust('phone', '-1', { reason: 'damage', serials: [GOOD_IMEI] });
  expect(onHand('phone')).toBe('1.000');
  const found = adjust('phone', '1', { serials: [GOOD_IMEI] });

  const sent = db.all<{ aggregate_id: string; payload_json: string }>(
    "SELECT aggregate_id, payload_json FROM outbox WHERE event_type = 'serial.recorded' ORDER BY local_sequence",
  );
  // Sorted by their sequence, the events match the order of the calls. The refused calls above
  // left none, or the list would be longer.
  expect(sent.map((event) => event.aggregate_id)).toEqual([
    received.movementId,
    lost.movementId,
    found.movementId,
  ]);
  // Outside a supplier document the movement itself serves as the document of the serial event.
  expect(JSON.parse(sent[0]!.payload_json).serialEvents).toMatchObject([
    { serial: GOOD_IMEI, kind: 'received', supplierName: 'Acme', documentId: received.movementId },
    { serial: BAD_IMEI, kind: 'received' },
  ]);
  expect(JSON.parse(sent[1]!.payload_json).serialEvents).toMatchObject([{ kind: 'written_off' }]);
  expect(JSON.parse(sent[2]!.payload_json).serialEvents).toMatchObject([{ kind: 'count_added' }]);
  // The override is recorded under the staff member who gave it and points to the movement it
  // allowed.
  const override = db.get(
    "SELECT staff_id, subject_id FROM audit_event WHERE action = 'serial.imei_override'",
  );
  expect(override).toEqual({ staff_id: owner.staffId, subject_id: received.movementId });
});
