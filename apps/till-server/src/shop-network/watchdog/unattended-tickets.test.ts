import { expect, test } from 'vitest';
import { findUnattendedTickets, type KitchenWatch, type WatchedTicket } from './unattended-tickets.ts';

const ticket = (ticketId: string, more: Partial<WatchedTicket> = {}): WatchedTicket => ({
  ticketId,
  station: 'cuisine',
  cardKey: 'order:cuisine',
  screenServedAt: null,
  screenSeenAt: null,
  ...more,
});
const STAMP = '2026-01-15T12:00:00.000Z';
const NEW = ticket('new');
const SERVED = ticket('served', { screenServedAt: STAMP });
const SEEN = ticket('seen', { screenServedAt: STAMP, screenSeenAt: STAMP });

/** Everything happened at the start, and a screen has shown the station ever since. */
const kitchen = (more: Partial<KitchenWatch>): KitchenWatch => ({
  now: 500_000,
  graceBase: 0,
  displayOn: true,
  ackTimeoutMs: 120_000,
  screensAt: () => 1,
  isOnline: () => true,
  onlineSince: () => 0,
  lastActivityAt: () => undefined,
  servedAt: () => 0,
  seenAt: () => 0,
  paperReachable: () => true,
  ...more,
});

test.each<[string, WatchedTicket, Partial<KitchenWatch>, string | undefined]>([
  ['screens switched off', NEW, { displayOn: false, now: 0 }, 'screen_disabled'],
  ['no screen for the station', NEW, { screensAt: () => 0, now: 0 }, 'no_screen'],
  ['offline just after the start', SEEN, { isOnline: () => false, now: 19_999 }, undefined],
  ['offline after twenty seconds', NEW, { isOnline: () => false, now: 20_000 }, 'screen_offline'],
  ['not fetched yet', NEW, {}, undefined],
  ['fetched ten seconds ago', SERVED, { now: 10_000 }, undefined],
  ['fetched and never in view', SERVED, { now: 10_001 }, 'screen_unseen'],
  ['never in view, without any printer', SERVED, { paperReachable: () => false }, 'kept'],
  ['fetched before the listener started anew', SERVED, { graceBase: 495_000 }, undefined],
  ['seen within the time', SEEN, { now: 120_000 }, undefined],
  ['seen and overlooked', SEEN, { now: 120_001 }, 'screen_unacked'],
  ['seen before the till started', SEEN, { graceBase: 400_000, seenAt: () => undefined }, undefined],
  ['seen before the screen came back', SEEN, { onlineSince: () => 400_000 }, undefined],
  ['overdue while the cook works', SEEN, { lastActivityAt: () => 380_001 }, 'kept'],
  ['overdue and the cook has stopped', SEEN, { lastActivityAt: () => 380_000 }, 'screen_unacked'],
  ['overdue without any printer', SEEN, { paperReachable: () => false }, 'kept'],
])('%s', (_case, candidate, watch, verdict) => {
  const { toPaper, keptOnScreen } = findUnattendedTickets([candidate], kitchen(watch));
  expect([...toPaper.keys(), ...keptOnScreen.map(() => 'kept')]).toEqual(verdict ? [verdict] : []);
});

test('a card that goes to paper has one reason, and is no longer counted as overdue', () => {
  const other = { ...SEEN, ticketId: 'other', cardKey: 'other:cuisine' };
  const busy = kitchen({ lastActivityAt: () => 499_000 });
  expect(findUnattendedTickets([SEEN, NEW, SERVED, { ...SERVED, ticketId: 'later' }, other], busy)).toEqual({
    toPaper: new Map([['screen_unseen', ['served']]]),
    keptOnScreen: [other],
  });
});
