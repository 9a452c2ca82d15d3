/*
 * Checks the one listing order of stations and which texts can be a station id.
 */
import { expect, it } from 'vitest';
import { isStationIdShape, sortStationIds } from './kitchen-stations.ts';

// 'Z' precedes 'a' because ids are compared by code unit, not alphabetically.
it('lists every station once, kitchen and bar first', () => {
  const ids = ['poste_d', 'bar', 'a', 'poste_c', 'cuisine', 'bar', 'Z'];
  expect(sortStationIds(ids)).toEqual(['cuisine', 'bar', 'Z', 'a', 'poste_c', 'poste_d']);
});

it('takes no reserved word for a station', () => {
  for (const id of ['cuisine', 'poste_c', 'a', 'a'.repeat(32)]) expect(isStationIdShape(id)).toBe(true);
  // The pattern allows one letter and 31 more characters, so 33 are refused, and its `$` does not
  // overlook a final line break.
  for (const id of ['receipt', 'none', 'Bar', '1bar', '', 'a'.repeat(33), 'bar\n', null]) {
    expect(isStationIdShape(id)).toBe(false);
  }
});
