import { expect, it, vi } from 'vitest';
import { testScreen } from '../../testing/screen.ts';
import { CoversDialog } from './covers-dialog.tsx';

const screen = testScreen();

it('counts the guests by keypad and keyboard alike, on a French one without Shift', async () => {
  const onConfirm = vi.fn();
  await screen.draw(<CoversDialog label="5" optional={false} onConfirm={onConfirm} onClose={() => {}} />);
  await screen.key("'", 'Digit4');
  await screen.press('2');
  await screen.press('7');
  await screen.press('Ouvrir la table');
  expect(onConfirm.mock.calls).toEqual([[42]]);
});
