import { printedLines } from '@kavru/tests/support/printed-text';
import { expect, test } from 'vitest';
import { joiningType } from './character-classes.ts';
import { GLYPH_HEIGHT, GLYPHS } from './glyph-table.generated.ts';
import { glyph, measureDots } from './glyphs.ts';
import { shape } from './letter-shaping.ts';
import { layoutLine } from './line-order.ts';
import { RasterEscPos } from './raster-builder.ts';
import { renderRasterLines, squeeze, wrapDots } from './raster-lines.ts';

const LETTERS = Array.from({ length: 0x100 }, (_, at) => String.fromCharCode(0x600 + at));

test('the font has every letter in every form, each in its place', () => {
  const forms = LETTERS.flatMap((letter) => {
    const type = joiningType(letter);
    if (type !== 'D' && type !== 'R') return [];
    return [...(type === 'D' ? 'simf' : 'sf')].map((form) => `${letter}:${form}`);
  });
  expect(forms).toHaveLength(116 + 22);
  expect(forms.filter((key) => !GLYPHS.has(key))).toEqual([]);
  expect(GLYPHS.size).toBe(301);

  for (const key of GLYPHS.keys()) {
    const { adv, x0, w, bits } = glyph(key);
    expect(bits, key).toHaveLength(GLYPH_HEIGHT * Math.ceil(w / 8));
    if (!/[\u0600-\u06ff]/.test(key)) expect([adv, x0 >= 0, x0 + w <= 12], key).toEqual([12, true, true]);
    // A gap between two joined letters would make the word unreadable.
    if (/:[mf]$/.test(key)) expect(x0 + w, key).toBeGreaterThanOrEqual(adv);
    if (/:[im]$/.test(key)) expect(x0, key).toBeLessThanOrEqual(0);
  }
});

test.each([
  ['a word', 'بيت', 'ب:i ي:m ت:f'],
  ['a letter that does not join on', 'دار', 'د:s ا:s ر:s'],
  ['vowel marks', 'بَيْت', 'ب:i ي:m ت:f'],
  ['the ligature', 'لا بلأ', 'لا:s   ب:i لأ:f'],
  ['a ligature typed as one character', '\ufefb', 'لا:s'],
  ['a joiner between lam and alef', 'ل\u200dا', 'ل:i ا:f'],
  ['a break in a word', 'ب\u200cب', 'ب:s ب:s'],
  ['a stretched word', 'شـاي', 'ش:i ـ ا:f ي:s'],
  ['spaces that keep words together', 'شاي\u00a0أخضر\u202f3', 'ش:i ا:f ي:s   أ:s خ:i ض:m ر:f   3'],
  ['letters that the font lacks', 'ی·ñ', '? ? ?'],
])('draws %s with the right letter forms', (_name, text, keys) => {
  expect(
    shape(text)
      .map(({ key }) => key)
      .join(' '),
  ).toBe(keys);
});

/** The line as it is seen from left to right, without the letters' forms. */
function seen(text: string): string {
  return layoutLine(text)
    .glyphs.map((key) => key.replace(/:.$/, ''))
    .join('');
}

test.each([
  ['digits after a word stand on its left', 'شاي 12', '12 ياش'],
  ['a price keeps its digits together', 'ثمن: 25,50 درهم', 'مهرد 25,50 :نمث'],
  ['brackets are turned round', 'شاي (كبير)', '(ريبك) ياش'],
  ['a stretched word stays in one piece', 'شـاي', 'ياـش'],
  ['a stretched first letter does not turn the line', 'ـشاي 2', '2 ياشـ'],
  ['Arabic inside a French line', '2 x شاي chaud', '2 x ياش chaud'],
  ['French inside an Arabic line', 'قهوة CAFE سوداء', 'ءادوس CAFE ةوهق'],
  ['trailing spaces stay at the end of the line', 'شاي  ', '  ياش'],
  ['a number after a word is drawn before it', '2 x شاي  60,00', '2 x 60,00  ياش'],
  ['but not after one that was set apart', '2 x \u2068شاي (كبير)\u2069  60,00', '2 x (ريبك) ياش  60,00'],
])('%s', (_name, text, visual) => {
  expect(seen(text)).toBe(visual);
});

test('prints only the lines that hold Arabic as images, as wide as the paper', () => {
  const printer = new RasterEscPos(58).init().double(true).line('Thé').line('شاي').double(false);
  printer.line('شاي').line('');
  expect(printedLines(printer.bytes())).toEqual(['Thé', '[image 384x64]', '[image 384x32]', '']);
  expect(() => printer.size(9, 1)).toThrow(RangeError);
  expect(printedLines(printer.line('شاي').bytes()).at(-1)).toBe('[image 384x32]');
});

test('a long name that was set apart reads on in its own direction on the next line', () => {
  const lines = wrapDots('2 x \u2068بيتزا Margherita كبيرة 4 أجبان\u2069 (offert)', 300);
  expect(lines.map(seen)).toEqual(['2 x ةريبك Margherita ازتيب', 'نابجأ 4 (offert)']);
});

/** First and last black column of a line drawn on 58 mm paper. */
function blackColumns(
  text: string,
  options: Partial<Parameters<typeof renderRasterLines>[1]>,
): [number, number] {
  const [band] = renderRasterLines(text, { dots: 384, ...options });
  const columns = Array.from({ length: 384 }, (_, column) => column).filter((column) =>
    Array.from({ length: band!.height }, (_, row) => row).some(
      (row) => band!.data[row * band!.widthBytes + (column >> 3)]! & (0x80 >> (column & 7)),
    ),
  );
  return [columns[0]!, columns.at(-1)!];
}

test('draws alignment, size and emphasis, which the printer does not apply to images', () => {
  const width = measureDots('شاي');
  const [left, right] = blackColumns('شاي', {});
  expect(left).toBeGreaterThanOrEqual(384 - width - 1);
  expect(right).toBeGreaterThan(384 - 4);

  const centred = blackColumns('شاي', { align: 'center' });
  expect(Math.abs(centred[0] + centred[1] - 383)).toBeLessThan(4);
  expect(blackColumns('شاي', { align: 'center', bold: true })).toEqual([centred[0], centred[1] + 1]);
  expect(blackColumns('شاي', { invert: true })).toEqual([384 - width, 383]);
  expect(blackColumns('شاي', { invert: true, scaleW: 2 })).toEqual([384 - 2 * width, 383]);
});

test('loses spaces before it breaks a line, and words before it cuts one', () => {
  expect(squeeze('  شاي    كبير  جدا', measureDots('  شاي كبير  جدا'))).toBe('  شاي كبير  جدا');

  const text = '  طاجين دجاج بالليمون والزيتون';
  const pieces = wrapDots(text, 200);
  expect(pieces.map((piece) => piece.trim()).join(' ')).toBe(text.trim());
  expect(pieces.length).toBeGreaterThan(1);
  expect(pieces.every((piece) => piece.startsWith('  ') && measureDots(piece) <= 200)).toBe(true);

  const word = 'ب'.repeat(100);
  expect(wrapDots(word, 200).join('')).toBe(word);
  expect(wrapDots(`${' '.repeat(40)}بب`, 384)).toHaveLength(2);
  expect(renderRasterLines(`${word} 12`, { dots: 384 }).length).toBeGreaterThan(1);
});
