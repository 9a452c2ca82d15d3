import { expect, it } from 'vitest';
import type { OrderController } from '../../cafe/order/use-cafe-order.ts';
import { testScreen } from '../../testing/screen.ts';
import { ToastProvider } from '../../ui/toasts.tsx';
import { CheckActions } from './check-actions.tsx';

const screen = testScreen();

it('calls again only for a course of which the kitchen still has a dish', async () => {
  const cafe = {
    basket: [{ course: 1 }, { course: 2, cafeLineId: 'tajine' }, { course: 3, cafeLineId: 'sorbet' }],
    courses: { firedCourses: [1, 2], heldCourses: [3], nextCourse: 3 },
    editing: { orderId: 'o', status: 'open' },
    mayServeTable: true,
  } as unknown as OrderController;
  const table = { tableId: 't', label: '5', covers: 2, serverStaffId: null, serverName: null };
  await screen.draw(
    <ToastProvider>
      <CheckActions cafe={cafe} table={table} sendButton={{}} />
    </ToastProvider>,
  );
  expect(screen.text().match(/Réclamer[^:]* : (Entrée|Plat|Dessert)/g)).toEqual([
    'Réclamer à nouveau : Plat',
    'Réclamer : Dessert',
  ]);
});
