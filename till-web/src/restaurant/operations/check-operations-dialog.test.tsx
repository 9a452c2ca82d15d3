/*
 * Plays a split that the server refuses because the check has changed, and expects the dialog to
 * show the newer check with a warning. The till's answers are scripted by route, and the test
 * replaces the one for the order between two presses.
 */
import { expect, it } from 'vitest';
import type { OrderController } from '../../cafe/order/use-cafe-order.ts';
import { type Answers, Refusal, scriptedTill, testScreen } from '../../testing/screen.ts';
import { ToastProvider } from '../../ui/toasts.tsx';
import { CheckOperationsDialog } from './check-operations-dialog.tsx';

const screen = testScreen();

/** The check in its newest state, with one of each dish. */
function check(currentRevision: number, ...dishes: string[]) {
  // The dish name doubles as the line id, so a dish missing from the next revision is also a line
  // that no longer exists.
  const lines = dishes.map((nameFr) => ({
    input: { cafeLineId: nameFr, quantity: '1' },
    nameFr,
    priced: { lineGross: '10.00' },
  }));
  return { order: { currentRevision, covers: 2 }, revisions: [{ revision: currentRevision, lines }] };
}

it('reads the check again when a dish has left it that was to be moved', async () => {
  const answers: Answers = {
    'GET /api/cafe/orders/o': check(1, 'Harira', 'Zaalouk'),
    'GET /api/restaurant/floor': { areas: [], tables: [] },
    'GET /api/restaurant/state': { tables: [] },
    'POST /api/restaurant/checks/o/split': new Refusal(422, 'invalid_value'),
  };
  scriptedTill(answers);
  const cafe = { me: { staff: { role: 'cashier' } } } as unknown as OrderController;
  const table = { tableId: 't', label: '5', covers: 2, serverStaffId: null, serverName: null };
  await screen.draw(
    <ToastProvider>
      <CheckOperationsDialog cafe={cafe} table={table} orderId="o" onClose={() => {}} />
    </ToastProvider>,
  );
  await screen.press("Séparer l'addition");
  await screen.press('Plus de « Zaalouk »');
  // Must be in place before the press: the refused split makes the dialog read the order again,
  // now at revision 2.
  answers['GET /api/cafe/orders/o'] = check(2, 'Harira', 'Briouates');
  await screen.press("Séparer l'addition");
  expect(screen.text()).toContain('modifiée entre-temps');
  expect(screen.text()).toContain('Briouates');
  // The picked dish must vanish along with its line.
  expect(screen.text()).not.toContain('Zaalouk');
});
