import { expect, it, vi } from 'vitest';
import type { SessionSummary } from '../api/records/session.ts';
import { announce } from '../base/window-events.ts';
import { type Answers, letTimePass, scriptedTill, testScreen } from '../testing/screen.ts';
import { FirstDayProvider, SETTLE_MS, useFirstDay } from './first-day.tsx';

const screen = testScreen();

function Done() {
  return String(useFirstDay().state?.done);
}

function drawFor(role: 'owner' | 'cashier'): Promise<void> {
  vi.useFakeTimers();
  return screen.draw(
    <FirstDayProvider me={{ staff: { role } } as SessionSummary}>
      <Done />
    </FirstDayProvider>,
  );
}

async function tenChanges(): Promise<void> {
  for (let change = 0; change < 10; change += 1) announce('kavru:changed');
  await letTimePass(SETTLE_MS);
}

it('asks once for a burst of changes, keeps its list over a failure, and rests when all is done', async () => {
  const answers: Answers = { 'GET /api/first-day': { hidden: null, done: 5, complete: false } };
  const asked = scriptedTill(answers);
  await drawFor('owner');
  Reflect.deleteProperty(answers, 'GET /api/first-day');
  await tenChanges();
  expect([asked.length, screen.text()]).toEqual([2, '5']);

  Object.assign(answers, { 'GET /api/first-day': { hidden: null, done: 6, complete: true } });
  await tenChanges();
  await tenChanges();
  expect([asked.length, screen.text()]).toEqual([3, '6']);
});

it('never asks for a cashier', async () => {
  const asked = scriptedTill({});
  await drawFor('cashier');
  await tenChanges();
  expect(asked).toEqual([]);
});
