import { expect, it, vi } from 'vitest';
import { scriptedTill, testScreen } from '../testing/screen.ts';
import { ToastProvider } from '../ui/toasts.tsx';
import { NewCustomerDrawer } from './new-customer.tsx';

const screen = testScreen();

it.each([
  ['Ali', 1],
  ['Aly', 0],
])('a customer whose answer got lost is not made again as %s', async (retyped, closed) => {
  const customers = [{ customerId: 'c0', displayName: 'Ali' }];
  scriptedTill({
    'GET /api/customers': () => customers,
    'POST /api/customers': () => {
      customers.push({ customerId: `c${customers.length}`, displayName: 'Ali' });
      throw new TypeError('no answer');
    },
  });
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
  expect(customers).toHaveLength(2);
  expect(onClose).toHaveBeenCalledTimes(closed);
});
