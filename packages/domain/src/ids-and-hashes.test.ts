/*
 * Journal identifiers made at three rising fake times must sort as text in that order and still
 * have the form of a version-4 UUID.
 */
import { expect, it, vi } from 'vitest';
import { newJournalId } from './ids-and-hashes.ts';

it('keeps the rows of a journal in the order of their time, under identifiers like all others', () => {
  vi.useFakeTimers();
  const ids = ['2027-03-03T08:00:00Z', '2027-03-03T08:00:01Z', '2031-01-01T00:00:00Z'].map((time) => {
    vi.setSystemTime(time);
    return newJournalId();
  });
  vi.useRealTimers();
  expect(ids).toEqual([...ids].sort());
  for (const id of ids)
    expect(id).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/);
});
