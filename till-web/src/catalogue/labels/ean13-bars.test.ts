/*
 * Pins all 95 modules of one code whose first digit, 4, picks the sets LGLLGG for the left half.
 */
import { expect, it } from 'vitest';
import { ean13Modules } from './ean13-bars.tsx';

it('draws the bars of the standard', () => {
  const left = '0001101 0100111 0101111 0111101 0001001 0110011';
  const right = '1000010 1000010 1000010 1110100 1000010 1100110';
  expect(ean13Modules('4006381333931')).toBe(`101 ${left} 01010 ${right} 101`.replaceAll(' ', ''));
});
