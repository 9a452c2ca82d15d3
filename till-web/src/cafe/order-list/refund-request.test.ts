import { expect, it } from 'vitest';
import type { OrderDetail } from '../../api/records/cafe.ts';
import { EMPTY_REFUND, type RefundDraft, refundRequest } from './refund-request.ts';

const lines = [
  { cafeLineId: 'tea', quantity: '2.000' },
  { cafeLineId: 'beans', quantity: '0.278' },
  { cafeLineId: 'phone', quantity: '2', serials: ['A', 'B'] },
].map((input) => ({ input }));

const detail = {
  order: { currentRevision: 2 },
  revisions: [{ revision: 2, lines }],
  preparedDefault: { tea: true },
  sales: [
    { saleId: 'first', cafeLineIds: ['tea', 'beans'] },
    { saleId: 'added', cafeLineIds: ['phone'] },
  ],
} as unknown as OrderDetail;

it.each<[string, Partial<RefundDraft>, object | null]>([
  ['nothing counted', {}, null],
  ['no reason', { counts: { tea: 1 }, reason: ' ' }, null],
  [
    'the tea leaves the weighed beans',
    { counts: { tea: 2 } },
    { lines: [{ cafeLineId: 'tea', quantity: '2' }] },
  ],
  [
    'three teas, of which one came back meanwhile',
    { counts: { tea: 3 } },
    { lines: [{ cafeLineId: 'tea', quantity: '2' }] },
  ],
  ['the beans, whole', { counts: { beans: 1 } }, { lines: [{ cafeLineId: 'beans', quantity: '0.278' }] }],
  ['all of one sale', { counts: { tea: 2, beans: 1 }, prepared: { tea: true } }, { lines: 'all' }],
  [
    'a tea that was not made',
    { counts: { tea: 1 }, prepared: { tea: false } },
    { lines: [{ cafeLineId: 'tea', quantity: '1' }], preparedOverride: { tea: false } },
  ],
  ['one of two units, unnamed', { saleId: 'added', counts: { phone: 1 } }, null],
  [
    'one of two units',
    { saleId: 'added', counts: { phone: 1 }, serials: { phone: ['B'] }, prepared: { tea: false } },
    { saleId: 'added', lines: [{ cafeLineId: 'phone', quantity: '1', serials: ['B'] }] },
  ],
  ['both units', { saleId: 'added', counts: { phone: 2 } }, { saleId: 'added', lines: 'all' }],
])('a refund gives back what was chosen: %s', (_case, draft, expected) => {
  expect(refundRequest(detail, { ...EMPTY_REFUND, reason: ' froid ', ...draft })).toEqual(
    expected && { reason: 'froid', refundMethod: 'cash', baseRevision: 2, saleId: 'first', ...expected },
  );
});
