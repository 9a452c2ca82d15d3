import { Fixed } from '@kavru/decimal/fixed';
import { addProduct } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, test } from 'vitest';
import { serialsIn } from '../purchasing/stored-serials.ts';
import { ImeiCheckDigitError, SerialDuplicateError } from './errors.ts';
import { assertNoDuplicates, serialsForLine, wholeUnits } from './line-check.ts';

const GOOD = '351204770021460';
const MISTYPED = '351204770021461';
const ACCEPTED_BEFORE = '351204770021462';

const shop = openTestShop();
const { db, tenantId } = shop;
addProduct(shop, 'bread', { unitPrice: '2.00' });
addProduct(shop, 'drill', { unitPrice: '500.00', serial_tracking: 'serial', warranty_months: 12 });
addProduct(shop, 'phone', { unitPrice: '3000.00', serial_tracking: 'imei' });
insertRow(db, 'product_serial', {
  tenant_id: tenantId,
  product_id: 'phone',
  serial: ACCEPTED_BEFORE,
  status: 'gone',
});

const check = (productId: string, quantity: string, serials?: unknown) =>
  serialsForLine(db, {
    productId,
    quantity: Fixed.fromString(quantity, 3),
    serials,
    what: 'a sale line',
  });

const DRILL = 'product SKU-drill is tracked by serial number: a sale line';

test.each([
  ['bread', '1', 'B1', 'SerialInvalidError', 'serials must be a list'],
  [
    'bread',
    '1',
    ['B1'],
    'SerialTrackingError',
    'this product is not tracked by serial number: a sale line takes no serial',
  ],
  ['drill', '2.5', Array(1001).fill(1), 'SerialInvalidError', 'at most 1000 serial numbers per line'],
  ['drill', '2.5', [1], 'SerialRequiredError', `${DRILL} is in whole units`],
  ['drill', '3', ['A', 1], 'SerialInvalidError', 'a serial number is text'],
  ['drill', '3', ['A', 'A'], 'SerialRequiredError', `${DRILL} of 3 needs 3 serial number(s), 2 given`],
  ['drill', '1', undefined, 'SerialRequiredError', `${DRILL} of 1 needs 1 serial number(s), 0 given`],
  ['drill', '2', ['a 1', 'A1'], 'SerialDuplicateError', 'serial number A1 is given twice'],
])('%s × %s is refused with the serials %j', (productId, quantity, serials, className, message) => {
  expect(() => check(productId, quantity, serials)).toThrow(
    expect.objectContaining({ message, constructor: expect.objectContaining({ name: className }) }),
  );
});

test('a line names one unit for each piece of a tracked product, and none of any other', () => {
  expect(check('bread', '2.5')).toBeNull();
  expect(check('drill', '2.000', ['b2', 'a1'])).toEqual({
    tracking: 'serial',
    warrantyMonths: 12,
    sku: 'SKU-drill',
    serials: ['B2', 'A1'],
  });
});

test('mistyped IMEIs are refused together, but not one that the till already knows', () => {
  const second = '351204770021463';
  expect(() => check('phone', '4', [GOOD, MISTYPED, ACCEPTED_BEFORE, second])).toThrow(
    new ImeiCheckDigitError([
      { productId: 'phone', serial: MISTYPED },
      { productId: 'phone', serial: second },
    ]),
  );
  expect(check('phone', '1', [ACCEPTED_BEFORE])?.serials).toEqual([ACCEPTED_BEFORE]);
});

test('a receipt collects mistyped IMEIs for an override, each once', () => {
  const imei = { failing: [{ productId: 'tablet', serial: MISTYPED }] };
  const line = { productId: 'phone', serials: [MISTYPED], what: 'a stock receipt', imei };
  for (let times = 0; times < 2; times++) {
    serialsForLine(db, { ...line, quantity: Fixed.fromString('1', 3) });
  }
  expect(imei.failing).toEqual([
    { productId: 'tablet', serial: MISTYPED },
    { productId: 'phone', serial: MISTYPED },
  ]);
});

test('two lines of one document cannot name the same unit', () => {
  const seen = new Set<string>();
  assertNoDuplicates(['A1', 'A2'], seen);
  expect(() => assertNoDuplicates(['A3', 'A1'], seen)).toThrow(SerialDuplicateError);
});

test('fractions are no units, and a stored list is read back', () => {
  expect(['3.000', '-2.000', '0.999'].map((text) => wholeUnits(Fixed.fromString(text, 3)))).toEqual([
    3,
    -2,
    null,
  ]);
  expect([null, '', '{}', '["A1"]'].map(serialsIn)).toEqual([[], [], [], ['A1']]);
});
