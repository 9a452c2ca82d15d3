import { act, useState } from 'react';
import { expect, it, onTestFinished } from 'vitest';
import { testScreen } from '../../testing/screen.ts';
import { watchScanner } from '../taps-and-scans/scanner.ts';
import { SearchField } from './search-field.tsx';

const screen = testScreen();

function Search() {
  const [text, setText] = useState('');
  return <SearchField aria-label="Rechercher" value={text} onChange={setText} />;
}

it.each([
  ['a scanned code takes the place of the one before it', 10, '6111234500033'],
  ['typing goes on where it was', 150, '61112345000266111234500033'],
])('%s', async (_case, pauseMs, left) => {
  onTestFinished(watchScanner());
  await screen.draw(<Search />);
  await screen.write('Rechercher', '61112345000266111234500033');
  const field = document.querySelector('input')!;
  [...'6111234500033', 'Enter'].forEach((key, place) => {
    const event = new KeyboardEvent('keydown', { key, bubbles: true });
    act(
      () => void field.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: place * pauseMs })),
    );
  });
  expect(field.value).toBe(left);
});
