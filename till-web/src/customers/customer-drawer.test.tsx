import { expect, it, onTestFinished, vi } from 'vitest';
import type { CustomerWithBalance } from '../api/records/customers.ts';
import type { Role, SessionSummary } from '../api/records/session.ts';
import { SessionContext } from '../api/session.ts';
import { type Answers, LostAnswer, scriptedTill, testScreen } from '../testing/screen.ts';
import { UNANSWERED_KEPT_MS } from '../ui/sending/repeatable-request.ts';
import { ToastProvider } from '../ui/toasts.tsx';
import { CustomerDrawer } from './customer-drawer.tsx';

const screen = testScreen();
const customer = {
  customerId: 'c1',
  displayName: 'Khadija',
  phone: '0611',
  balance: '120.00',
} as CustomerWithBalance;

/** Gives the bodies of what was sent. */
async function openDrawer(role: Role, answers: Answers = {}) {
  const asked = scriptedTill({
    'GET /api/customers/c1/ledger': { balance: '120.00', entries: [] },
    ...answers,
  });
  await drawDrawer(role);
  return () => asked.filter(({ request }) => request.startsWith('POST')).map(({ body }) => body);
}

const closeDrawer = () => screen.draw(<p />);

async function drawDrawer(role: Role): Promise<void> {
  const me = { staff: { staffId: 's1', role }, locale: {} } as SessionSummary;
  const nothing = async () => {};
  await screen.draw(
    <SessionContext value={{ me, refresh: nothing, logout: nothing }}>
      <ToastProvider>
        <CustomerDrawer customer={customer} groups={[]} onClose={nothing} onChanged={nothing} />
      </ToastProvider>
    </SessionContext>,
  );
}

it('takes a repayment above zero, without the number of the cheque that was given up', async () => {
  const sent = await openDrawer('cashier', { 'POST /api/customers/c1/repay': {} });
  expect(screen.text()).not.toMatch(/Corriger le solde|Montant maximum|Données personnelles/);
  await screen.write('Montant (', '0,00');
  await screen.press('Encaisser');
  expect(screen.text()).toContain('Montant invalide.');
  await screen.write('Montant (', '12,');
  await screen.press('Chèque');
  await screen.write('Numéro du chèque', '4471');
  await screen.press('Espèces');
  await screen.press('Encaisser');
  expect(sent()).toEqual([{ amount: '12', cash: true, method: 'cash' }]);
});

it.each([
  ['arrived', 1, 'déjà enregistrée (100,00'],
  ['never arrived', 2, 'ne répond pas'],
])('a repayment without an answer that %s is taken %i time(s) in all', async (fate, times, words) => {
  let taken = 0;
  await openDrawer('cashier', {
    'POST /api/customers/c1/repay': ({ amount }) => {
      taken += 1;
      return fate === 'arrived' ? new LostAnswer({ amount }) : undefined;
    },
  });
  await screen.write('Montant (', '100');
  await screen.press('Encaisser');
  await screen.write('Montant (', '150');
  await screen.press('Encaisser');
  expect(taken).toBe(times);
  expect(screen.text()).toContain(words);
  expect(screen.text()).not.toContain('Remboursement encaissé');
});

it.each([
  ['at once', 0, 1],
  ['much later', UNANSWERED_KEPT_MS, 2],
])('a repayment without an answer, typed into a new drawer %s', async (_when, laterMs, times) => {
  const booked = vi.fn(() => new LostAnswer({ amount: '100.00' }));
  await openDrawer('cashier', { 'POST /api/customers/c1/repay': booked });
  const repay = async () => {
    await screen.write('Montant (', '100');
    await screen.press('Encaisser');
  };
  await repay();
  await closeDrawer();
  const clock = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + laterMs);
  onTestFinished(() => clock.mockRestore());
  await drawDrawer('cashier');
  await repay();
  expect(booked).toHaveBeenCalledTimes(times);
});

it('corrects only what changed, and keeps no new number without consent', async () => {
  const sent = await openDrawer('admin', { 'POST /api/customers/c1/correct': {} });
  expect(screen.button('Corriger').disabled).toBe(true);
  await screen.write('Téléphone', '0622');
  await screen.press('Corriger');
  await screen.tick('Le client accepte');
  await screen.press('Corriger');
  await screen.write('Téléphone', ' ');
  await screen.press('Corriger');
  expect(sent()).toEqual([{ phone: '0622', contactConsent: true }, { phone: null }]);
});

it('lets only the owner forget a customer who owes, with a reason and the word in capitals', async () => {
  const ready = () => !screen.button('Anonymiser définitivement').disabled;
  await openDrawer('admin');
  await screen.press('Anonymiser');
  await screen.write('Tapez', ' ANONYMISER ');
  expect(ready()).toBe(false);
  await openDrawer('owner');
  expect(ready()).toBe(false);
  await screen.write('Motif (obligatoire)', 'À sa demande');
  expect(ready()).toBe(true);
  await screen.write('Tapez', 'anonymiser');
  expect(ready()).toBe(false);
});
