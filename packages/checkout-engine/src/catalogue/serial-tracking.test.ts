/*
 * Checks the rules for serial tracking and warranty on both ways in: values entered for a product,
 * and entries from the cloud. The first are lenient about form, taking months as text, but refuse
 * contradictions; the second are strict about types but quietly drop settings that do not go
 * together.
 */
import { expect, test } from 'vitest';
import { cloudSerialSettings, normaliseSerialSettings, SerialTrackingError } from './serial-tracking.ts';

// Empty text stands for no value, in the tracking as in the warranty.
test.each([
  ['piece', 'imei', '12', { tracking: 'imei', warrantyMonths: 12 }],
  ['piece', 'serial', '', { tracking: 'serial', warrantyMonths: null }],
  ['kg', '', null, { tracking: null, warrantyMonths: null }],
] as const)('a product sold by %s takes tracking %j with warranty %j', (unit, tracking, months, settings) => {
  expect(normaliseSerialSettings(unit, tracking, months)).toEqual(settings);
});

const WARRANTY = 'a warranty is a whole number of months from 1 to 120';

// The tracking kind is matched by exact case. The warranty rows sit just outside the range, at 0
// and 121, or are not whole.
test.each([
  ['piece', 'IMEI', null, 'serial tracking must be "serial" or "imei", got "IMEI"'],
  ['kg', 'serial', null, 'only a product sold by the piece can be tracked by serial number'],
  ['piece', 'serial', 0, WARRANTY],
  ['piece', 'serial', 121, WARRANTY],
  ['piece', 'serial', '12.5', WARRANTY],
  ['piece', null, 12, 'a warranty is recorded with each serial number sold: turn serial tracking on first'],
] as const)(
  'a product sold by %s refuses tracking %j with warranty %j',
  (unit, tracking, months, message) => {
    expect(() => normaliseSerialSettings(unit, tracking, months)).toThrow(new SerialTrackingError(message));
  },
);

// Null means that the entry says nothing about either setting, whereas one member, even a null
// one, sets both. A warranty without tracking, or tracking on goods sold by kg, becomes null
// instead of an error.
test.each([
  [{}, null],
  [{ warrantyMonths: null }, { tracking: null, warrantyMonths: null }],
  [{ serialTracking: 'imei' }, { tracking: 'imei', warrantyMonths: null }],
  [
    { serialTracking: 'imei', warrantyMonths: 24 },
    { tracking: 'imei', warrantyMonths: 24 },
  ],
  [
    { serialTracking: null, warrantyMonths: 24 },
    { tracking: null, warrantyMonths: null },
  ],
  [
    { unit: 'kg', serialTracking: 'imei', warrantyMonths: 24 },
    { tracking: null, warrantyMonths: null },
  ],
])('the cloud entry %j sets %j', (entry, settings) => {
  // The entry is spread last, so a row can replace the unit "piece".
  expect(cloudSerialSettings({ productId: 'p1', unit: 'piece', ...entry })).toEqual(settings);
});

// Empty tracking and months as text pass when entered for a product, but count as malformed here.
test.each([
  [{ serialTracking: '' }, 'serialTracking'],
  [{ serialTracking: 'imei', warrantyMonths: '12' }, 'warrantyMonths'],
])('the cloud entry %j is malformed', (entry, field) => {
  expect(() => cloudSerialSettings({ productId: 'p1', unit: 'piece', ...entry })).toThrow(
    new RangeError(`malformed cloud catalogue entry p1 (${field})`),
  );
});
