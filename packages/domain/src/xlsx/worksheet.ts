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
  const columns = rows.reduce((widest, row) => Math.max(widest, row.length), 0);
  const hasData = rows.length > 1;
  const pane = '<pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/>';
  return [
    `${XML_DECLARATION}<worksheet ${SPREADSHEET_NAMESPACES}><sheetViews>`,
    hasData ? `<sheetView workbookViewId="0">${pane}</sheetView>` : '<sheetView workbookViewId="0"/>',
    '</sheetViews><sheetFormatPr defaultRowHeight="15"/>',
    columnsXml(rows, columns),
    '<sheetData>',
    ...rows.map(rowXml),
    '</sheetData>',
    hasData && columns > 0 ? `<autoFilter ref="A1:${columnName(columns - 1)}${rows.length}"/>` : '',
    '</worksheet>',
  ].join('');
}

function columnsXml(rows: readonly XlsxRow[], columns: number): string {
  if (columns === 0) return '';
  const widths = new Array<number>(columns).fill(MIN_COLUMN_WIDTH);
  for (const row of rows.slice(0, ROWS_MEASURED)) {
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

function rowXml(row: XlsxRow, index: number): string {
  const number = index + 1;
  const cells = row.map((cell, column) => cellXml(`${columnName(column)}${number}`, cell, index === 0));
  return `<row r="${number}">${cells.join('')}</row>`;
}

export function cellXml(ref: string, value: XlsxCell, header: boolean): string {
  if (value === null || value === undefined || value === '') return '';
  if (!header && typeof value === 'number' && Number.isFinite(value)) {
    return `<c r="${ref}"><v>${value}</v></c>`;
  }
  const text = String(value);
  const numeric = header ? null : NUMERIC_TEXT.exec(text);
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
