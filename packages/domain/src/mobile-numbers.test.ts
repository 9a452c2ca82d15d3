import { expect, it } from 'vitest';
import { moroccanMobile } from './mobile-numbers.ts';

it.each([
  ['06 12 34 56 78', '+212612345678'],
  ['+212 (7) 12.34-56.78', '+212712345678'],
  ['00212612345678', '+212612345678'],
  ['0512345678', null],
  ['061234567', null],
])('%s is the mobile %s', (text, mobile) => {
  expect(moroccanMobile(text)).toBe(mobile);
});
