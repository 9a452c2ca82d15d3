import { of } from '@kavru/tests/support/catalogue';
import { refusalOf } from '@kavru/tests/support/refusals';
import { openRestaurant } from '@kavru/tests/support/restaurant-shop';
import { expect, test } from 'vitest';
import { ticketsOfOrder } from '../kitchen/tickets/ticket-record.ts';
import { firedCourses } from './course-fires.ts';

test.each([
  { sent: ['tajine', 'cake'], added: [], fired: [2] },
  { sent: ['coffee'], added: [], fired: [] },
  { sent: ['coffee'], added: ['salad', 'cake'], fired: [1] },
  { sent: ['tajine'], added: ['salad'], fired: [1, 2] },
  { sent: ['tajine'], added: ['cake'], fired: [2] },
])('$sent and then $added fire $fired by themselves', ({ sent, added, fired }) => {
  const { db, seat, orderMore, audited } = openRestaurant();
  const orderId = seat(sent.map((dish) => of(dish, '1')));
  if (added.length > 0) orderMore(orderId, ...added.map((dish) => of(dish, '1')));
  expect(firedCourses(db, orderId)).toEqual(fired);
  expect(audited('restaurant.course_fired')).toEqual([]);
});

test('a coffee does not start the mains that were split off while held', () => {
  const { db, seat, splitOff, orderMore } = openRestaurant();
  const second = splitOff(seat([of('salad', '1'), of('tajine', '2')]), 'tajine');
  const { tickets } = orderMore(second, of('coffee', '1'));
  expect(firedCourses(db, second)).toEqual([]);
  expect(tickets[0]?.lines).toMatchObject({
    diff: [{ line: { productId: 'coffee' } }],
    restaurant: { held: [2] },
  });

  orderMore(second, of('salad', '1'));
  expect(firedCourses(db, second)).toEqual([1]);
});

test('a claim puts a card that was ready after the starters before the cooks again, once', () => {
  const { engine, db, on, seat, splitOff, routeKitchen } = openRestaurant();
  routeKitchen('screen');
  const orderId = seat([of('salad', '1'), of('tajine', '2')]);
  db.run("UPDATE kitchen_ticket SET ready_at = '2026-01-15T11:10:00.000Z'");
  const ready = ticketsOfOrder(db, orderId)[0]!;

  engine.fireCourse(on(orderId));
  engine.fireCourse({ ...on(orderId), course: 2 });
  splitOff(orderId, 'tajine', '1');
  const [card, ...others] = ticketsOfOrder(db, orderId);
  expect(others).toEqual([]);
  expect(db.get('SELECT ready_at, recall_count, recalled_at FROM kitchen_ticket')).toEqual({
    ready_at: null,
    recall_count: 1,
    recalled_at: null,
  });
  expect(card?.changeSeq).toBeGreaterThan(ready.changeSeq);
});

test('what the kitchen has keeps its course and leaves only with a reason', () => {
  const { seat, revise, current, audited } = openRestaurant();
  const orderId = seat([of('salad', '2', { course: 0 }), of('tajine', '1')]);
  const salad = current(orderId).lines[0]!.input;
  const tajine = current(orderId).lines[1]!.input;
  const { cafeLineId } = salad;

  expect(refusalOf(() => revise(orderId, [tajine]))).toMatchObject({ cafeLineIds: [cafeLineId] });
  expect(() => revise(orderId, [tajine], { voidReason: { code: 'autre', text: '  ' } })).toThrow(
    'needs a text of 1..80',
  );
  revise(orderId, [tajine], { voidReason: { code: 'autre', text: ' trop salé ' } });
  expect(audited('restaurant.line_voided')).toMatchObject([
    { reason: { code: 'autre', text: 'trop salé' }, lines: [{ cafeLineId, from: '2', to: '0' }] },
  ]);

  const back = (course: number | null) => revise(orderId, [tajine, { ...salad, course }]);
  expect(refusalOf(() => back(1))).toMatchObject({ kind: 'CourseLockedError', cafeLineId });
  expect(refusalOf(() => back(4))).toMatchObject({ reason: 'range' });
  expect(back(null).revision.lines[1]?.input.course).toBe(0);
});

test.each([
  ['off', 150, null],
  ['optional', null, null],
  ['optional', 0, 'range'],
  ['required', null, 'required'],
  ['required', 99, 99],
] as const)('covers that are %s, given as %s: %s', (coversPrompt, covers, outcome) => {
  const { engine, owner, seat, check } = openRestaurant();
  engine.setRestaurantSetting({ ...owner, coversPrompt });
  const open = () => check(seat([of('coffee', '1')], { covers })).covers;
  expect(typeof outcome === 'string' ? refusalOf(open).reason : open()).toBe(outcome);
});
