/*
 * Draws SteadyNotices on a fake clock, with a mocked offsetHeight and a fake ResizeObserver, and
 * checks the height it gives its box. Drawing constructs the observer, which assigns noticesAre,
 * so that helper can be called only after the draw in beforeEach.
 */
import { act } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { testScreen } from '../testing/screen.ts';
import { SteadyNotices } from './steady-notices.tsx';

const screen = testScreen();
let noticesAre: (height: number) => Promise<void>;
const room = () => document.querySelector<HTMLElement>('.overflow-y-auto')?.style.height;

beforeEach(async () => {
  vi.useFakeTimers();
  const height = vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(0);
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(resized: () => void) {
        noticesAre = (now) => {
          height.mockReturnValue(now);
          return act(async () => resized());
        };
      }
      observe() {}
      disconnect() {}
    },
  );
  await screen.draw(<SteadyNotices>CUISINE injoignable</SteadyNotices>);
});
afterEach(() => {
  vi.restoreAllMocks();
});

/**
 * Touches come 500 ms apart, inside the 1000 ms of rest that the component waits for. So 3 seconds
 * of touching leave the old height, while 6 seconds pass the 5000 ms limit.
 */
async function touchFor(seconds: number): Promise<void> {
  for (let touch = 0; touch < seconds * 2; touch++) {
    window.dispatchEvent(new Event('pointerdown'));
    await act(async () => vi.advanceTimersByTime(500));
  }
}

it('moves no product while products are being touched, and hides no notice for long', async () => {
  await noticesAre(76);
  expect(room()).toBe('76px');
  await touchFor(1);
  await noticesAre(0);
  await touchFor(3);
  expect(room()).toBe('76px');
  await act(async () => vi.advanceTimersByTime(1000));
  expect(room()).toBe('0px');

  await touchFor(1);
  await noticesAre(76);
  await touchFor(6);
  expect(room()).toBe('76px');
});
