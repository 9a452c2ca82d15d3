/*
 * Tests the buttons that call courses from the kitchen: which ones are offered, and how many
 * requests repeated taps cause. The till is scripted and the clock is faked for the tap tests, so
 * each pause has an exact length.
 */
import { act, useState } from 'react';
import { expect, it, onTestFinished, vi } from 'vitest';
import type { OrderController } from '../../cafe/order/use-cafe-order.ts';
import { letTimePass, scriptedTill, testScreen } from '../../testing/screen.ts';
import { dropStrayTaps } from '../../ui/taps-and-scans/double-tap.ts';
import { ToastProvider } from '../../ui/toasts.tsx';
import { CheckActions } from './check-actions.tsx';

const screen = testScreen();

const TABLE = { tableId: 't', label: '5', covers: 2, serverStaffId: null, serverName: null };

it('calls again only for a course of which the kitchen still has a dish', async () => {
  // Course 1 was fired but its line has no cafeLineId, so it must not be offered again. Course 2
  // was fired and still has its dish; course 3 is held and comes next.
  const cafe = {
    basket: [{ course: 1 }, { course: 2, cafeLineId: 'tajine' }, { course: 3, cafeLineId: 'sorbet' }],
    courses: { firedCourses: [1, 2], heldCourses: [3], nextCourse: 3 },
    editing: { orderId: 'o', status: 'open' },
    mayServeTable: true,
  } as unknown as OrderController;
  await screen.draw(
    <ToastProvider>
      <CheckActions cafe={cafe} table={TABLE} sendButton={{}} />
    </ToastProvider>,
  );
  expect(screen.text().match(/Réclamer[^:]* : (Entrée|Plat|Dessert)/g)).toEqual([
    'Réclamer à nouveau : Plat',
    'Réclamer : Dessert',
  ]);
});

/**
 * Keeps the courses in real state, so that the scripted answer can move the button on to the next
 * course, as it does on the screen.
 */
function Check() {
  const [courses, setCourses] = useState({ firedCourses: [1], heldCourses: [2, 3], nextCourse: 2 });
  const editing = { orderId: 'o', status: 'open' };
  const basket = [{ course: 1, cafeLineId: 'harira' }];
  const cafe = { basket, courses, setCourses, setError() {}, editing, mayServeTable: true };
  return <CheckActions cafe={cafe as unknown as OrderController} table={TABLE} sendButton={{}} />;
}

it('a finger that comes back to the button twice within a second and a half does not call for the next course', async () => {
  vi.useFakeTimers();
  const fire = 'POST /api/restaurant/checks/o/fire';
  const asked = scriptedTill({ [fire]: { fire: { held: [3] } } });
  await screen.draw(
    <ToastProvider>
      <Check />
    </ToastProvider>,
  );
  const calls = () => asked.filter(({ request }) => request === fire).length;
  await screen.press('Réclamer : Plat');
  // These taps fall 700 and 1400 ms after the first call and must both be ignored. The one after
  // the loop comes at 1600 ms and counts.
  for (let touch = 0; touch < 2; touch += 1) {
    await letTimePass(700);
    await screen.press('Réclamer : Dessert');
  }
  expect(calls()).toBe(1);
  await letTimePass(200);
  await screen.press('Réclamer : Dessert');
  expect(calls()).toBe(2);
});

it('a finger that comes back at once reminds the kitchen once, and later once more', async () => {
  vi.useFakeTimers();
  onTestFinished(dropStrayTaps());
  const fire = 'POST /api/restaurant/checks/o/fire';
  const asked = scriptedTill({ [fire]: { fire: { held: [2, 3] } } });
  await screen.draw(
    <ToastProvider>
      <Check />
    </ToastProvider>,
  );
  const remindersAfter = async (ms: number) => {
    await letTimePass(ms);
    // Slow enough for the browser to count it as a first one.
    const touch = new MouseEvent('click', { bubbles: true, detail: 1 });
    await act(async () => screen.button('Réclamer à nouveau : Entrée').dispatchEvent(touch));
    return asked.filter(({ request }) => request === fire).length;
  };
  // The taps come at 0, 550 and 1250 ms: the second is dropped, the third sends again.
  expect([await remindersAfter(0), await remindersAfter(550), await remindersAfter(700)]).toEqual([1, 1, 2]);
});
