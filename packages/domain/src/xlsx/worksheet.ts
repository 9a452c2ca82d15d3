import { escapeXml, SPREADSHEET_NAMESPACES, XML_DECLARATION } from './xml.ts';

export type XlsxCell = string | number | null | undefined;
export type XlsxRow = readonly XlsxCell[];

/** Places of the cell formats in the workbook's style sheet. */
const S_HEADER = 1;
const S_2DP = 2;
const S_3DP = 3;

const MAX_CELL_TEXT = 32767;
const MIN_COLUMN_WIDTH = 8;
const MAX_COLUMN_WIDTH = 50;
/** Fitting the columns stays cheap on long exports. */
const ROWS_MEASURED = 500;

/**
 * Texts that are written as numbers. Longer digits and leading zeros belong to barcodes, telephone and
 * identity numbers, which a spreadsheet would spoil.
 */
const NUMERIC_TEXT = /^-?(?:0|[1-9][0-9]{0,8}|[1-9][0-9]{0,11}(?=\.))(?:\.([0-9]{1,6}))?$/;

/** One sheet: the first row is a bold header that stays in view and can filter the rows below it. */
export function sheetXml(rows: readonly XlsxRow[]): string {
  return [...sheetXmlPieces(rows, widestOf(rows))].join('');
}

/**
 * `sheetXml` in pieces of a few hundred rows, each read when it is asked for. Under the titles of `codes`, short numbers
 * stay texts too.
 */
export function* sheetXmlPieces(
  rows: Iterable<XlsxRow>,
  knownColumns = 0,
  codes: readonly XlsxCell[] = [],
): Generator<string> {
  let columns = knownColumns;
  let holdsCodes: readonly boolean[] = [];
  let written = 0;
  for (const part of partsOf(rows)) {
    columns = Math.max(columns, widestOf(part));
    if (written === 0) {
      holdsCodes = (part[0] ?? []).map((title) => codes.includes(title));
      yield beginningXml(part, columns);
    }
    yield part.map((row, index) => rowXml(row, written + index, holdsCodes)).join('');
    written += part.length;
  }
  const filter =
    written > 1 && columns > 0 ? `<autoFilter ref="A1:${columnName(columns - 1)}${written}"/>` : '';
  yield `</sheetData>${filter}</worksheet>`;
}

/** The last part may be empty, so there is always one. */
function* partsOf(rows: Iterable<XlsxRow>): Generator<XlsxRow[]> {
  const part: XlsxRow[] = [];
  for (const row of rows) {
    if (part.push(row) === ROWS_MEASURED) yield part.splice(0);
  }
  yield part;
}

function widestOf(rows: readonly XlsxRow[]): number {
  return rows.reduce((widest, row) => Math.max(widest, row.length), 0);
}

function beginningXml(firstRows: readonly XlsxRow[], columns: number): string {
  const pane = '<pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/>';
  return [
    `${XML_DECLARATION}<worksheet ${SPREADSHEET_NAMESPACES}><sheetViews>`,
    firstRows.length > 1
      ? `<sheetView workbookViewId="0">${pane}</sheetView>`
      : '<sheetView workbookViewId="0"/>',
    '</sheetViews><sheetFormatPr defaultRowHeight="15"/>',
    columnsXml(firstRows, columns),
    '<sheetData>',
  ].join('');
}

function columnsXml(rows: readonly XlsxRow[], columns: number): string {
  if (columns === 0) return '';
  const widths = new Array<number>(columns).fill(MIN_COLUMN_WIDTH);
  for (const row of rows) {
    row.forEach((cell, column) => {
      const needed = String(cell ?? '').length + 2;
      widths[column] = Math.min(MAX_COLUMN_WIDTH, Math.max(widths[column]!, needed));
    });
  }
  const cols = widths.map(
    (width, index) => `<col min="${index + 1}" max="${index + 1}" width="${width}" customWidth="1"/>`,
  );
  return `<cols>${cols.join('')}</cols>`;
}

function rowXml(row: XlsxRow, index: number, holdsCodes: readonly boolean[]): string {
  const number = index + 1;
  const cells = row.map((cell, column) =>
    cellXml(`${columnName(column)}${number}`, cell, index === 0, holdsCodes[column]),
  );
  return `<row r="${number}">${cells.join('')}</row>`;
}

export function cellXml(ref: string, value: XlsxCell, header: boolean, isCode = false): string {
  if (value === null || value === undefined || value === '') return '';
  if (!header && typeof value === 'number' && Number.isFinite(value)) {
    return `<c r="${ref}"><v>${value}</v></c>`;
  }
  const text = String(value);
  const numeric = header || isCode ? null : NUMERIC_TEXT.exec(text);
  if (numeric) return `<c r="${ref}"${decimalsStyle(numeric[1])}><v>${text}</v></c>`;
  const style = header ? ` s="${S_HEADER}"` : '';
  const content = escapeXml(text.slice(0, MAX_CELL_TEXT));
  return `<c r="${ref}" t="inlineStr"${style}><is><t xml:space="preserve">${content}</t></is></c>`;
}

/** Amounts and quantities keep showing the decimals with which they were written. */
function decimalsStyle(fraction: string | undefined): string {
  if (fraction?.length === 2) return ` s="${S_2DP}"`;
  if (fraction?.length === 3) return ` s="${S_3DP}"`;
  return '';
}

/** The letters of a column: 0 is "A", 25 "Z", 26 "AA". */
export function columnName(index: number): string {
  const letter = String.fromCharCode(65 + (index % 26));
  return index < 26 ? letter : columnName(Math.floor(index / 26) - 1) + letter;
}
