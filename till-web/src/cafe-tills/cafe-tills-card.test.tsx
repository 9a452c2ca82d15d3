/*
 * Draws the café tills card against a scripted till and checks what a cashier would read and
 * press. Some scripted answers are functions or shared objects, so a test can change the till's
 * state after the card is drawn. The card notices at its next reading, which comes from a faked
 * timer or from a button press.
 */
import { expect, it, vi } from 'vitest';
import { letTimePass, scriptedTill, testScreen } from '../testing/screen.ts';
import { CafeTillsCard } from './cafe-tills-card.tsx';

const screen = testScreen();
/**
 * The answer of a till with no link and no other tills; the tests spread it and override what they
 * need.
 */
const alone = { role: 'single', prefix: null, link: null, tills: [], menuKey: null } as const;
/**
 * Counts on the quick poll that the card uses while it waits for something; its calm poll takes 20
 * seconds.
 */
const twoSeconds = () => letTimePass(2000);

it('confirms a till that has typed the code without leaving the dialog', async () => {
  // Only the two timer functions are faked; the rest of the clock stays real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const screens: object[] = [];
  scriptedTill({
    'GET /api/cafe/multi-till': alone,
    'GET /api/kds/status': { settings: { enabled: true } },
    'GET /api/kds/screens': () => ({ screens }),
    'POST /api/kds/pairing-codes': { code: 'ABCD2345', addresses: ['192.168.1.10'], port: 4318 },
    'POST /api/kds/screens/t2/confirm': {},
  });
  await screen.draw(<CafeTillsCard />);
  await screen.press('Associer une caisse');
  // Added to the array that the scripted answer wraps, so the next poll finds it.
  screens.push({ screenId: 't2', kind: 'till', status: 'pending', label: 'Caisse', verifyNumber: '42' });
  await twoSeconds();
  const dialog = () => document.querySelector('[role="dialog"]');
  // The code ABCD2345 is shown in two halves with a hyphen. Text content has no gaps between
  // elements, hence "42Confirmer".
  expect(dialog()?.textContent).toMatch(/192\.168\.1\.10:4318.*ABCD-2345.*vérification : 42Confirmer/);
  await screen.press('Confirmer');
  expect(dialog()).toBeNull();
});

it('shows a till as online as soon as it is heard', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // Also held in `tills`, so setting `online` on it changes the next answer. Being offline, it
  // keeps the card on its quick poll.
  const terrace = { prefix: 'T2', name: 'Terrasse', online: false };
  const tills = [{ prefix: 'T1', name: 'Salle', online: true }, terrace];
  scriptedTill({
    'GET /api/cafe/multi-till': () => ({ ...alone, tills }),
    'GET /api/kds/status': { settings: { enabled: true } },
    'GET /api/kds/screens': { screens: [] },
  });
  await screen.draw(<CafeTillsCard />);
  expect(screen.text()).toContain('Hors ligne');
  terrace.online = true;
  await twoSeconds();
  expect(screen.text()).not.toContain('Hors ligne');
});

it('a till that asked to join shows its number until the main till confirms it', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // No screens answer is scripted: with the kitchen screens off this is not the main till, and the
  // card does not ask for them.
  let status: object = { ...alone, link: { status: 'pending', verifyNumber: '42' } };
  scriptedTill({
    'GET /api/cafe/multi-till': () => status,
    'GET /api/kds/status': { settings: { enabled: false } },
  });
  await screen.draw(<CafeTillsCard />);
  expect(screen.text()).toContain('Numéro à confirmer sur la caisse principale :42');
  const link = { status: 'active', secure: true, online: true };
  status = { ...alone, role: 'secondary', prefix: 'T2', link: { ...link, lastError: 'hub_refused' } };
  await twoSeconds();
  expect(screen.text()).toMatch(/Cette caisse : T2.*Liaison chiffréeEn ligne/);
  expect(screen.text()).toContain('à la même heure');
  status = { ...status, link: { ...link, lastError: 'clock_behind' } };
  // The link is active by now and nothing is awaited, so the next reading comes only after the
  // calm 20 seconds.
  await letTimePass(20_000);
  expect(screen.text()).toContain("L'horloge de cette caisse retarde");
});

it('names the orders that would be lost, to whoever is about to leave the café', async () => {
  const status = { ...alone, role: 'secondary', link: { status: 'active' }, releasedUnheard: [] as string[] };
  scriptedTill({
    'GET /api/cafe/multi-till': () => status as object,
    'GET /api/kds/status': { settings: { enabled: false } },
  });
  await screen.draw(<CafeTillsCard />);
  // Changed after the card was drawn and with no time let pass: the number can only show up
  // because pressing the button reads the state again.
  status.releasedUnheard = ['T2-007'];
  await screen.press('Quitter le café');
  expect(document.querySelector('[role=dialog]')?.textContent).toContain('T2-007');
});

it('names the open orders that a till takes with it, to whoever is about to unpair it', async () => {
  const terrace = { till: { prefix: 'T2', name: 'Terrasse' }, openOrders: ['T2-007'] };
  const requests = scriptedTill({
    'GET /api/cafe/multi-till': { ...alone, role: 'hub' },
    'GET /api/kds/status': { settings: { enabled: true } },
    'GET /api/kds/screens': { screens: [{ screenId: 't2', kind: 'till', status: 'active', ...terrace }] },
    'POST /api/kds/screens/t2/revoke': {},
  });
  await screen.draw(<CafeTillsCard />);
  await screen.press('Dissocier');
  expect(document.querySelector('[role=dialog]')?.textContent).toContain('T2-007');
  // Opening the dialog must not unpair anything yet; the call belongs to its confirmation.
  expect(JSON.stringify(requests)).not.toContain('revoke');
});
