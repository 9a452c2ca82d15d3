/*
 * Checks the workbook writer from the outside in: whole archives are unpacked again, then sheets,
 * cells, columns and names are tried one by one. `unzip` is a small reader written for these
 * tests; it asserts the layout while it reads, so each test that unpacks an archive also checks
 * its headers, sizes and checksums. Cells and sheets are compared as XML text, which means that a
 * change in attribute order fails here even where a spreadsheet would read the same.
 */
import { deflateRawSync, inflateRawSync } from 'node:zlib';
import { describe, expect, it } from 'vitest';
import { toCsv } from '../csv.ts';
import { sheetNames, writeXlsx, xlsxFromCsv } from './workbook.ts';
import { cellXml, columnName, sheetXml } from './worksheet.ts';
import { crc32, writeZip } from './zip.ts';

interface ArchivedFile {
  name: string;
  method: number;
  content: string;
}

/** Reads an archive as any program does: from the end record through the directory to each entry. */
function unzip(archive: Uint8Array): ArchivedFile[] {
  const bytes = Buffer.from(archive);
  // The end record is looked for at exactly 22 bytes from the end, which holds only while the
  // archive bears no comment.
  const end = bytes.length - 22;
  expect(bytes.readUInt32LE(end)).toBe(0x06054b50);
  const files: ArchivedFile[] = [];
  let at = bytes.readUInt32LE(end + 16);
  // The directory has to end where the end record begins, with no gap between them.
  expect(at + bytes.readUInt32LE(end + 12)).toBe(end);
  for (let index = 0; index < bytes.readUInt16LE(end + 10); index++) {
    expect(bytes.readUInt32LE(at)).toBe(0x02014b50);
    const nameLength = bytes.readUInt16LE(at + 28);
    const local = bytes.readUInt32LE(at + 42);
    expect(bytes.readUInt32LE(local)).toBe(0x04034b50);
    // From the method to the name, both headers say the same.
    expect(bytes.subarray(local + 8, local + 28)).toEqual(bytes.subarray(at + 10, at + 30));
    // Neither here nor in the step to the next directory entry is an extra field or comment
    // allowed for; an entry that had one would be misread.
    const start = local + 30 + nameLength;
    const packed = bytes.subarray(start, start + bytes.readUInt32LE(at + 20));
    const method = bytes.readUInt16LE(at + 10);
    const data = method === 8 ? inflateRawSync(packed) : packed;
    expect(data.length).toBe(bytes.readUInt32LE(at + 24));
    expect(crc32(data)).toBe(bytes.readUInt32LE(at + 16));
    files.push({
      name: bytes.toString('utf8', at + 46, at + 46 + nameLength),
      method,
      content: data.toString(),
    });
    at += 46 + nameLength;
  }
  return files;
}

it('packs entries that others can unpack, deflated only where that is shorter', () => {
  // The well-known check value of CRC-32 for these nine digits.
  expect(crc32(Buffer.from('123456789'))).toBe(0xcbf43926);
  // One byte grows when deflated, so it stays stored, while a thousand equal ones shrink. The "é"
  // takes two bytes in UTF-8, which shows that name lengths are counted in bytes.
  const entries = [
    { name: 'é.txt', data: Buffer.from('x') },
    { name: 'long', data: Buffer.from('x'.repeat(1000)) },
  ];
  expect(unzip(writeZip(entries, deflateRawSync)).map(({ name, method }) => [name, method])).toEqual([
    ['é.txt', 0],
    ['long', 8],
  ]);
  expect(unzip(writeZip(entries)).map(({ method }) => method)).toEqual([0, 0]);
});

it('turns an export into a workbook in which amounts are numbers', () => {
  const csv = toCsv(
    ['Article', 'Montant'],
    [
      ['=A1', '-12.50'],
      ['3760001', '1.250'],
    ],
  );
  const files = unzip(xlsxFromCsv(csv, ';', 'ventes', { deflateRaw: deflateRawSync }));
  expect(files.map(({ name }) => name)).toEqual([
    '[Content_Types].xml',
    '_rels/.rels',
    'xl/workbook.xml',
    'xl/_rels/workbook.xml.rels',
    'xl/styles.xml',
    'xl/worksheets/sheet1.xml',
  ]);
  // The sheet comes last because the parts around it are packed first.
  const sheet = files.at(-1)!.content;
  expect(sheet).toContain('<c r="A2" t="inlineStr"><is><t xml:space="preserve">=A1</t></is></c>');
  expect(sheet).toContain('<c r="B2" s="2"><v>-12.50</v></c>');
  expect(sheet).toContain('<c r="B3" s="3"><v>1.250</v></c>');
  expect(sheet).toContain('<pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/>');
  expect(sheet).toContain('<autoFilter ref="A1:B3"/></worksheet>');
});

it('refuses a workbook without a sheet, but not an export without rows', () => {
  expect(() => writeXlsx([])).toThrow(new RangeError('a workbook needs at least one sheet'));
  expect(unzip(xlsxFromCsv('', ';', 'vide')).at(-1)!.content).toContain(
    '<sheetData><row r="1"></row></sheetData>',
  );
  // Without rows there is no `<cols>` either, and with the header alone there is nothing to freeze
  // or filter.
  expect(sheetXml([])).toMatch(
    /<sheetFormatPr defaultRowHeight="15"\/><sheetData><\/sheetData><\/worksheet>$/,
  );
  expect(sheetXml([['a', 'b']])).not.toMatch(/pane|autoFilter/);
});

describe('a cell keeps what was written', () => {
  it.each([
    ['12.50', ' s="2"'],
    ['-3.125', ' s="3"'],
    ['7', ''],
    ['0', ''],
    ['-0', ''],
    ['123456789012.5', ''],
    [12.5, ''],
  ])('%s is a number', (value, style) => {
    expect(cellXml('A2', value, false)).toBe(`<c r="A2"${style}><v>${value}</v></c>`);
  });

  // In turn: a leading zero, ten digits without a fraction, thirteen before the point, seven
  // decimals, an exponent, a plus sign and a letter.
  it.each(['007', '1234567890', '1234567890123.5', '12.1234567', '1e5', '+5', 'a'])(
    '%s is a text',
    (value) => {
      expect(cellXml('A2', value, false)).toContain('t="inlineStr"');
    },
  );

  it('a header is always a bold text', () => {
    const text = '<is><t xml:space="preserve">12.50</t></is>';
    expect(cellXml('A1', '12.50', true)).toBe(`<c r="A1" t="inlineStr" s="1">${text}</c>`);
  });

  it('drops only what no workbook can hold', () => {
    expect(cellXml('A2', 'a<b & "c"\u0001\ud800 😀\t', false)).toContain(
      '>a&lt;b &amp; &quot;c&quot; 😀\t</t>',
    );
    // The pattern asks for two or more, since a single "x" stands in the markup too.
    expect(cellXml('A2', 'x'.repeat(40_000), false).match(/x{2,}/)![0]).toHaveLength(32_767);
    expect(cellXml('A2', '', false)).toBe('');
  });
});

it('names the columns and fits their widths', () => {
  expect([0, 25, 26, 701, 702].map(columnName)).toEqual(['A', 'Z', 'AA', 'ZZ', 'AAA']);
  // The first 500 rows are measured and the 40 letters stand in row 501, so column A keeps the
  // minimum of 8. The others need 20 + 2 = 22 and 60 + 2 = 62, cut to 50.
  const rows = [['abc', 'x'.repeat(20), 'x'.repeat(60)], ...Array.from({ length: 499 }, () => ['a'])];
  const widths = [...sheetXml([...rows, ['x'.repeat(40)]]).matchAll(/width="(\d+)"/g)].map(
    (match) => match[1],
  );
  expect(widths).toEqual(['8', '22', '50']);
});

it('gives each sheet a name that spreadsheet programs accept', () => {
  expect(sheetNames(['Ventes: 2026/03', "'Stock'", "''"])).toEqual(['Ventes_ 2026_03', 'Stock', 'Feuille3']);
  // Names are compared without regard to case: "VENTES_2" is refused because "ventes_2" is taken.
  expect(sheetNames(['Ventes', 'ventes', 'VENTES'])).toEqual(['Ventes', 'ventes_2', 'VENTES_3']);
  expect(sheetNames(['x'.repeat(31), 'x'.repeat(31)])[1]).toBe(`${'x'.repeat(29)}_2`);
});
