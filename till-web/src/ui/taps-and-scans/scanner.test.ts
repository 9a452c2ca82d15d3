import { afterEach, expect, it, onTestFinished } from 'vitest';
import { searchedText, undoStrayScan, watchScanner } from './scanner.ts';

const WATER = '6111234500026';

afterEach(() => document.body.replaceChildren());

/** Types each text at its pace, a second after the one before, and gives the Enter that ends the last. */
function enterAfter(html: string, ...texts: [text: string, pauseMs: number][]): KeyboardEvent {
  onTestFinished(watchScanner());
  document.body.innerHTML = html;
  let timeStamp = 0;
  const press = (key: string, pauseMs: number) => {
    timeStamp += pauseMs;
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
    document.body.firstChild!.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: timeStamp }));
    return event;
  };
  for (const [text, pauseMs] of texts) {
    timeStamp += 1000;
    for (const key of text) press(key, pauseMs);
  }
  return press('Enter', texts.at(-1)![1]);
}

it.each([
  ['a scan into a note', '<input>', 10, false],
  ['a scan into a list of choices', '<select></select>', 10, false],
  ['a scan while a button has the focus', '<button></button>', 10, false],
  ['a hand while a button has the focus', '<button></button>', 150, true],
  ['a hand in a note', '<input>', 150, true],
  ['a scan into a field for codes', '<input data-takes-scan>', 10, true],
  ['a password manager', '<input type="password">', 10, true],
])('Enter after %s', (_case, html, pauseMs, sends) => {
  expect(enterAfter(html, [WATER, pauseMs]).defaultPrevented).toBe(!sends);
});

it.each([
  [WATER, 10, WATER],
  [' minérale', 150, 'eau minérale'],
])('searches for "%s" after "eau", at %i ms a key, as "%s"', (text, pauseMs, searched) => {
  const enter = enterAfter('<input type="search">', ['eau', 150], [text, pauseMs]);
  expect(searchedText(enter, `eau${text}`)).toBe(searched);
});

it('gives a list of choices back what was chosen before a scan, whose digits pick what begins with them', () => {
  const enter = enterAfter('<select><option>Youssef<option>6 Octobre</select>', [WATER, 10]);
  const customer = document.querySelector('select')!;
  customer.value = '6 Octobre';
  expect(undoStrayScan(enter)).toBe(WATER);
  expect(customer.value).toBe('Youssef');
  expect(undoStrayScan(enterAfter('<input type="search">', [WATER, 10]))).toBeUndefined();
});
