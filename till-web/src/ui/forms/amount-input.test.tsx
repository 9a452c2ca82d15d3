import { act, useState } from 'react';
import { afterEach, expect, it } from 'vitest';
import type { SessionSummary } from '../../api/records/session.ts';
import { setSessionLocale } from '../../format/locale.ts';
import { testScreen } from '../../testing/screen.ts';
import { ToastProvider } from '../toasts.tsx';
import { AmountField } from './amount-input.tsx';

const screen = testScreen();
const field = () => document.querySelector('input')!;
const shopWith = (currency: string) => setSessionLocale({ locale: { currency } } as SessionSummary);
afterEach(() => shopWith('MAD'));

function Form() {
  const [value, setValue] = useState('');
  return (
    <ToastProvider>
      <AmountField label="Montant" value={value} onChange={setValue} />
    </ToastProvider>
  );
}

let nowMs = 0;

/** Key by key, a second after whatever came before. Tells whether the Enter at the end would send a form. */
async function type(text: string, pauseMs: number): Promise<boolean> {
  nowMs += 1000;
  let accepted = false;
  for (const key of [...text, 'Enter']) {
    nowMs += pauseMs;
    const send = (event: Event) =>
      field().dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: nowMs }));
    await act(async () => {
      accepted = send(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
      if (!accepted || key === 'Enter') return;
      Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')?.set?.call(
        field(),
        field().value + key,
      );
      send(new Event('input', { bubbles: true }));
    });
  }
  return accepted;
}

it.each([
  ['a barcode', 'MAD', '50', '6111234500026', 5],
  ['a barcode after a comma', 'MAD', '50,5', '6111234500026', 5],
  ['a slow scanner', 'MAD', '50', '611123450002', 150],
  ['a short code', 'MAD', '', '4711', 5],
  ['a code with letters', 'MAD', '50', 'SN-2026', 5],
  ['eight digits where money has as many', 'XOF', '', '61112345', 60],
])('%s leaves the earlier value, and says so', async (_case, currency, earlier, code, pauseMs) => {
  shopWith(currency);
  await screen.draw(<Form />);
  await type(earlier, 200);
  expect(await type(code, pauseMs)).toBe(false);
  expect(field().value).toBe(earlier);
  expect(screen.text().match(/Code scanné ignoré/g)).toHaveLength(1);
  expect(await type('0', 200)).toBe(true);
});

it.each([
  ['MAD', '1 000', '1000'],
  ['MAD', '1\u202f234\u202f567,50', '1234567,50'],
  ['MAD', '٥٠٫٥', '50,5'],
  ['MAD', '۱۲۹', '129'],
  ['MAD', '.35', '0.35'],
  ['XOF', '12500000', '12500000'],
])('quick fingers type %s %s', async (currency, typed, read) => {
  shopWith(currency);
  await screen.draw(<Form />);
  expect(await type(typed, 100)).toBe(true);
  expect([field().value, screen.text()]).toEqual([read, 'Montant']);
});

it.each([
  ['MAD', '50,555', 'avec 2 décimales au plus'],
  ['XOF', '50,5', 'sans décimales'],
])('calls %s %s unreadable', async (currency, typed, words) => {
  shopWith(currency);
  await screen.draw(<Form />);
  await screen.write('Montant', typed);
  expect(screen.text()).toContain(`Nombre illisible : des chiffres, ${words}.`);
});
