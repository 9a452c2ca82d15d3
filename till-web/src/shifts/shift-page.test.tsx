/*
 * Drives the whole shift page against scripted answers, from opening the drawer through cash
 * movements to the blind count. `openPage` draws it inside `Till`, which plays the session: a
 * refresh or an 'outdated' event changes its shift, and the page has to follow. Tests press and
 * write by the visible French words, then check the text on screen or the requests collected in
 * `asked`. A change of wording therefore breaks them as surely as a change of behaviour.
 */
import { useEffect, useState } from 'react';
import { describe, expect, it } from 'vitest';
import type { SessionSummary } from '../api/records/session.ts';
import { sessionEvents } from '../api/request.ts';
import { SessionContext } from '../api/session.ts';
import { type Answers, LostAnswer, Refusal, scriptedTill, testScreen } from '../testing/screen.ts';
import { ToastProvider } from '../ui/toasts.tsx';
import ShiftPage from './shift-page.tsx';

const screen = testScreen();

const openShift = { shiftId: 's1', openedAt: '2026-03-02T08:00:00Z', openingFloat: '100.00' };
/**
 * Has no `variance`; tests that close the till add their own. The two amounts differ by -12.50,
 * which agrees with the cases that use that figure.
 */
const closedShift = {
  ...openShift,
  closedAt: '2026-03-02T20:00:00Z',
  countedCash: '300.50',
  expectedCash: '313.00',
};

function Till({ role, open }: { role: string; open: boolean }) {
  const [shift, setShift] = useState(open ? openShift : null);
  const me = { staff: { staffId: 'me', role }, locale: {}, shift } as unknown as SessionSummary;
  useEffect(() => {
    // Plays the till being closed from another window: the shift disappears without anybody
    // calling `refresh`.
    const close = () => setShift(null);
    sessionEvents.addEventListener('outdated', close);
    return () => sessionEvents.removeEventListener('outdated', close);
  }, []);
  // `refresh` toggles the shift, because the page calls it after opening as well as after closing.
  // An extra call would flip it back and show the wrong state.
  return (
    <ToastProvider>
      <SessionContext
        value={{ me, refresh: async () => setShift(shift ? null : openShift), logout: async () => {} }}
      >
        <ShiftPage />
      </SessionContext>
    </ToastProvider>
  );
}

/**
 * The answers are scripted before drawing, since the page may ask as soon as it appears. The
 * returned list goes on filling while the test runs.
 */
async function openPage(answers: Answers, { role = 'owner', open = true } = {}) {
  const asked = scriptedTill(answers);
  await screen.draw(<Till role={role} open={open} />);
  return asked;
}

describe('the drawer is counted blind', () => {
  it('a cashier is told nothing of it before the count', async () => {
    const asked = await openPage({}, { role: 'cashier' });
    // No request at all may be made: hiding the figures on screen would not be enough if they had
    // been fetched.
    expect(asked).toEqual([]);
    expect(screen.text()).toContain('Réservé au gérant ou au propriétaire.');
    // The name of the button is its label and hint run together, without a space between them.
    expect(screen.button("Sortie d'espècesDépense payée depuis le tiroir").disabled).toBe(true);
  });

  it('a cashier who did not open it is told so before counting, and the engine has the last word', async () => {
    await openPage({}, { role: 'cashier' });
    expect(screen.text()).toContain(
      'Seule la personne qui a ouvert la caisse, ou un gérant, peut la clôturer.',
    );
    // The warning does not block the button: the refusal, if any, has to come from the engine.
    expect(screen.button('Compter et clôturer').disabled).toBe(false);
  });

  it.each([
    ['-12.50', '\u221212,50 MAD (manquant)'],
    ['5.00', '+5,00 MAD (excédent)'],
    ['0', 'Aucun écart'],
  ])('a difference of %s reads %s', async (variance, words) => {
    await openPage({ 'POST /api/shift/close': { shift: { ...closedShift, variance } } });
    await screen.press('Compter et clôturer');
    await screen.write('Espèces comptées', '300,5');
    await screen.press('Valider le comptage et clôturer');
    expect(screen.text()).toContain(words);
    // The summary has to survive the refresh that follows the close: it stands on the page
    // together with the form for the next opening.
    expect(screen.text()).toContain('Saisissez le fond de caisse présent dans le tiroir.');
  });

  it('is told by the second attempt when the answer of the first got lost', async () => {
    const closed = { shift: { ...closedShift, variance: '-12.50' } };
    // The close is recorded but its answer does not arrive, so the first press may show no result.
    // The second press repeats the request and gets the recorded one.
    await openPage({ 'POST /api/shift/close': new LostAnswer(closed) });
    await screen.press('Compter et clôturer');
    await screen.write('Espèces comptées', '300,5');
    await screen.press('Valider le comptage et clôturer');
    expect(screen.text()).not.toContain('Écart');
    await screen.press('Valider le comptage et clôturer');
    expect(screen.text()).toContain('12,50 MAD (manquant)');
  });

  it('by hand: an article held under the scanner closes nothing', async () => {
    await openPage({});
    await screen.press('Compter et clôturer');
    // Thirteen digits, as a scanner types them before its Enter. That key has to be stopped here,
    // while after the hand-typed 300,5 it has to go through.
    await screen.write('Espèces comptées', '6111234567894');
    expect(await screen.key('Enter')).toBe(false);
    await screen.write('Espèces comptées', '300,5');
    expect(await screen.key('Enter')).toBe(true);
  });

  it('once, also when orders are still unpaid', async () => {
    // One answer for each send, in this order: the first validation, the one after going back, and
    // the acknowledged close. The second refusal shows that going back withdraws the
    // acknowledgement.
    const answers = [
      new Refusal(409, 'cafe_open_orders', { count: 1, numbers: [7] }),
      new Refusal(409, 'cafe_open_orders', { count: 1, numbers: [7] }),
      { shift: { ...closedShift, variance: '0.00' } },
    ];
    const asked = await openPage({ 'POST /api/shift/close': () => answers.shift() });
    await screen.press('Compter et clôturer');
    await screen.write('Espèces comptées', '300,5');
    await screen.press('Valider le comptage et clôturer');
    expect(screen.text()).toContain('N° 7');
    await screen.press('Retour');
    await screen.press('Valider le comptage et clôturer');
    await screen.press('Clôturer quand même');
    // The count was written once and survived the way back. The body holds these two fields and no
    // request id.
    expect(asked.at(-1)?.body).toEqual({ countedCash: '300.5', acknowledgeOpenOrders: true });
    expect(screen.text()).toContain('Caisse clôturée');
  });
});

it('an empty drawer opens the till too', async () => {
  const asked = await openPage({ 'POST /api/shift/open': { shift: openShift } }, { open: false });
  await screen.press('Ouvrir la caisse');
  // The untouched field is sent as '0', not as an empty text.
  expect(asked.find(({ request }) => request === 'POST /api/shift/open')?.body).toEqual({
    openingFloat: '0',
  });
  expect(screen.text()).toContain('Caisse ouverte');
});

it('cash taken to the safe is booked there, unless somebody says otherwise', async () => {
  const account = (accountId: string, kind: 'safe' | 'bank', active = true) => ({
    accountId,
    kind,
    active,
    name: accountId,
    balance: '10.00',
  });
  // The order of the accounts matters: the closed safe comes first and the bank before the open
  // safe. Picking the first safe without looking at `active`, or simply the first account, would
  // fail.
  const asked = await openPage({
    'GET /api/accounts': {
      accounts: [account('old', 'safe', false), account('bank', 'bank'), account('safe', 'safe')],
    },
    'POST /api/shift/cash': { ok: true },
  });
  await screen.press('Dépôt au coffreRetrait vers le coffre en cours de journée');
  // With the note filled in, only the zero amount can be what disables the button.
  await screen.write('Montant', '0,00');
  await screen.write('Motif', ' soir ');
  expect(screen.button('Enregistrer').disabled).toBe(true);
  // A comma with nothing behind it still reads as 200, and the spaces around the note are cut off.
  await screen.write('Montant', '200,');
  await screen.press('Enregistrer');
  expect(asked.at(-1)?.body).toEqual({
    kind: 'cash_drop',
    amount: '200',
    note: 'soir',
    accountId: 'safe',
    movementId: expect.any(String),
  });
});

it('a movement is not taken for an earlier one when the clock was set back before it', async () => {
  // Far older than the dialog, as if the clock had been set back. No earlier request is waiting
  // for its answer, so its age alone must not make it an earlier booking.
  const movement = { amount: '20.00', note: 'monnaie', occurredAt: '2001-01-01T08:00:00.000Z' };
  await openPage({ 'GET /api/accounts': { accounts: [] }, 'POST /api/shift/cash': { ok: true, movement } });
  await screen.press("Entrée d'espècesAjout au tiroir (appoint de monnaie…)");
  await screen.write('Montant', '20');
  await screen.write('Motif', 'monnaie');
  await screen.press('Enregistrer');
  // A closed dialog means that the movement was accepted as the one just typed; otherwise the
  // notice would still be open.
  expect(document.querySelector('[role=dialog]')).toBeNull();
});

describe('what the till refuses because it was closed from another window is not lost in silence:', () => {
  it.each([
    ['a movement', "Sortie d'espècesDépense payée depuis le tiroir", 'Montant', 'Enregistrer'],
    ['a count', 'Compter et clôturer', 'Espèces comptées', 'Valider le comptage et clôturer'],
  ])('%s', async (_what, opener, field, button) => {
    // Both routes refuse in the same way, so one body serves the movement and the count.
    const closed = new Refusal(409, 'no_open_shift');
    await openPage({ 'POST /api/shift/cash': closed, 'POST /api/shift/close': closed });
    await screen.press(opener);
    await screen.write(field, '20');
    // A movement cannot be sent without a note, while the count has no such field.
    if (field === 'Montant') await screen.write('Motif', 'sacs');
    await screen.press(button);
    // The form is gone along with the open shift, so the words below can only reach the reader
    // from outside it, as a toast.
    expect(document.querySelector('[role=dialog]')).toBeNull();
    expect(screen.text()).toContain('Aucune caisse ouverte.');
  });
});
