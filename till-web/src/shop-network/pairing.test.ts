import { expect, it } from 'vitest';
import { codeCountdown, type IssuedCode, type Pairings, pairingLink, pairingStep } from './pairing.ts';
import {
  hasRecentConflict,
  kitchenScreenStatusLine,
  type ListenerStatus,
  screenPresence,
} from './presence.ts';

const NOW = Date.parse('2026-03-17T12:00:00Z');
const ago = (minutes: number) => new Date(NOW - minutes * 60_000).toISOString();

it.each([
  ['code', 'nothing is known yet', undefined, 5],
  ['expired', 'its time is over and no answer comes', undefined, 0],
  ['replaced', 'the till has no code', null, 5],
  ['replaced', 'another code was used', { codeId: 'other', usedByScreenId: 'waiting' }, 5],
  ['replaced', 'it was cancelled', { invalidatedReason: 'cancelled' }, 0],
  ['locked', 'it was guessed at', { invalidatedReason: 'too_many_attempts' }, 0],
  ['pending', 'it was used in its last second', { usedByScreenId: 'waiting' }, 0],
  ['paired', 'its device is confirmed', { usedByScreenId: 'confirmed' }, 5],
  ['gone', 'its device was refused', { usedByScreenId: 'refused' }, 5],
])('a code is at "%s" when %s', (step, _, code, minutesLeft) => {
  const issued = { codeId: 'ours', expiresAt: ago(-minutesLeft) } as IssuedCode;
  const screens = [
    { screenId: 'waiting', status: 'pending' },
    { screenId: 'confirmed', status: 'active' },
  ];
  const pairings =
    code === undefined
      ? code
      : ({ screens, code: code && { codeId: 'ours', ...code } } as unknown as Pairings);
  expect(pairingStep(issued, pairings, NOW).step).toBe(step);
});

it('counts a begun second whole, and stops at nothing', () => {
  expect([-5, -0.11, 1].map((minutes) => codeCountdown(ago(minutes), NOW))).toEqual(['5:00', '0:07', '0:00']);
});

it('names the brand in a link only with a code, and only another than the usual one', () => {
  expect(pairingLink('10.0.0.2', 4318, undefined, 'dunmo')).toBe('http://10.0.0.2:4318/kds/');
  expect(pairingLink('10.0.0.2', 4318, 'ABCD2345', 'kavru')).toMatch(/\/kds\/#pair=ABCD2345$/);
  expect(pairingLink('10.0.0.2', 4318, 'ABCD2345', 'dunmo')).toMatch(/#pair=ABCD2345&brand=dunmo$/);
});

it.each([
  [-3, "moins d'une minute"],
  [59, '59 min'],
  [48 * 60 - 1, '47 h'],
  [48 * 60, '2 j'],
])('a device last seen %i minutes ago was seen "%s" ago', (minutes, words) => {
  expect(screenPresence({ status: 'active', online: false, lastSeenAt: ago(minutes) }, NOW).text).toContain(
    words,
  );
});

it('tells of a use from two addresses for one day', () => {
  expect([23, 25].map((hours) => hasRecentConflict({ conflictAt: ago(hours * 60) }, NOW))).toEqual([
    true,
    false,
  ]);
});

it('calls the kitchen screen stopped while the till listens only for customer displays', () => {
  const status = { enabled: false, listening: true, error: null } as ListenerStatus;
  expect(kitchenScreenStatusLine(status).text).toBe('Arrêté');
});
