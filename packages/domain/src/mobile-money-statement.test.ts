/*
 * Follows a provider's statement from its single cells to the comparison with the till. Amounts
 * and dates are first read alone, then through `parseStatementCsv`, which lists a line without a
 * usable amount or reference as an error, and last as rows that `matchStatement` sets against the
 * till's movements. The cases lean on text that can be read in two ways, such as "1,500", and on
 * references typed differently or listed twice.
 */
import { describe, expect, it } from 'vitest';
import {
  matchStatement,
  mobileMoneyDetail,
  normaliseMobileMoneyReference,
  parseStatementAmount,
  parseStatementCsv,
  parseStatementDate,
} from './mobile-money-statement.ts';

it('keeps a transaction reference of 1 to 40 characters', () => {
  expect(normaliseMobileMoneyReference('  AB \t 12 ')).toBe('AB 12');
  // One character too many, a non-breaking space that trims to nothing, and values that are not
  // text: a number is refused, not converted.
  for (const raw of ['x'.repeat(41), ' \u00a0 ', 12, undefined]) {
    expect(() => normaliseMobileMoneyReference(raw)).toThrow(
      new RangeError('a mobile-money tender needs the transaction reference (1 to 40 characters)'),
    );
  }
});

// "constructor" is a name that plain objects inherit, so a bare lookup in the label table would
// find something for it.
it('prints the provider and its reference', () => {
  const tender = { method: 'mobile_money', provider: 'wave', reference: 'TX123' };
  expect(mobileMoneyDetail(tender)).toBe('Wave — réf. TX123');
  expect(mobileMoneyDetail({ ...tender, reference: '' })).toBe('Wave');
  expect(mobileMoneyDetail({ ...tender, provider: 'constructor' })).toBeNull();
  expect(mobileMoneyDetail({ ...tender, method: 'cash' })).toBeNull();
});

describe('reads amounts as the providers write them', () => {
  // A lone separator depends on the scale: "1,500" is 1500.00 at two decimals but 1.500 at three.
  // "1234,500" has four digits before the comma, so the comma is decimal, and the third decimal
  // may go because it is zero. "1500,50" at no decimals would lose 50 and is refused.
  it.each<[number, string | null, string[]]>([
    [0, '1500', ['1 500', '1.500', '1,500', '1\u202f500 F CFA', 'XOF 1500', '1500,00', '+1500']],
    [0, null, ['1500,50', '12.5', '', 'FCFA', '-', 'XOF', '1-5', '1 500 F. CFA']],
    [2, '1234.56', ['1.234,56', '1,234.56', '1234,56']],
    [2, '1500.00', ['1,500']],
    [2, '1234.50', ['1234,500']],
    [2, '12345678.00', ['12.345.678']],
    [2, '-250.00', ['-250', 'MAD -250,0']],
    [2, null, ['1.2.3', '12,34.5', '1,2345.00', '1.5,5,5', '1,5x5']],
    [3, '1.500', ['1,500']],
  ])('at %i decimals %s', (scale, amount, cells) => {
    // The cell stands on both sides so that a failure shows which one was misread.
    for (const cell of cells) expect([cell, parseStatementAmount(cell, scale)]).toEqual([cell, amount]);
  });

  it('stays quick on a cell made to be slow', () => {
    expect(parseStatementAmount(`1${'a'.repeat(1_000_000)}1`, 2)).toBeNull();
    // The limit of 30 digits refuses this text before `BigInt` would have to convert it.
    expect(parseStatementAmount('9'.repeat(10_000_000), 2)).toBeNull();
  });
});

// Day comes before month when the year stands last. 31 April would roll over to 1 May, and the
// changed month gives it away; a two-digit year fits neither pattern.
it.each([
  ['2026-3-7 14:05', '2026-03-07'],
  ['2026-03-07T14:05:00Z', '2026-03-07'],
  ['07/03/2026, 14:05', '2026-03-07'],
  [' 7.3.2026 ', '2026-03-07'],
  ['29-02-2028', '2028-02-29'],
  ['31/04/2026', null],
  ['29/02/2027', null],
  ['15/13/2026', null],
  ['2026-00-10', null],
  ['01/01/1989', null],
  ['03-07-26', null],
  ['', null],
])('the date %j is %s', (raw, date) => {
  expect(parseStatementDate(raw)).toBe(date);
});

describe('reads a statement file', () => {
  it('finds the columns and reports each line that it cannot read', () => {
    const text = [
      'ID;Date/Heure;Montant reçu;Référence',
      '1;07/03/2026 10:00;1 500; TX  1 ',
      ';;;',
      '2;soon;-250;TX2',
      '3;07/03/2026;12,5;TX3',
      '4;07/03/2026;100;',
    ].join('\r\n');
    expect(parseStatementCsv(text, 0)).toEqual({
      rows: [
        { line: 2, date: '2026-03-07', amount: '1500', reference: 'TX 1' },
        { line: 4, date: null, amount: '-250', reference: 'TX2' },
      ],
      errors: [
        { line: 5, message: 'line 5: the amount "12,5" is not an amount at 0 decimals' },
        { line: 6, message: 'line 6: no transaction reference' },
      ],
      columns: { date: 'Date/Heure', amount: 'Montant reçu', reference: 'Référence' },
    });
  });

  it('names the columns that are missing', () => {
    const { rows, errors, columns } = parseStatementCsv('date,reference\n2026-01-01,TX', 0);
    const message =
      'the statement has no amount column (a header such as « montant », « amount », « montant recu »)';
    expect({ rows, errors, columns }).toEqual({
      rows: [],
      errors: [{ line: 1, message }],
      columns: { date: 'date', reference: 'reference' },
    });
    // The fifth word of each message is the name of the missing column.
    expect(parseStatementCsv('', 0).errors.map((error) => error.message.split(' ')[4])).toEqual([
      'date',
      'amount',
      'reference',
    ]);
  });
});

describe('compares the till with the statement', () => {
  const sale = (id: string, reference: string, amount: string) => ({
    id,
    reference,
    amount,
    direction: 'in' as const,
  });
  const refund = (id: string, reference: string, amount: string) => ({
    id,
    reference,
    amount,
    direction: 'out' as const,
  });
  const row = (line: number, reference: string, amount: string) => ({ line, date: null, reference, amount });

  function compare(till: ReturnType<typeof sale | typeof refund>[], statement: ReturnType<typeof row>[]) {
    const result = matchStatement(till, statement, { scale: 0 });
    return {
      matched: result.matched.map((pair) => [pair.till.id, pair.statement.line]),
      mismatched: result.mismatched.map((pair) => [pair.till.id, pair.statement.line, pair.reason]),
      missing: result.missing.map(({ line }) => line),
      extra: result.extra.map(({ id }) => id),
    };
  }

  // A refund of 500 is compared as -500, so R2 fails against a positive row. It was still paired,
  // which keeps it out of `extra`.
  it('by reference, however it was typed, and by signed amount', () => {
    const till = [
      sale('a', 'tx-12 34', '500'),
      refund('b', 'R1', '500'),
      refund('c', 'R2', '500'),
      sale('d', 'Z', '1'),
    ];
    const statement = [
      row(2, 'TX1234', '500'),
      row(3, 'R1', '-500'),
      row(4, 'R2', '500'),
      row(5, 'new', '1'),
    ];
    expect(compare(till, statement)).toEqual({
      matched: [
        ['a', 2],
        ['b', 3],
      ],
      mismatched: [['c', 4, 'amount']],
      missing: [5],
      extra: ['d'],
    });
  });

  // The first sale under the reference is taken only when no amount is equal; here the second one
  // is.
  it('takes the sale of the right amount among two with one reference', () => {
    expect(compare([sale('a', 'TX', '100'), sale('b', 'TX', '200')], [row(2, 'TX', '200')])).toEqual({
      matched: [['b', 2]],
      mismatched: [],
      missing: [],
      extra: ['a'],
    });
  });

  it('never calls a payment matched that the statement lists twice', () => {
    const till = [sale('a', 'TX', '100'), sale('b', 'TX', '100'), sale('c', 'TX', '100')];
    const reason = 'duplicate_in_statement';
    expect(
      compare(
        till.slice(0, 2),
        [2, 3, 4].map((line) => row(line, 'TX', '100')),
      ),
    ).toEqual({
      matched: [],
      mismatched: [
        ['a', 2, reason],
        ['b', 3, reason],
        ['b', 4, reason],
      ],
      missing: [],
      extra: [],
    });
    // Sale "c" gets no row here, but its reference was seen in the statement, so it is not
    // reported as extra.
    expect(compare(till, [row(2, 'TX', '100'), row(3, 'TX', '100')]).extra).toEqual([]);
  });
});
