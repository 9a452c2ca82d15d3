/*
 * Pins down the one form in which lines enter an approval's fingerprint: equal lines must read
 * equal, however a request spells them.
 */
import { describe, expect, it } from 'vitest';
import { canonicalNewLines, canonicalReturnLines } from './canonical-lines.ts';

describe('lines that an approval is bound to', () => {
  it('leave out what does not apply, so an approval holds with and without the café pack', () => {
    const plain = { productId: 'p', quantity: '2' };
    const expected = {
      productId: 'p',
      quantity: '2.000',
      unitPriceOverride: null,
      overrideReason: null,
      cartonBreakdown: null,
      discount: null,
    };
    expect(canonicalNewLines([plain])).toEqual([expected]);
    // Empty lists and a null combo count as absent.
    expect(canonicalNewLines([{ ...plain, modifiers: [], combo: null, serials: [] }])).toEqual([expected]);
    // `toEqual` overlooks keys whose value is undefined, so the missing key is checked by name.
    expect(Object.keys(canonicalNewLines([plain])[0]!)).not.toContain('serials');
  });

  it('write amounts, options and serials in one form', () => {
    const [line] = canonicalNewLines([
      {
        productId: 'p',
        quantity: '1.5',
        unitPriceOverride: '12.5',
        modifiers: [
          { optionId: 'sugar', quantity: 2 },
          { optionId: 'milk', quantity: 1 },
        ],
        combo: { comboId: 'c', instanceId: 'i', slotId: 's' },
        serials: [' ab 12 ', 'AA11'],
      },
    ]);
    // Options are sorted and bear their count only above one. Serials lose their spaces and are
    // upper-cased before sorting, so ' ab 12 ' becomes 'AB12' and follows 'AA11'.
    expect(line).toMatchObject({
      quantity: '1.500',
      unitPriceOverride: '12.50',
      modifiers: ['milk', 'sugar*2'],
      combo: { comboId: 'c', instanceId: 'i', slotId: 's' },
      serials: ['AA11', 'AB12'],
    });
    expect(canonicalReturnLines([{ originalLineId: 'l', quantity: '1' }])).toEqual([
      { originalLineId: 'l', quantity: '1.000' },
    ]);
    // A fourth decimal is refused, not rounded away.
    expect(() => canonicalReturnLines([{ originalLineId: 'l', quantity: '1.0005' }])).toThrow(RangeError);
  });
});
