import { Fixed } from '@kavru/decimal/fixed';
import { detectCsvDelimiter, parseCsv } from './csv.ts';
import { groupBy } from './group-by.ts';
import { isMobileMoneyProvider, type MobileMoneyProvider } from './payment-methods.ts';
import { foldHeader } from './text-folds.ts';

export const MOBILE_MONEY_REFERENCE_MAX = 40;

export const MOBILE_MONEY_LABEL: Readonly<Record<MobileMoneyProvider, string>> = {
  wave: 'Wave',
  orange_money: 'Orange Money',
  free_money: 'Free Money',
  mtn_momo: 'MTN MoMo',
  moov_money: 'Moov Money',
  mixx: 'Mixx by Yas',
  sama_money: 'Sama Money',
  coris_money: 'Coris Money',
};

/** The transaction reference as it is kept: trimmed, with single spaces. */
export function normaliseMobileMoneyReference(raw: unknown, what: 'tender' | 'refund' = 'tender'): string {
  const reference = typeof raw === 'string' ? collapseSpaces(raw) : '';
  if (reference === '' || reference.length > MOBILE_MONEY_REFERENCE_MAX) {
    throw new RangeError(
      `a mobile-money ${what} needs the transaction reference (1 to ${MOBILE_MONEY_REFERENCE_MAX} characters)`,
    );
  }
  return reference;
}

export function collapseSpaces(text: string): string {
  return text.trim().replace(/\s+/g, ' ');
}

/** The line that a receipt prints under a mobile-money payment: "Wave — réf. TX123". */
export function mobileMoneyDetail(tender: {
  method: string;
  provider?: string | null;
  reference?: string | null;
}): string | null {
  if (tender.method !== 'mobile_money' || !isMobileMoneyProvider(tender.provider)) return null;
  const label = MOBILE_MONEY_LABEL[tender.provider];
  return tender.reference ? `${label} — réf. ${tender.reference}` : label;
}

/** The columns that a provider's statement must have, each with the headers under which it may stand. */
const STATEMENT_FIELDS = {
  date: ['date', 'date transaction', 'date de la transaction', 'timestamp', 'created at', 'date/heure'],
  amount: ['montant', 'amount', 'montant recu', 'montant reçu', 'valeur', 'total'],
  reference: [
    'reference',
    'référence',
    'ref',
    'id',
    'transaction id',
    'id transaction',
    'numero de transaction',
    'n° transaction',
    'reference de la transaction',
  ],
} as const;
type StatementField = keyof typeof STATEMENT_FIELDS;

export interface StatementRow {
  /** The row's place in the file, where the header is line 1. */
  line: number;
  date: string | null;
  /** Negative for money that left the wallet. */
  amount: string;
  reference: string;
}

export interface Statement {
  rows: StatementRow[];
  errors: { line: number; message: string }[];
  /** The header of each column found, as the file writes it. */
  columns: Partial<Record<StatementField, string>>;
}

/** Reads a statement in any of the forms that providers export. What cannot be read becomes an error. */
export function parseStatementCsv(csvText: string, scale: number): Statement {
  const [first = [], ...rows] = parseCsv(csvText, detectCsvDelimiter(csvText));
  const header = first.map((name) => name.trim());
  const position = {
    date: findColumn(header, 'date'),
    amount: findColumn(header, 'amount'),
    reference: findColumn(header, 'reference'),
  };
  const statement: Statement = { rows: [], errors: [], columns: {} };
  for (const field of ['date', 'amount', 'reference'] as const) {
    if (position[field] === -1) {
      const examples = STATEMENT_FIELDS[field].slice(0, 3).map((name) => `« ${name} »`);
      const message = `the statement has no ${field} column (a header such as ${examples.join(', ')})`;
      statement.errors.push({ line: 1, message });
    } else {
      statement.columns[field] = header[position[field]]!;
    }
  }
  if (statement.errors.length > 0) return statement;

  rows.forEach((row, index) => {
    if (row.every((cell) => cell.trim() === '')) return;
    const line = index + 2;
    const amountCell = row[position.amount]?.trim() ?? '';
    const amount = parseStatementAmount(amountCell, scale);
    const reference = collapseSpaces(row[position.reference] ?? '');
    if (amount === null) {
      const message = `line ${line}: the amount ${JSON.stringify(amountCell)} is not an amount at ${scale} decimals`;
      statement.errors.push({ line, message });
    } else if (reference === '') {
      statement.errors.push({ line, message: `line ${line}: no transaction reference` });
    } else {
      statement.rows.push({ line, date: parseStatementDate(row[position.date] ?? ''), amount, reference });
    }
  });
  return statement;
}

/** The column with the longest accepted name wins: "Référence" before "ID". -1 when there is none. */
function findColumn(header: readonly string[], field: StatementField): number {
  const folded = header.map(foldHeader);
  const accepted = STATEMENT_FIELDS[field].map(foldHeader).sort((a, b) => b.length - a.length);
  const name = accepted.find((candidate) => folded.includes(candidate));
  return name === undefined ? -1 : folded.indexOf(name);
}

/** More digits than any amount has, and few enough not to hold the till. */
const WHOLE_PART = /^[0-9]{1,30}$/;

/** Reads "1 500 F CFA", "1.234,56" or "-250" as an amount; `null` when the cell is none. */
export function parseStatementAmount(raw: string, scale: number): string | null {
  // Currency marks stand before or after the number: what lies between two non-letters is kept.
  const unmarked = /^[A-Za-z]*([^A-Za-z](?:.*[^A-Za-z])?)[A-Za-z]*$/.exec(raw.replace(/\s/g, ''))?.[1] ?? '';
  const number = splitNumber(unmarked.replace(/^[-+]/, ''), scale);
  if (number === null || !WHOLE_PART.test(number.integer) || !/^[0-9]*$/.test(number.fraction)) return null;
  if (/[1-9]/.test(number.fraction.slice(scale))) return null;

  const units = BigInt(number.integer + number.fraction.slice(0, scale).padEnd(scale, '0'));
  return Fixed.fromUnits(unmarked.startsWith('-') ? -units : units, scale).toString();
}

/** Tells the decimal mark from the thousands separator; `null` when the groups are not of three digits. */
function splitNumber(text: string, scale: number): { integer: string; fraction: string } | null {
  const comma = text.lastIndexOf(',');
  const point = text.lastIndexOf('.');
  const last = Math.max(comma, point);
  if (last === -1) return { integer: text, fraction: '' };

  const before = text.slice(0, last);
  const after = text.slice(last + 1);
  if (comma !== -1 && point !== -1) {
    const integer = joinThousands(before, comma < point ? ',' : '.');
    return integer === null ? null : { integer, fraction: after };
  }
  const separator = text.charAt(last);
  if (before.includes(separator)) {
    const integer = joinThousands(text, separator);
    return integer === null ? null : { integer, fraction: '' };
  }
  // One separator alone: "1,500" is fifteen hundred unless the currency has three decimals.
  const isThousands = after.length === 3 && scale < 3 && /^[0-9]{1,3}$/.test(before);
  return isThousands ? { integer: before + after, fraction: '' } : { integer: before, fraction: after };
}

function joinThousands(text: string, separator: string): string | null {
  const [first = '', ...groups] = text.split(separator);
  const valid =
    groups.length > 0 && /^[0-9]{1,3}$/.test(first) && groups.every((group) => /^[0-9]{3}$/.test(group));
  return valid ? first + groups.join('') : null;
}

const YEAR_FIRST = /^([0-9]{4})-([0-9]{1,2})-([0-9]{1,2})(?:[ T].*)?$/s;
const DAY_FIRST = /^([0-9]{1,2})[/.-]([0-9]{1,2})[/.-]([0-9]{4})(?:[ T,].*)?$/s;

/** The date as written, without its time and without any time zone; `null` when it is no date since 1990. */
export function parseStatementDate(raw: string): string | null {
  const text = raw.trim();
  const yearFirst = YEAR_FIRST.exec(text);
  const dayFirst = DAY_FIRST.exec(text);
  const [year, month, day] =
    yearFirst?.slice(1).map(Number) ?? dayFirst?.slice(1).map(Number).reverse() ?? [];
  if (year === undefined || month === undefined || day === undefined || year < 1990) return null;
  const date = new Date(Date.UTC(year, month - 1, day));
  // A day that the calendar does not have rolls over into another month.
  const exists = date.getUTCMonth() === month - 1 && date.getUTCDate() === day;
  return exists ? date.toISOString().slice(0, 10) : null;
}

/** A mobile-money movement that the till recorded. Refunds ("out") carry a positive amount. */
export interface TillMovement {
  reference: string;
  amount: string;
  direction: 'in' | 'out';
}

export interface StatementMatch<T extends TillMovement> {
  matched: { till: T; statement: StatementRow }[];
  /** Statement rows that the till knows nothing of. */
  missing: StatementRow[];
  /** Till movements that the statement does not show. */
  extra: T[];
  mismatched: { till: T; statement: StatementRow; reason: 'amount' | 'duplicate_in_statement' }[];
}

/** Compares what the till recorded with what the provider says it paid, by reference and signed amount. */
export function matchStatement<T extends TillMovement>(
  till: readonly T[],
  statement: readonly StatementRow[],
  { scale }: { scale: number },
): StatementMatch<T> {
  const movements = till.map((movement) => {
    const amount = Fixed.fromString(movement.amount, scale);
    return { movement, amount: movement.direction === 'out' ? amount.neg() : amount, used: false };
  });
  const movementsByKey = groupBy(movements, ({ movement }) => referenceKey(movement.reference));
  const rowsByKey = groupBy(statement, (row) => referenceKey(row.reference));
  const rowsSeen = new Map<string, number>();
  const result: StatementMatch<T> = { matched: [], missing: [], extra: [], mismatched: [] };

  for (const row of statement) {
    const key = referenceKey(row.reference);
    const candidates = movementsByKey.get(key);
    if (candidates === undefined) {
      result.missing.push(row);
      continue;
    }
    if (rowsByKey.get(key)!.length > 1) {
      // Nobody can tell which of the rows is the payment, so none of them counts as matched.
      const position = rowsSeen.get(key) ?? 0;
      rowsSeen.set(key, position + 1);
      const { movement } = candidates[position] ?? candidates.at(-1)!;
      result.mismatched.push({ till: movement, statement: row, reason: 'duplicate_in_statement' });
      continue;
    }
    // This row alone bears the reference, so none of the movements is taken yet.
    const amount = readableAmount(row.amount, scale);
    const equal = candidates.find((candidate) => amount?.eq(candidate.amount));
    const chosen = equal ?? candidates[0]!;
    chosen.used = true;
    if (equal) result.matched.push({ till: chosen.movement, statement: row });
    else result.mismatched.push({ till: chosen.movement, statement: row, reason: 'amount' });
  }
  result.extra = movements
    .filter(({ movement, used }) => !used && !rowsSeen.has(referenceKey(movement.reference)))
    .map(({ movement }) => movement);
  return result;
}

/** "tx-12 34" and "TX1234" are the same payment: people type references by hand. */
export function referenceKey(reference: string): string {
  return reference.toUpperCase().replace(/[\s\-\u2010-\u2015]/g, '');
}

/** A statement amount that does not fit the shop's currency matches no movement. */
function readableAmount(text: string, scale: number): Fixed | null {
  try {
    return Fixed.fromString(text, scale);
  } catch {
    return null;
  }
}
