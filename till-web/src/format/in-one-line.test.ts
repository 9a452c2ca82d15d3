import { expect, it } from 'vitest';
import { inOneLine } from './in-one-line.ts';

it('keeps the number of a table with an Arabic name apart from that of its guests', () => {
  expect(inOneLine(['Table طاولة 3', null, '4 couv.'])).toBe('\u2068Table طاولة 3\u2069 · 4 couv.');
});
