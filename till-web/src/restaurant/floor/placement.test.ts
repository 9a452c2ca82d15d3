/*
 * Checks the geometry of the floor grid and the place a table gets when it is saved while moves
 * are pending. The cases share a stored plan of two 2 by 2 tables side by side, table 1 on columns
 * 0 and 1, table 2 on columns 2 and 3. Pending moves are passed next to that plan, so each case
 * can tell the stored place from the one on the screen.
 */
import { describe, expect, it } from 'vitest';
import { canPlaceTable, cellUnder, findFreeSlot, movesLeft, nudgeTable, placeOnSave } from './placement.ts';

const table = (tableId: string, x: number, y = 0, size = 2, areaId = 'room') => ({
  tableId,
  areaId,
  x,
  y,
  w: size,
  h: size,
});
const [first, second] = [table('1', 0), table('2', 2)];
const plan = [first, second];
const moved = (tableId: string, x: number, y: number) => new Map([[tableId, { x, y }]]);
const NEW_TABLE = { areaId: 'room', w: 2, h: 2 };

it.each([
  ['at the last column', table('3', 22), true],
  ['beyond it', table('3', 23), false],
  ['on a corner of another', table('3', 3, 1), false],
  ['on one of another zone', table('3', 0, 0, 2, 'terrace'), true],
  ['partly on its own old place', table('2', 3), true],
])('a table %s', (_where, candidate, fits) => {
  expect(canPlaceTable(plan, candidate)).toBe(fits);
});

it('finds no place in a zone where every window is taken', () => {
  // Pillars of one cell on every fourth column and row leave no 4 by 4 window clear, yet 2 by 2
  // still fits before column 3.
  const pillars = [3, 7, 11, 15].flatMap((y) =>
    [3, 7, 11, 15, 19, 23].map((x) => table(`${x}/${y}`, x, y, 1)),
  );
  expect(findFreeSlot(pillars, { ...NEW_TABLE, w: 4, h: 4 })).toBeNull();
  expect(findFreeSlot(pillars, NEW_TABLE)).toEqual({ x: 0, y: 0 });
});

it('follows arrow and finger as the eye sees them in Arabic', () => {
  // Left adds a column in rtl, 2 to 3. In ltr it gives column 1, which table 1 covers.
  expect(nudgeTable(plan, second, 'left', 'rtl')).toEqual({ x: 3, y: 0 });
  expect(nudgeTable(plan, second, 'left', 'ltr')).toBeNull();
  const grid = { left: 100, top: 50, width: 720, height: 480 };
  // The point lies 715 / 720 of the way across: column 23 from the left, column 0 from the right.
  expect(cellUnder({ clientX: 815, clientY: 85 }, grid, 'rtl')).toEqual({ x: 0, y: 1 });
  expect(cellUnder({ clientX: 815, clientY: 85 }, grid, 'ltr')).toEqual({ x: 23, y: 1 });
});

describe('a table that is saved while moves are pending', () => {
  it('takes neither the old nor the new place of a moved one', () => {
    expect(placeOnSave(plan, moved('1', 4, 0), NEW_TABLE)).toEqual({ x: 6, y: 0 });
  });

  it('takes its own move along', () => {
    expect(placeOnSave(plan, moved('1', 9, 9), { ...first, w: 4 })).toEqual({ x: 9, y: 9 });
  });

  it('is not stored on one that has only been moved away on the screen', () => {
    const swapped = new Map([...moved('1', 2, 0), ...moved('2', 0, 0)]);
    // Table 1 can't be stored at its new place, where table 2 still stands in the stored plan, so
    // it keeps its stored one.
    expect(placeOnSave(plan, swapped, first)).toEqual({ x: 0, y: 0 });
  });

  it('does not grow into its neighbour, on the screen or in the stored plan', () => {
    expect(placeOnSave(plan, new Map(), { ...first, w: 3 })).toBe('too_large');
    expect(placeOnSave(plan, moved('2', 9, 9), { ...first, w: 3 })).toBe('too_large');
  });

  it('leaves its move behind when it changes zones, and the others theirs pending', () => {
    const moves = new Map([...moved('1', 9, 9), ...moved('2', 5, 5)]);
    expect(movesLeft(plan, [{ ...first, areaId: 'terrace' }, second], moves)).toEqual(moved('2', 5, 5));
  });
});
