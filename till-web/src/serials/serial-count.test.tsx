/*
 * Draws the stock section inside a drawer, with scripted answers in place of the server, and walks
 * through a count that is refused for a doubtful IMEI. After the user chooses to correct the
 * entry, a touch on the dialog layer must not close the drawer, since that would lose the scanned
 * list.
 */
import { act } from 'react';
import { expect, it, vi } from 'vitest';
import type { SessionSummary } from '../api/records/session.ts';
import { SessionContext } from '../api/session.ts';
import { Refusal, scriptedTill, testScreen } from '../testing/screen.ts';
import { Drawer } from '../ui/dialogs/dialogs.tsx';
import { ToastProvider } from '../ui/toasts.tsx';
import { SerialStockSection } from './serial-count.tsx';

const screen = testScreen();
/**
 * Ends in 9 where SAMPLE_IMEI ends in 8, so its check digit does not match.
 */
const MISTYPED = '490154203237519';

it('a touch beside the drawer keeps the scanned shelf after a doubtful IMEI is to be corrected', async () => {
  scriptedTill({
    'GET /api/products/p/serials': { onHand: '1.000', serials: [{ serial: MISTYPED }] },
    'POST /api/products/p/serial-count': new Refusal(422, 'imei_check_digit', {
      serials: [{ productId: 'p', serial: MISTYPED }],
    }),
  });
  const me = { staff: { role: 'owner' } } as SessionSummary;
  const onClose = vi.fn();
  await screen.draw(
    <ToastProvider>
      <SessionContext value={{ me, refresh: async () => {}, logout: async () => {} }}>
        <Drawer title="Téléphone" onClose={onClose}>
          <SerialStockSection productId="p" kind="imei" onChanged={() => {}} />
        </Drawer>
      </SessionContext>
    </ToastProvider>,
  );
  await screen.press('Compter les numéros');
  // The event bubbles up from the text area without changing its value: the list sent is still the
  // one mistyped number.
  await act(async () => {
    document.querySelector('textarea')?.dispatchEvent(new Event('input', { bubbles: true }));
  });
  await screen.press('Enregistrer le comptage');
  await screen.press('Corriger la saisie');
  await act(async () => {
    // Both events go to the dialog element itself, not to anything inside it.
    const layer = document.querySelector('[role=dialog]');
    layer?.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    layer?.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  });
  expect(onClose).not.toHaveBeenCalled();
});
