import { expect, it, vi } from 'vitest';
import { LostAnswer, scriptedTill, testScreen } from '../testing/screen.ts';
import { ToastProvider } from '../ui/toasts.tsx';
import { NewCustomerDrawer } from './new-customer.tsx';

const screen = testScreen();

it.each([
  ['Ali', 1],
  ['Aly', 0],
])('a customer whose answer got lost is not made again as %s', async (retyped, closed) => {
  const create = vi.fn(() => new LostAnswer({ displayName: 'Ali' }));
  scriptedTill({ 'POST /api/customers': create });
  const onClose = vi.fn();
  await screen.draw(
    <ToastProvider>
      <NewCustomerDrawer onClose={onClose} onChanged={() => {}} />
    </ToastProvider>,
  );
  for (const name of ['Ali', retyped]) {
    await screen.write('Nom', name);
    await screen.press('Créer');
  }
  expect(create).toHaveBeenCalledOnce();
  expect(onClose).toHaveBeenCalledTimes(closed);
});
