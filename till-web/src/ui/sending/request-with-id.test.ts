/*
 * Checks when `requestWithId` keeps or renews its ids, and how it tells a booking that was made
 * before a change. The clock is faked, starts at 0 and moves on one second for each `attempt`, so
 * a booking is given simply as its second. `post` yields that number or fails.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ApiError } from '../../api/request.ts';
import { type RequestWithId, requestWithId, unansweredIds } from './request-with-id.ts';

const LOST = new ApiError(0, 'server_unreachable', '');
const REFUSED = new ApiError(409, 'cross_till_return_requires_cloud', '');

beforeEach(() => {
  sessionStorage.clear();
  vi.useFakeTimers({ now: 0 });
});
afterEach(() => vi.useRealTimers());

/** One attempt, a second after the last. The outcome is a failure, or the second at which the engine booked. */
async function attempt(repeated: RequestWithId<'id'>, quantity: string, outcome: ApiError | number) {
  vi.advanceTimersByTime(1000);
  const onRecorded = vi.fn();
  await repeated
    .send({
      request: { ...repeated.ids(quantity), quantity },
      post: async () => (typeof outcome === 'number' ? outcome : Promise.reject(outcome)),
      recordedAt: (second) => new Date(second * 1000).toISOString(),
      onRecorded,
    })
    .catch(() => {});
  // This is `beforeChanges`, or undefined when the attempt failed and nothing was reported as
  // recorded.
  return onRecorded.mock.calls[0]?.[1];
}

it('keeps its id until an answer came, whatever is changed meanwhile', async () => {
  const repeated = requestWithId(['id']);
  const first = repeated.ids('1');
  // The lost attempt has to come first: the 403 proves nothing about it, so it stays pending and
  // holds the id.
  for (const failure of [LOST, new ApiError(500, 'internal', ''), new ApiError(403, 'forbidden', '')]) {
    await attempt(repeated, '1', failure);
    expect(repeated.ids('2')).toEqual(first);
  }
  await attempt(repeated, '1', 1);
  expect(repeated.ids('1')).not.toEqual(first);
});

it('takes a new id for other lines after a refusal: the cloud holds the first ones under the old id', async () => {
  const repeated = requestWithId(['id']);
  const first = repeated.ids('1');
  // The 409 clears the pending attempt, so from here the id holds only for the content it was
  // bound to.
  await attempt(repeated, '1', REFUSED);
  expect(repeated.ids('1')).toEqual(first);
  const second = repeated.ids('2');
  expect(second).not.toEqual(first);
  expect(repeated.ids('2')).toEqual(second);
});

it.each([
  ['the same again', ['1'], '1', 1, false],
  ['a change after the booking', ['1'], '11', 1, true],
  ['a change that is sent twice', ['1', '11'], '11', 1, true],
  ['a change of what never arrived', ['1'], '11', 2, false],
  ['a change that was booked itself, unanswered', ['1', '11'], '11', 2, false],
])('tells whether something else was recorded: %s', async (_case, lost, last, bookedAt, beforeChanges) => {
  const repeated = requestWithId(['id']);
  // With 1, 11, 11 the attempts go out at seconds 1, 2 and 3, and the change is dated 2, when the
  // text first differed. A booking at 1 lies before it, one at 2 does not. Dating the change anew
  // at 3 would report the booked 11 as something else.
  for (const quantity of lost) await attempt(repeated, quantity, LOST);
  expect(await attempt(repeated, last, bookedAt)).toBe(beforeChanges);
});

it('finds the ids of a subject again in another form, whatever was sent for others meanwhile', async () => {
  const first = requestWithId(['id'], 'table 1');
  await attempt(first, '1', LOST);
  await attempt(requestWithId(['id'], 'table 2'), '1', 2);
  expect(unansweredIds('table 2')).toBeNull();
  expect(requestWithId(['id'], 'table 1').ids()).toEqual(first.ids());
});
