/*
 * Follows units through receipt, sale, transfer, write-off and return against a real test shop,
 * and checks the messages that report them to the cloud. Small helpers fill in the shared members
 * of a movement, so each test names just the kind, the serials and what differs. Stock moves
 * first, and the expectations then read the unit's row, its events or the lines that sold or
 * returned it. For returns, `claim` checks a request and `takeBack` books it, in that order.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { addProduct } from '@kavru/tests/support/catalogue';
import { openTestShop } from '@kavru/tests/support/shop';
import { beforeEach, expect, test } from 'vitest';
import { withTransaction } from '../store/transaction.ts';
import { SerialAlreadyKnownError, SerialNotInStockError } from './errors.ts';
import { enqueueSerialEvents, type SerialEventKind } from './events.ts';
import { returnableSerials, returnIn, returnLineSerials, serialsForReturnLine } from './returns.ts';
import { type SerialMovement, stockIn, stockOut } from './units.ts';

let shop = openTestShop();
/**
 * The members that the movements share. The kind and the serials come with each call.
 */
let here: Omit<SerialMovement, 'kind' | 'serials'>;

beforeEach(() => {
  shop = openTestShop();
  addProduct(shop, 'drill', { unitPrice: '500.00', serial_tracking: 'serial' });
  here = {
    tenantId: shop.tenantId,
    outletId: shop.device.outletId,
    productId: 'drill',
    staffId: shop.owner.staffId,
    at: '2026-01-31T10:00:00.000Z',
  };
});

/**
 * `more` is spread last, so it can also replace a shared member, as the tests do with `outletId`.
 */
const bringIn = (kind: SerialEventKind, serials: string[], more = {}) =>
  stockIn(shop.db, { ...here, kind, serials, ...more });
const takeOut = (kind: SerialEventKind, serials: string[], more = {}) =>
  stockOut(shop.db, { ...here, kind, serials, ...more });
/**
 * Every sale made here has the same sale id, and the line id tells them apart. The warranty end is
 * given ready-made, as these functions store it and do not work it out.
 */
const sell = (lineId: string, serials: string[]) =>
  takeOut('sold', serials, { saleId: 'sale', saleLineId: lineId, warrantyEndsOn: '2026-02-28' });

const unit = (serial: string) =>
  shop.db.get<Record<string, unknown>>('SELECT * FROM product_serial WHERE serial = ?', serial);

// The second receipt is at another outlet and must reuse the row: the serial id stays, and the
// three events hang on it.
test('a unit written off and received again keeps its record and its history', () => {
  bringIn('received', ['A1']);
  const { serial_id: serialId } = unit('A1')!;
  takeOut('written_off', ['A1']);
  expect(unit('A1')).toMatchObject({ status: 'gone', outlet_id: here.outletId });
  bringIn('received', ['A1'], { outletId: 'other' });
  expect(unit('A1')).toMatchObject({ serial_id: serialId, status: 'in_stock', outlet_id: 'other' });
  const kinds = shop.db.all('SELECT kind FROM serial_event WHERE serial_id = ?', serialId as string);
  expect(kinds).toEqual([{ kind: 'received' }, { kind: 'written_off' }, { kind: 'received' }]);
});

test('a sold unit carries its sale and warranty, also on the line that sold it', () => {
  bringIn('received', ['A1', 'A2']);
  // Sold in the reverse of the order of receipt, so that the last expectation proves the order of
  // the sale and not that of the serials.
  const events = sell('line', ['A2', 'A1']);
  expect(events).toMatchObject([{ serial: 'A2', warrantyEndsOn: '2026-02-28' }, { serial: 'A1' }]);
  expect(unit('A2')).toMatchObject({
    status: 'sold',
    sale_id: 'sale',
    sale_line_id: 'line',
    warranty_ends_on: '2026-02-28',
    outlet_id: here.outletId,
  });
  expect(returnableSerials(shop.db, 'line')).toEqual(['A2', 'A1']);
});

test('no unit comes into stock twice', () => {
  bringIn('received', ['HERE', 'SOLD', 'SENT']);
  sell('line', ['SOLD']);
  takeOut('transfer_out', ['SENT']);
  for (const [serial, why] of [
    ['HERE', 'is already in stock'],
    ['SOLD', "was sold: take it back through its sale's return"],
    ['SENT', 'is already in transit to another outlet'],
  ] as const) {
    // Each refusal names the state that blocks the unit, which tells the user what to do instead.
    expect(() => bringIn('received', [serial])).toThrow(new SerialAlreadyKnownError(serial, why));
  }
  // The flag lets the unit in transit arrive. The same serial was refused just above without it.
  bringIn('transfer_in', ['SENT'], { allowInTransit: true });
  expect(unit('SENT')).toMatchObject({ status: 'in_stock' });
});

// Five units, each unavailable for another reason. The sale has to fail with the reason that
// applies, not with a general one.
test('only a unit in stock here can leave', () => {
  bringIn('received', ['SOLD', 'SENT', 'LOST']);
  bringIn('received', ['AWAY'], { outletId: 'other' });
  sell('line', ['SOLD']);
  takeOut('transfer_out', ['SENT']);
  takeOut('count_removed', ['LOST']);
  for (const [serial, where] of [
    ['NEW', 'not in stock (never received here)'],
    ['AWAY', 'in stock at another outlet'],
    ['SOLD', 'not in stock: sold'],
    ['SENT', 'not in stock: in transit to another outlet'],
    ['LOST', 'not in stock: removed from stock'],
  ] as const) {
    expect(() => sell('line 2', [serial])).toThrow(new SerialNotInStockError(serial, `is ${where}`));
  }
});

test('the cloud gets every event, with all members, in messages of at most 200', () => {
  // 450 events make three messages: 200, 200 and 50.
  const serials = Array.from({ length: 450 }, (_, i) => `A${i}`);
  withTransaction(shop.db, () => {
    // The emoji takes two UTF-16 units, so the note is 201 long. What is sent ends after the 199
    // letters, without half a character, and the supplier's name is cut from 130 to 120.
    const note = `${'x'.repeat(199)}😀`;
    const events = bringIn('received', serials, { documentNumber: '', supplierName: 'y'.repeat(130), note });
    const { tenantId, at: occurredAt } = here;
    const { deviceId } = shop.device;
    enqueueSerialEvents((entry) => shop.engine.enqueueOutboxEvent(entry), {
      tenantId,
      deviceId,
      aggregateId: 'receipt',
      events,
      occurredAt,
    });
  });
  const sent = shop.engine.listPendingOutbox().map(({ payload }) => payload) as {
    serialEvents: { serial: string }[];
    offset?: number;
  }[];
  // The first message has no `offset`. The later ones say how many events went before them: 200,
  // then 400.
  expect(sent.map(({ serialEvents, ...rest }) => [serialEvents.length, rest])).toEqual([
    [200, {}],
    [200, { offset: 200 }],
    [50, { offset: 400 }],
  ]);
  expect(sent.flatMap(({ serialEvents }) => serialEvents.map(({ serial }) => serial))).toEqual(serials);
  // Comparing entries checks the order of the members too, and that those without a value are sent
  // as null instead of being left out.
  expect(Object.entries(sent[0]!.serialEvents[0]!)).toEqual([
    ['eventId', expect.any(String)],
    ['serial', 'A0'],
    ['productId', 'drill'],
    ['kind', 'received'],
    ['outletId', here.outletId],
    ['occurredAt', here.at],
    ['businessDate', null],
    ['documentId', null],
    ['documentNumber', null],
    ['supplierId', null],
    ['supplierName', 'y'.repeat(120)],
    ['saleId', null],
    ['returnId', null],
    ['customerId', null],
    ['warrantyEndsOn', null],
    ['note', 'x'.repeat(199)],
  ]);
});

// Returns

const claim = (quantity: string, serials: unknown, claimed = new Set<string>(), originalLineId = 'line') =>
  serialsForReturnLine(shop.db, {
    originalLineId,
    productId: 'drill',
    serials,
    claimed,
    quantity: Fixed.fromString(quantity, 3),
  });

const takeBack = (returnLineId: string, serials: string[]) =>
  returnIn(shop.db, { ...here, kind: 'returned', serials, originalLineId: 'line', returnLineId });

test('a line takes back the units it sold, each once', () => {
  bringIn('received', ['A1', 'A2', 'A3', 'B1']);
  sell('line', ['A3', 'A2', 'A1']);
  sell('line 2', ['B1']);
  // "a 2" is not the text that was sold, so it is normalised to "A2" and then found. The claim
  // itself books nothing; A2 counts as returned after `takeBack`.
  expect(claim('1', ['a 2'])).toEqual(['A2']);
  takeBack('return line', ['A2']);
  // Back in stock, the unit forgets its sale and warranty. The sale line keeps its own list, from
  // which the returned unit is then subtracted.
  expect(unit('A2')).toMatchObject({ status: 'in_stock', sale_id: null, warranty_ends_on: null });
  expect(returnableSerials(shop.db, 'line')).toEqual(['A3', 'A1']);
  expect(returnLineSerials(shop.db, 'return line')).toEqual(['A2']);

  const name = (n: string, k: number) =>
    `this sale line sold serial numbers: name the ${n} unit(s) returned (one serial each), ${k} given`;
  // One set stands for one return with several lines. A1 is claimed up front, so naming it again
  // in the table is a duplicate although it has not come back yet.
  const others = new Set<string>();
  claim('1', ['A1'], others);
  // The count is compared before the serials are looked at: 0.5 is no whole number of units, so A3
  // is refused for the quantity even though it could be returned.
  for (const [quantity, serials, message] of [
    ['1', 'A1', 'serials must be a list'],
    ['1', ['A2'], 'serial number A2 was already returned'],
    ['1', ['B1'], 'serial number B1 was not sold on this sale line'],
    ['1', ['A1'], 'serial number A1 is given twice'],
    ['2', undefined, name('2', 0)],
    ['0.5', ['A3'], name('whole', 1)],
  ] as const) {
    expect(() => claim(quantity, serials, others)).toThrow(message);
  }
});

test('a line that sold no unit by name takes none back', () => {
  // A line without serials gives null before the quantity is examined, so a fraction such as 1.5
  // is accepted here.
  expect(claim('1.5', null)).toBeNull();
  expect(() => claim('1', ['A1'])).toThrow('this sale line sold no serial number: the return takes none');
});

// "351-204770021460" was sold as a plain serial. Read as an IMEI it would lose its hyphen and
// match nothing on the line, so the exact text as sold has to win.
test.each([null, 'imei'])('units come back by name when the tracking is %s by now', (tracking) => {
  const serials = ['AB-12', '351-204770021460'];
  bringIn('received', serials);
  sell('line', serials);
  shop.db.run('UPDATE product SET serial_tracking = ?', tracking);
  // The sale line decides whether names are needed, not the product: an empty list is refused even
  // with tracking turned off.
  expect(() => claim('2', [])).toThrow('name the 2 unit(s) returned');
  expect(claim('2', serials)).toEqual(serials);
  takeBack('return line', serials);
  expect(unit('AB-12')).toMatchObject({ status: 'in_stock' });
});
