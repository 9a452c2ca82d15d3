import { useState } from 'react';
import { afterEach, expect, it, vi } from 'vitest';
import { ApiError } from '../api/request.ts';
import { testScreen } from '../testing/screen.ts';
import { ConfirmDialog } from './dialogs/confirm-dialog.tsx';
import { Field, Input } from './forms/fields.tsx';
import { PeriodBar } from './lists/period-bar.tsx';
import { Tabs } from './tabs.tsx';
import { barHeights } from './values/bars.tsx';

const screen = testScreen();

afterEach(() => {
  document.documentElement.dir = 'ltr';
});

it('announces a field’s error before its hint', async () => {
  await screen.draw(
    <Field label="Port" hint="9100" error="De 1 à 65535.">
      <Input />
    </Field>,
  );
  const input = document.querySelector('input')!;
  const told = input.getAttribute('aria-describedby')!.split(' ');
  expect(told.map((id) => document.getElementById(id)?.textContent)).toEqual(['De 1 à 65535.', '9100']);
  expect(input.getAttribute('aria-invalid')).toBe('true');
});

function ThreeTabs() {
  const [tab, setTab] = useState('a');
  const tabs = ['a', 'b', 'c'].map((value) => ({ value, label: value }));
  return (
    <Tabs label="Vues" tabs={tabs} value={tab} onChange={setTab}>
      {tab}
    </Tabs>
  );
}

it.each([
  ['ltr', 'ArrowRight ArrowRight ArrowRight', 'a'],
  ['ltr', 'ArrowLeft', 'c'],
  ['rtl', 'ArrowLeft', 'b'],
  ['rtl', 'End', 'c'],
  ['ltr', 'End Home', 'a'],
])('moves among tabs, %s: %s', async (direction, keys, chosen) => {
  document.documentElement.dir = direction;
  await screen.draw(<ThreeTabs />);
  await screen.press('a');
  for (const key of keys.split(' ')) await screen.key(key);
  expect(document.querySelector('[role=tabpanel]')?.textContent).toBe(chosen);
  expect(document.activeElement).toBe(screen.button(chosen));
});

it.each([false, true])('hands on only periods that can be asked for (confirm: %s)', async (confirm) => {
  const onChange = vi.fn();
  const period = { from: '2025-01-01', to: '2025-01-01' };
  await screen.draw(<PeriodBar {...{ period, onChange, confirm }} today={period.to} presets={[]} />);
  await screen.write('Du', '2025-01-02');
  expect(screen.text()).toContain('La date de début doit précéder la date de fin.');
  await screen.write('Du', '2024-01-01');
  expect(screen.text()).toContain('La période ne peut pas dépasser 366 jours.');
  await screen.write('Du', '2024-01-02');
  if (confirm) {
    expect(onChange).not.toHaveBeenCalled();
    await screen.press('Afficher');
  }
  expect(onChange.mock.calls).toEqual([[{ from: '2024-01-02', to: '2025-01-01' }]]);
});

it('keeps a confirmation open until it has been carried out', async () => {
  const onConfirm = vi.fn().mockRejectedValueOnce(new ApiError(0, 'server_unreachable', ''));
  const onClose = vi.fn();
  await screen.draw(
    <ConfirmDialog title="Poste" action="Supprimer" {...{ onConfirm, onClose }}>
      Bar
    </ConfirmDialog>,
  );
  await screen.press('Supprimer');
  expect(document.querySelector('[role=alert]')).not.toBeNull();
  expect(onClose).not.toHaveBeenCalled();
  await screen.press('Supprimer');
  expect(onClose).toHaveBeenCalledOnce();
});

it('draws the smallest sale, and nothing for none or for a loss', () => {
  expect(barHeights(['3000.00', '0.01', '1000', '0.00', '-5.00'])).toEqual([100, 0.1, 33.3, 0, 0]);
  expect(barHeights(['0.00', '-1'])).toEqual([0, 0]);
});
