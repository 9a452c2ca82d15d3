import { csvHeader, detectCsvDelimiter, parseCsv } from '@kavru/domain/csv';
import { translate } from '../language/translate.ts';
import { toCommaCsv } from '../spreadsheets/spreadsheet-file.ts';
import { InputProblem } from '../ui/sending/input-problem.ts';

const REQUIRED_COLUMNS = ['sku', 'nameFr', 'unit', 'unitPrice', 'taxCategory'];
const CODE_COLUMNS = ['sku', 'barcode', 'barcodes'];
const DECIMAL_COLUMNS = ['unitPrice', 'reorderThreshold'];

/** What a spreadsheet program shows of 6111099001057 in a narrow column, and saves as CSV. */
const SHORTENED_CODE = /^[0-9](?:[.,][0-9]+)?E\+[0-9]{2}$/i;

/** The " DH" of a column that is formatted as money. */
const CURRENCY_MARK = /([0-9])[ \u00a0\u202f]*(?:\p{Sc}|[a-z]{2,4})$/iu;
const GROUP_BLANK = /[ \u00a0\u202f](?=[0-9]{3}(?![0-9]))/g;
const DECIMAL_COMMA = /^[0-9]{1,3}(?:\.?[0-9]{3})*,[0-9]+$/;

/**
 * The text of a price list as the till reads it: commas between the cells, points in the numbers. A French
 * spreadsheet program writes semicolons and decimal commas, and its copied cells have tabs between them.
 */
export function importTextOf(text: string): string {
  const delimiter = /^[^\r\n]*\t/.test(text) ? '\t' : detectCsvDelimiter(text);
  const [titles = [], ...rows] = parseCsv(text, delimiter);
  const placesOf = (columns: string[]) =>
    titles.flatMap((title, place) => (columns.includes(title.trim()) ? [place] : []));

  // Without one of them every line would be refused, each in English.
  const missing = REQUIRED_COLUMNS.filter((column) => placesOf([column]).length === 0);
  if (missing.length > 0) {
    throw new InputProblem(
      translate('La première ligne doit nommer les colonnes. Il manque : {columns}.', {
        columns: missing.join(', '),
      }),
    );
  }
  const codes = placesOf(CODE_COLUMNS);
  for (const [index, row] of rows.entries()) {
    const code = codes.map((place) => row[place]?.trim() ?? '').find((cell) => SHORTENED_CODE.test(cell));
    if (code !== undefined) throw new InputProblem(shortenedCodeText(index + 2, code));
  }
  if (delimiter === ',') return text;

  const decimals = placesOf(DECIMAL_COLUMNS);
  return toCommaCsv([
    titles,
    ...rows.map((row) =>
      row.map((cell, place) => (decimals.includes(place) ? withPoint(cell.trim()) : cell)),
    ),
  ]);
}

/** The till takes a missing one of these for empty cells, and so empties it on the products that it updates. */
const EMPTIED_COLUMNS = ['nameAr', 'barcode', 'cartonSize', 'reorderThreshold'];

/** The columns that an update with this text, as `importTextOf` gives it, would empty throughout. */
export function emptiedColumnsOf(importText: string): string[] {
  const titles = csvHeader(importText, ',');
  return EMPTIED_COLUMNS.filter((column) => !titles.includes(column));
}

/** "1 089,90 DH" or "1.089,90" as "1089.90". What is no such number stays as it is, for the till to judge. */
function withPoint(cell: string): string {
  const number = cell.replace(CURRENCY_MARK, '$1').replace(GROUP_BLANK, '');
  return DECIMAL_COMMA.test(number) ? number.replaceAll('.', '').replace(',', '.') : number;
}

function shortenedCodeText(line: number, code: string): string {
  return translate(
    "Ligne {line} : le tableur a abrégé un code en « {code} » et perdu ses derniers chiffres. Choisissez le classeur Excel (.xlsx) lui-même, ou affichez la colonne en nombres sans décimales avant de l'enregistrer en CSV.",
    { line, code },
  );
}
