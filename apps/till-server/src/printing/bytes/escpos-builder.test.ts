import { expect, test } from 'vitest';
import { encodeCp858 } from './code-page-858.ts';
import { EscPos } from './escpos-builder.ts';

function hex(bytes: Iterable<number>): string {
  return Buffer.from([...bytes])
    .toString('hex')
    .toUpperCase();
}

test.each<[string, (printer: EscPos) => EscPos, string]>([
  ['reset and French letters', (p) => p.init().line('Reçu'), '1B401B7413526587750A'],
  ['alignment', (p) => p.align('left').align('center').align('right'), '1B61001B61011B6102'],
  ['emphasis', (p) => p.bold(true).bold(false).invert(true).invert(false), '1B45011B45001D42011D4200'],
  ['sizes', (p) => p.double(true).double(false).size(3, 3).size(1, 1), '1D21111D21001D21221D2100'],
  ['buzzer', (p) => p.beep(2, 3), '1B420203'],
  ['feeds within a byte', (p) => p.feed(4).feed(300).feed(-1), '1B64041B64FF1B6400'],
  ['cut and drawer', (p) => p.cut().openDrawer(), '1D5641031B700019FA'],
  [
    'barcode with clamped height',
    (p) => p.ean13('4006381333931', 400),
    `1D68FF1D77021D48021D6B430D${hex(Buffer.from('4006381333931'))}`,
  ],
])('sends the printer its commands: %s', (_name, build, expected) => {
  expect(hex(build(new EscPos()).bytes())).toBe(expected);
});

test('refuses what a printer would misread', () => {
  const printer = new EscPos();
  for (const [w, h] of [
    [0, 1],
    [9, 1],
    [1.5, 1],
  ] as const) {
    expect(() => printer.size(w, h)).toThrow(new RangeError('character size must be 1-8'));
  }
  expect(() => printer.beep(10, 1)).toThrow(new RangeError('beep times and duration must be 1-9'));
  expect(() => printer.ean13('12345')).toThrow(new RangeError('EAN-13 needs 13 digits, got 12345'));
  expect(printer.bytes()).toHaveLength(0);
});

test.each([
  [
    'é è ê à ç ù É È À Ç « » € °',
    '82208A208820852087209720902 0D420B7208020AE20AF20D520F8'.replace(/ /g, ''),
  ],
  ['Œuf – “bio”…', hex(Buffer.from('OEuf - "bio"...'))],
  ['e\u0301', '82'],
  ['شاي', '3F3F3F'],
  ['ı', '3F'],
  ['🍵', '3F'],
  // A product name must not be able to open the drawer.
  ['Thé\u001bp\u0000', hex([0x54, 0x68, 0x82, 0x3f, 0x70, 0x3f])],
  ['a\tb\rc\u007f', hex(Buffer.from('a?b?c?'))],
])('prints "%s" in the code page of the printer', (text, expected) => {
  expect(hex(encodeCp858(text))).toBe(expected);
});
