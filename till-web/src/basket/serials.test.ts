/*
 * Follows serial numbers from typed text to the basket line. The first tests cover the normal form
 * of one number and the faults that refuse it, then a pasted list, and the last one adds and
 * removes units on a ticket.
 */
import { expect, it } from 'vitest';
import type { Product } from '../api/records/catalogue.ts';
import { type BasketLine, newLine } from './basket.ts';
import {
  addSerialLine,
  checkSerialList,
  normalizeSerialInput,
  removeSerialFromLine,
  splitSerialList,
} from './serials.ts';

const phone = { productId: 'phone', unit: 'piece', serialTracking: 'imei' } as Product;

// Separators go before the digits are counted, so ' - ' is blank. The second number has its 15
// digits but a wrong last one; 65 characters are one too many.
it.each([
  ['35-120477-002146-0', 'imei', { ok: true, serial: '351204770021460' }],
  ['351204770021461', 'imei', { ok: false, reason: 'checksum' }],
  ['35120477002146', 'imei', { ok: false, reason: 'length' }],
  [' - ', 'imei', { ok: false, reason: 'blank' }],
  ['ab 12/x', 'serial', { ok: true, serial: 'AB12/X' }],
  ['-A1', 'serial', { ok: false, reason: 'chars' }],
  ['A'.repeat(65), 'serial', { ok: false, reason: 'chars' }],
] as const)('%s as %s', (text, kind, result) => {
  expect(normalizeSerialInput(text, kind)).toEqual(result);
});

it('lets the engine decide about a genuine phone with a false check digit', () => {
  expect(normalizeSerialInput('351204770021461', 'imei', true)).toEqual({
    ok: true,
    serial: '351204770021461',
    unchecked: true,
  });
});

it('names the first fault of a pasted list', () => {
  // The second A1 ends the check, so B is not among the accepted serials.
  expect(checkSerialList(splitSerialList('A1, A2;\nA1\tB'), 'serial')).toEqual({
    serials: ['A1', 'A2'],
    bad: null,
    duplicate: 'A1',
    unchecked: [],
  });
  expect(checkSerialList(['A1', '?'], 'serial').bad).toEqual({ raw: '?', reason: 'chars' });
});

it('sells each unit once, and a line holds as many as it names', () => {
  let basket: BasketLine[] = addSerialLine([], newLine(phone), 'A')!;
  basket = addSerialLine(basket, newLine(phone), 'B')!;
  expect(basket.map(({ quantity, serials }) => [quantity, serials])).toEqual([['2', ['A', 'B']]]);
  expect(addSerialLine(basket, newLine(phone), 'A')).toBeNull();

  // A discounted line takes no further units, so 'C' gets a line of its own.
  const reduced = basket.map((line) => ({
    ...line,
    discount: { kind: 'percent', value: '5', reason: 'x' } as const,
  }));
  expect(addSerialLine(reduced, newLine(phone), 'C')).toHaveLength(2);

  const key = basket[0]!.key;
  expect(removeSerialFromLine(basket, key, 'A')[0]).toMatchObject({ quantity: '1', serials: ['B'] });
  // Taking the last serial removes the line, since its quantity would be 0.
  expect(removeSerialFromLine(removeSerialFromLine(basket, key, 'A'), key, 'B')).toEqual([]);
});
