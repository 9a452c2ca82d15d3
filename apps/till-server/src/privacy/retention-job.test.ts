/*
 * Runs the retention job on a fake clock and reads the reviews it made from the audit events.
 */
import { openTestShop } from '@kavru/tests/support/shop';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { startRetentionJob } from './retention-job.ts';

const REVIEWS = `SELECT occurred_at AS at FROM audit_event WHERE action = 'privacy.retention_review'
  ORDER BY occurred_at`;

// Starting at 08:00 puts the first review at 08:01 and the daily ones at 08:00.
beforeEach(() => void vi.useFakeTimers({ now: new Date('2026-01-15T08:00:00.000Z') }));
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('looks for forgotten customers soon after the start and then every day, also after a day that failed', () => {
  const shop = openTestShop();
  const said = vi.spyOn(console, 'error').mockReturnValue();
  // Date.now is faked too, so the difference is what remains to the given time.
  const passTo = (time: string) => vi.advanceTimersByTime(Date.parse(time) - Date.now());
  const stop = startRetentionJob(shop.engine, shop.config);

  passTo('2026-01-16T07:59:00Z');
  // Without its table the review of the 16th fails; the table is back before that of the 17th.
  shop.db.exec('ALTER TABLE privacy_policy RENAME TO elsewhere');
  passTo('2026-01-17T07:59:00Z');
  shop.db.exec('ALTER TABLE elsewhere RENAME TO privacy_policy');
  passTo('2026-01-17T08:01:00Z');
  stop();
  // Three more days pass after the stop and must add no review.
  passTo('2026-01-20T00:00:00Z');

  expect(shop.db.all(REVIEWS)).toEqual([
    { at: '2026-01-15T08:01:00.000Z' },
    { at: '2026-01-17T08:00:00.000Z' },
  ]);
  expect(said.mock.calls).toEqual([
    ['[privacy] retention review failed:', expect.stringContaining('privacy_policy')],
  ]);
});
