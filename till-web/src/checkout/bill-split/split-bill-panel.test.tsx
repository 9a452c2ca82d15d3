/*
 * Drives the panel as a cashier would, against a scripted till, and checks what is kept in
 * storage, what is asked of the till and which tenders are reported. The cases are the ones where
 * something else interferes: another till, a till that is away, a second window, a key pressed
 * twice.
 */
import { act } from 'react';
import { expect, it, onTestFinished, vi } from 'vitest';
import { ASK_AGAIN_MS } from '../../api/api-data.ts';
import { type Answers, letTimePass, Refusal, scriptedTill, testScreen } from '../../testing/screen.ts';
import { dropStrayTaps } from '../../ui/taps-and-scans/double-tap.ts';
import { ToastProvider } from '../../ui/toasts.tsx';
import { type BillSplit, paySplitPart } from './bill-split.ts';
import { keepSplit, keptSplit } from './kept-parts.ts';
import { SplitBillPanel } from './split-bill-panel.tsx';

const screen = testScreen();

// A refusal must leave no trace: nothing is kept, and the button still offers part 1 for the next
// try.
it('takes no money for a check that another till has taken over meanwhile', async () => {
  const route = 'POST /api/restaurant/checks/check/guests-paying';
  const answers: Answers = { [route]: new Refusal(409, 'cafe_order_other_till', { holderPrefix: 'T2' }) };
  scriptedTill(answers);
  await screen.draw(
    <ToastProvider>
      <SplitBillPanel bill="check" total={9000n} covers={3} onTenders={vi.fn()} onCancel={vi.fn()} />
    </ToastProvider>,
  );
  await screen.press('Encaisser la part 1');
  expect(screen.text()).toContain('Cette commande est tenue par la caisse T2');
  expect(keptSplit('check', 9000n)).toBeNull();

  // A till that does not answer keeps nobody from paying.
  Object.assign(answers, { [route]: undefined });
  // Now the route has no answer, which is a failure but no refusal, so both parts of 3000 are
  // taken.
  await screen.press('Encaisser la part 1');
  await screen.press('Encaisser la part 2');
  expect(keptSplit('check', 9000n)?.payments).toMatchObject([{ amount: 3000n }, { amount: 3000n }]);
});

// The timers are faked so that the repeated question to the till can be run through without
// waiting.
it('tells a till that was away that guests have paid, and takes over what they pay in another window', async () => {
  vi.useFakeTimers();
  const route = 'POST /api/restaurant/checks/check/guests-paying';
  const answers: Answers = {};
  const asked = scriptedTill(answers);
  const paid = vi.fn();
  await screen.draw(
    <ToastProvider>
      <SplitBillPanel bill="check" total={9000n} covers={2} onTenders={paid} onCancel={vi.fn()} />
    </ToastProvider>,
  );
  await screen.press('Encaisser la part 1');
  await letTimePass(0);
  answers[route] = {};
  // Clears the record, so that the check below counts only what is asked once the till answers
  // again. Three intervals must bring one request: after an answer the question rests.
  asked.length = 0;
  await letTimePass(3 * ASK_AGAIN_MS);
  expect(asked).toEqual([{ request: route, body: { paying: true } }]);

  // Plays the other window: it writes the second part of 4500 to storage. The event is sent by
  // hand, since a browser does not raise it in the window that wrote.
  keepSplit('check', paySplitPart(keptSplit('check', 9000n)!, { method: 'cash' }) as BillSplit);
  await act(async () => window.dispatchEvent(new StorageEvent('storage', { key: 'kavru.salle.parts' })));
  expect(paid).toHaveBeenLastCalledWith([{ method: 'cash', amount: '90.00' }]);
});

// After the first part, the same button already belongs to the next guest, so a second Enter would
// take another 3000.
it('takes one part for an Enter that was pressed twice', async () => {
  scriptedTill({});
  await screen.draw(
    <ToastProvider>
      <SplitBillPanel bill="check" total={9000n} covers={3} onTenders={vi.fn()} onCancel={vi.fn()} />
    </ToastProvider>,
  );
  // `dropStrayTaps` returns what ends it, and that runs when the test is over.
  onTestFinished(dropStrayTaps());
  await screen.press('Encaisser la part 1');
  expect(await screen.key('Enter')).toBe(false);
});
