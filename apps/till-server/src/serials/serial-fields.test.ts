import { expect, test } from 'vitest';
import { readFields } from '../http/declared-fields.ts';
import { parseImeiOverride, parseSerials } from './serial-fields.ts';

const readOverride = (body: Record<string, unknown>) => readFields({ imeiOverride: parseImeiOverride }, body);

test('serial numbers come as a list of at most 10,000 texts', () => {
  const most = Array.from({ length: 10_000 }, (_, index) => `SN ${index}`);
  expect(parseSerials(most)).toBe(most);
  for (const value of [undefined, 'SN 1', ['SN 1', 2], [...most, 'SN']]) {
    expect(() => parseSerials(value)).toThrow('serials must be a list of text');
  }
});

test.each([
  [undefined, {}],
  [null, {}],
  [{}, { imeiOverride: { reason: '' } }],
  [{ reason: 'lu deux fois', approvalId: '' }, { imeiOverride: { reason: 'lu deux fois' } }],
  [{ approvalId: 'yes' }, { imeiOverride: { reason: '', approvalId: 'yes' } }],
])('the override %o is read', (imeiOverride, expected) => {
  expect(readOverride({ imeiOverride })).toEqual(expected);
});

test.each([
  [[], 'imeiOverride must be { reason, approvalId? }'],
  ['why', 'imeiOverride must be { reason, approvalId? }'],
  [{ reason: 5 }, 'imeiOverride must be { reason, approvalId? }'],
  [{ reason: 'x', approvalId: 5 }, 'imeiOverride.approvalId must be text'],
])('the override %o is refused', (imeiOverride, message) => {
  expect(() => readOverride({ imeiOverride })).toThrow(message);
});
