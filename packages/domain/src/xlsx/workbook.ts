import { parseCsv, withoutFormulaGuard } from '../csv.ts';
import { sheetXml, type XlsxRow } from './worksheet.ts';
import { escapeXml, SPREADSHEET_NAMESPACES, XML_DECLARATION } from './xml.ts';
import { type DeflateRaw, joined, type ZipEntry, zipPieces } from './zip.ts';

export interface XlsxSheet {
  name: string;
  rows: readonly XlsxRow[];
}

export interface XlsxOptions {
  deflateRaw?: DeflateRaw;
}

const MAX_SHEET_NAME = 31;
const PACKAGE = 'http://schemas.openxmlformats.org/package/2006';
const RELATIONSHIP = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const SPREADSHEET_TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml';

/** The cell formats stand in the order that `S_HEADER`, `S_2DP` and `S_3DP` count on. */
const STYLES = [
  '<styleSheet xmlns="http://schemas.openxmlformats.org/spreadsheetml/2006/main">',
  '<numFmts count="1"><numFmt numFmtId="164" formatCode="0.000"/></numFmts>',
  '<fonts count="2"><font><sz val="11"/><name val="Calibri"/></font>',
  '<font><b/><sz val="11"/><name val="Calibri"/></font></fonts>',
  '<fills count="2"><fill><patternFill patternType="none"/></fill>',
  '<fill><patternFill patternType="gray125"/></fill></fills>',
  '<borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders>',
  '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>',
  '<cellXfs count="4"><xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>',
  '<xf numFmtId="0" fontId="1" fillId="0" borderId="0" xfId="0" applyFont="1"/>',
  '<xf numFmtId="2" fontId="0" fillId="0" borderId="0" xfId="0" applyNumberFormat="1"/>',
  '<xf numFmtId="164" fontId="0" fillId="0" borderId="0" xfId="0" applyNumberFormat="1"/></cellXfs>',
  '<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles>',
  '</styleSheet>',
].join('');

/** The bytes of a spreadsheet workbook. */
export function writeXlsx(sheets: readonly XlsxSheet[], options: XlsxOptions = {}): Uint8Array {
  const encoder = new TextEncoder();
  const written = sheets.map(({ name, rows }) => ({ name, data: encoder.encode(sheetXml(rows)) }));
  return joined(xlsxAround(written, options));
}

/** The workbook in pieces, for sheets whose XML is written already. */
export function xlsxAround(sheets: readonly ZipEntry[], { deflateRaw }: XlsxOptions = {}): Uint8Array[] {
  if (sheets.length === 0) throw new RangeError('a workbook needs at least one sheet');
  const names = sheetNames(sheets.map((sheet) => sheet.name));
  const parts: [name: string, xml: string][] = [
    ['[Content_Types].xml', contentTypes(sheets.length)],
    ['_rels/.rels', relationships([['officeDocument', 'xl/workbook.xml']])],
    ['xl/workbook.xml', workbook(names)],
    [
      'xl/_rels/workbook.xml.rels',
      relationships([
        ...names.map((_, index): [string, string] => ['worksheet', `worksheets/sheet${index + 1}.xml`]),
        ['styles', 'styles.xml'],
      ]),
    ],
    ['xl/styles.xml', XML_DECLARATION + STYLES],
  ];
  const encoder = new TextEncoder();
  return zipPieces(
    [
      ...parts.map(([name, xml]) => ({ name, data: encoder.encode(xml) })),
      ...sheets.map(({ data }, index) => ({ name: `xl/worksheets/sheet${index + 1}.xml`, data })),
    ],
    deflateRaw,
  );
}

/** Turns a CSV export into a workbook of one sheet, in which guarded negative amounts are numbers again. */
export function xlsxFromCsv(
  csvText: string,
  delimiter: string,
  sheetName: string,
  options: XlsxOptions = {},
): Uint8Array {
  const rows = parseCsv(csvText, delimiter).map((row) => row.map(withoutFormulaGuard));
  return writeXlsx([{ name: sheetName, rows: rows.length > 0 ? rows : [[]] }], options);
}

/** Makes names that spreadsheet programs accept: no forbidden signs, 31 characters, each one only once. */
export function sheetNames(names: readonly string[]): string[] {
  const taken = new Set<string>();
  return names.map((name, index) => {
    const cleaned = name
      .replace(/[[\]:*?/\\]/g, '_')
      .replace(/^'+|'+$/g, '')
      .trim()
      .slice(0, MAX_SHEET_NAME);
    const base = cleaned || `Feuille${index + 1}`;
    let chosen = base;
    for (let count = 2; taken.has(chosen.toLowerCase()); count++) {
      const suffix = `_${count}`;
      chosen = base.slice(0, MAX_SHEET_NAME - suffix.length) + suffix;
    }
    taken.add(chosen.toLowerCase());
    return chosen;
  });
}

function contentTypes(sheetCount: number): string {
  const overrides = [
    ['/xl/workbook.xml', 'sheet.main'],
    ['/xl/styles.xml', 'styles'],
    ...Array.from({ length: sheetCount }, (_, index) => [
      `/xl/worksheets/sheet${index + 1}.xml`,
      'worksheet',
    ]),
  ].map(([part, type]) => `<Override PartName="${part}" ContentType="${SPREADSHEET_TYPE}.${type}+xml"/>`);
  return [
    `${XML_DECLARATION}<Types xmlns="${PACKAGE}/content-types">`,
    '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>',
    '<Default Extension="xml" ContentType="application/xml"/>',
    ...overrides,
    '</Types>',
  ].join('');
}

/** Numbers the targets "rId1", "rId2" and so on; the workbook names its sheets by these ids. */
function relationships(targets: readonly (readonly [type: string, target: string])[]): string {
  const entries = targets.map(
    ([type, target], index) =>
      `<Relationship Id="rId${index + 1}" Type="${RELATIONSHIP}/${type}" Target="${target}"/>`,
  );
  return `${XML_DECLARATION}<Relationships xmlns="${PACKAGE}/relationships">${entries.join('')}</Relationships>`;
}

function workbook(names: readonly string[]): string {
  const sheets = names.map(
    (name, index) => `<sheet name="${escapeXml(name)}" sheetId="${index + 1}" r:id="rId${index + 1}"/>`,
  );
  return [
    `${XML_DECLARATION}<workbook ${SPREADSHEET_NAMESPACES}><bookViews><workbookView/></bookViews>`,
    `<sheets>${sheets.join('')}</sheets></workbook>`,
  ].join('');
}
