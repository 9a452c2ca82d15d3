/*
 * Checks that an expense paid from the drawer does not carry the day on which its form was opened.
 * The dialog is drawn under one business date, filled in, drawn again under the next and then sent
 * to a scripted server.
 */
import { expect, it } from 'vitest';
import type { ExpenseCategory } from '../api/calls/expenses-api.ts';
import type { SessionSummary } from '../api/records/session.ts';
import { SessionContext } from '../api/session.ts';
import { scriptedTill, testScreen } from '../testing/screen.ts';
import { ToastProvider } from '../ui/toasts.tsx';
import { NewExpenseDialog } from './new-expense.tsx';

const screen = testScreen();
const nothing = async () => {};

/**
 * A second call draws the same tree again, so the dialog keeps what was typed and only the date of
 * the session changes.
 */
async function drawOn(businessDate: string): Promise<void> {
  const me = { businessDate, locale: {} } as SessionSummary;
  await screen.draw(
    <SessionContext value={{ me, refresh: nothing, logout: nothing }}>
      <ToastProvider>
        <NewExpenseDialog categories={[{ categoryId: 'ice' } as ExpenseCategory]} onClose={nothing} />
      </ToastProvider>
    </SessionContext>,
  );
}

it('pays from the drawer on the day it is sent, when midnight passed over the form', async () => {
  const asked = scriptedTill({
    'GET /api/accounts': { accounts: [] },
    'POST /api/expenses': { expense: { amount: '50.00', recordedAt: new Date().toISOString() } },
  });
  await drawOn('2026-03-01');
  await screen.press('Le tiroir-caisse');
  await screen.write('Montant payé', '50');
  await drawOn('2026-03-02');
  await screen.press('Enregistrer la dépense');
  const body = asked.find(({ request }) => request === 'POST /api/expenses')?.body;
  expect(body).toMatchObject({ source: 'drawer', amount: '50' });
  // Rules out the old day only. A body without any `businessDate` passes too, and that is what
  // `expenseToSend` produces for the drawer.
  expect(body).not.toHaveProperty('businessDate', '2026-03-01');
});
