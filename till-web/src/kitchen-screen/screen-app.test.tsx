import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { hubInstant } from '../testing/kitchen-cards.ts';
import { letTimePass, testScreen } from '../testing/screen.ts';
import { candidateHosts, findHub } from './find-till.ts';
import { KdsApiError } from './hub/hub-error.ts';
import {
  applyServerLanguages,
  kdsTranslate,
  nextLanguage,
  screenLanguage,
  setLanguage,
} from './language/screen-language.ts';
import { KDS_TEXT_AR } from './language/texts-ar.ts';
import { KDS_TEXT_EN } from './language/texts-en.ts';
import { typedPairingCode } from './pairing/pairing-code.ts';
import { chimesBetween } from './ready-board/use-ready-orders.ts';
import { KdsApp } from './screen-app.tsx';
import { createScreenLife } from './screen-life.ts';
import { parseMoveLink } from './screen-links.ts';

const screen = testScreen();
const HUB = 'A'.repeat(43);
const NAME = 'kavru-000000000000.local';

beforeEach(() => {
  applyServerLanguages();
  setLanguage('fr');
});

async function openByLink() {
  vi.useFakeTimers();
  window.location.hash = '#pair=abcd-efgh&brand=dunmo';
  const life = createScreenLife();
  onTestFinished(life.start());
  await screen.draw(<KdsApp life={life} />);
  return life;
}

test.each([
  [new KdsApiError(403, 'code_invalid'), 'Code invalide ou expiré'],
  [new KdsApiError(0, 'hub_outdated'), 'Mettez à jour toutes les caisses Dunmo'],
  [new KdsApiError(429, 'too_many_requests'), 'réessayez dans 60 s'],
  [new Error('anything'), 'Caisse injoignable'],
])('a pairing that fails with %s says so', async (error, words) => {
  const { api } = await openByLink();
  const pair = vi.spyOn(api, 'pair').mockRejectedValue(error);
  await screen.press('Associer');
  expect(screen.text()).toContain(words);
  expect([pair.mock.calls, window.location.hash]).toEqual([[['ABCD-EFGH']], '']);
});

test('a screen waits for the till even where nothing can be stored, and is told of a refusal', async () => {
  const { api } = await openByLink();
  vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  const facts = { screenId: 's', kind: 'kitchen' as const, stations: ['bar'], label: 'Bar' };
  vi.spyOn(api, 'pair').mockResolvedValue({ screen: facts, key: HUB, hub: HUB, verifyNumber: 42 });
  vi.spyOn(api, 'me')
    .mockRejectedValueOnce(new KdsApiError(401, 'screen_pending'))
    .mockRejectedValue(new KdsApiError(401, 'screen_unauthorized'));
  await screen.press('Associer');
  await letTimePass(2000);
  expect(screen.text()).toContain('Numéro de vérification42');
  await letTimePass(2000);
  expect(screen.text()).toContain('Association refusée ou expirée');
});

test('codes and links are read strictly', () => {
  expect(['ab c12', 'abcd-efgh-2', 'IO01'].map(typedPairingCode)).toEqual(['ABC2', 'ABCD-EFGH', '']);
  expect(
    [`s.${HUB}`, `s.${HUB.slice(1)}`, `${'s'.repeat(65)}.${HUB}`].map((link) =>
      parseMoveLink(`#move=${link}`),
    ),
  ).toEqual([{ screenId: 's', ticket: HUB }, null, null]);
});

test('the search begins next door, follows no other till, and leaves a till under its own name alone', async () => {
  expect(candidateHosts('192.168.1.10', HUB).slice(0, 4)).toEqual([
    NAME,
    '192.168.1.9',
    '192.168.1.11',
    '192.168.1.8',
  ]);
  const fetch = vi.fn(async () => Response.json({ hub: 'another', ch: 'x' }));
  const search = { screenId: 's', key: HUB, hub: HUB, port: '4318', fetch };
  expect([await findHub({ ...search, host: NAME }), fetch.mock.calls.length]).toEqual([null, 0]);
  expect([await findHub({ ...search, host: '192.168.1.10' }), fetch.mock.calls.length]).toEqual([null, 254]);
});

test('the screen speaks a language that its shop offers', () => {
  setLanguage('ar');
  applyServerLanguages(['fr', 'en']);
  expect([screenLanguage(), nextLanguage(), document.documentElement.dir]).toEqual(['fr', 'en', 'ltr']);
  applyServerLanguages(['en', 'ar'], 'ar');
  expect(kdsTranslate('Table {label}', { label: '$&' })).toBe('طاولة $&');
});

test('no translation loses a placeholder', () => {
  const places = (text: string) => text.match(/\{\w+\}/g);
  for (const [french, text] of [KDS_TEXT_AR, KDS_TEXT_EN].flatMap(Object.entries)) {
    expect(places(text), french).toEqual(places(french));
  }
});

test('the board chimes once for what is new, and not when it opens', () => {
  const board = (ready: number[], handed: number[] = []) => ({
    serverNow: 0,
    orders: ready.map((orderNumber) => ({ orderNumber, readyAt: hubInstant(0) })),
    handedOver: handed.map((orderNumber) => ({ orderNumber, handedOverAt: hubInstant(0) })),
  });
  expect(chimesBetween(null, board([1, 2]))).toEqual([]);
  expect(chimesBetween(board([1]), board([3, 2], [1]))).toEqual(['ready', 'handed']);
  expect(chimesBetween(board([3, 2], [1]), board([2], [1]))).toEqual([]);
});
