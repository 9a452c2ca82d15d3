/*
 * Lays one statement out as a printable section, from the store and the period down to the closing
 * balance and its breakdown by age. The balances, the entries and the age buckets arrive finished
 * in the answer; nothing is added up here, so the sheet cannot disagree with the till. Screen, A4
 * and roll share the same markup. What changes is the width of the section, and its parts adapt to
 * that width rather than to the window's.
 */
import type { CustomerStatement, StatementAnswer } from '../api/records/customers.ts';
import { formatReceiptDate } from '../format/dates.ts';
import { formatSignedMoney } from '../format/money.ts';
import { colon, markTranslatable, translate, translatedTable } from '../language/translate.ts';
import { Amount, AmountRow, Rule, StoreAddress } from '../receipts/paper.tsx';
import { type PaperRef, usePrintArea } from '../ui/print-area.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { Money } from '../ui/values/money.tsx';

/**
 * `80` is the roll, 80 mm wide. The value sets both the width on the screen and the page format
 * given to the browser.
 */
export type StatementPaper = 'a4' | '80';

/**
 * Looked up by the `kind` of each entry, so a new kind in the records needs a label here, or its
 * row names no operation.
 */
const STATEMENT_KIND_LABELS = translatedTable(
  markTranslatable({
    credit_sale: 'Vente à crédit',
    repayment: 'credit::Remboursement',
    adjustment_increase: 'Correction (+)',
    adjustment_decrease: 'Correction (−)',
  }),
);

/**
 * The keys must match those of `aging.buckets`, and their order here is the order on the paper,
 * since the sheet walks through this table and not through the answer. The five of them fill the
 * five columns of the wide layout; a narrow sheet puts them in two columns, over three rows.
 */
const AGE_LABELS = translatedTable(
  markTranslatable({
    d0_30: '0–30 jours',
    d31_60: '31–60 jours',
    d61_90: '61–90 jours',
    d90_plus: 'Plus de 90 jours',
    credit: 'Avoir client',
  }),
);

/** The statement as the browser prints it, on a sheet or on the roll. */
export function StatementSheet({
  ref,
  statement,
  store,
  paper,
}: Pick<StatementAnswer, 'statement' | 'store'> & { ref: PaperRef; paper: StatementPaper }) {
  const roll = paper === '80';
  // Registers the section behind `ref` as the area to print. The page format follows the choice on
  // the screen: `80` gives a roll of 80 mm, `a4` gives an A4 page.
  usePrintArea(ref, roll ? { rollMm: 80 } : 'A4');
  // The phone and the credit ceiling may be missing, and their lines are then left out entirely.
  // The balances are always drawn.
  const { displayName, phone, creditCeiling, to, openingBalance, closingBalance, aging } = statement;

  return (
    <section
      ref={ref}
      aria-label={translate('Relevé de compte client')}
      className={`@container mx-auto max-w-full break-words bg-paper in-[#print-sheet]:w-full in-[#print-sheet]:p-0 ${roll ? 'w-[80mm] px-[2mm] py-4 text-xs' : 'w-[210mm] p-2 text-xs sm:p-[12mm] sm:text-sm'}`}
    >
      <StatementHead statement={statement} store={store} />
      <Rule />
      <p className="font-semibold">
        <bdi>{displayName}</bdi>
      </p>
      {phone && <LeftToRight>{phone}</LeftToRight>}
      {creditCeiling && (
        <p>
          {translate('Plafond de crédit')}
          {colon()}
          <Money value={creditCeiling} />
        </p>
      )}
      <Rule />
      <AmountRow amount={openingBalance}>{translate('Solde au début de la période')}</AmountRow>
      <Entries entries={statement.entries} />
      <p className="flex items-baseline justify-between gap-3 border-ink border-t pt-2 font-bold text-[1.15em]">
        {translate('Solde dû au {date}', { date: formatReceiptDate(to) })}
        <Money value={closingBalance} />
      </p>
      <h3 className="mt-4 font-semibold">
        {translate("Ancienneté du solde (plus anciennes dettes payées d'abord)")}
      </h3>
      <dl className="mt-1 grid break-inside-avoid @md:grid-cols-5 grid-cols-2 gap-2">
        {(Object.keys(AGE_LABELS) as (keyof typeof AGE_LABELS)[]).map((age) => (
          <div key={age}>
            <dt className="text-ink-soft">{AGE_LABELS[age]}</dt>
            <dd>
              <Amount value={aging.buckets[age]} />
            </dd>
          </div>
        ))}
      </dl>
      <p className="mt-4 text-center text-ink-soft">
        {translate("Relevé à titre informatif — ce n'est pas une facture.")}
      </p>
    </section>
  );
}

/**
 * Store and period stand side by side on a wide sheet, and stacked and centred on a narrow one.
 * The store's name is isolated in `bdi` and the dates are forced left to right, so that neither
 * gets reordered within text of the other direction.
 */
function StatementHead({ statement, store }: Pick<StatementAnswer, 'statement' | 'store'>) {
  return (
    <header className="flex @md:flex-row flex-col justify-between gap-x-6 gap-y-2 @md:text-start text-center">
      <div className="min-w-0">
        <p className="font-semibold text-[1.15em]">
          <bdi>{store.name}</bdi>
        </p>
        <StoreAddress store={store} />
      </div>
      <div className="shrink-0 @md:text-end">
        <p className="font-bold text-[1.15em]">{translate('Relevé de compte client')}</p>
        <p>
          {translate('Du')} <LeftToRight>{formatReceiptDate(statement.from)}</LeftToRight> {translate('au')}{' '}
          <LeftToRight>{formatReceiptDate(statement.to)}</LeftToRight>
        </p>
      </div>
    </header>
  );
}

/**
 * Rows keep the order of the answer. Each `balanceAfter` is the balance once that entry is
 * counted, so sorting or filtering here would break the running column. The date is cut by
 * position and must start with year, month and day: `2026-03-01` gives `03-01` for the formatter
 * and `2026` for the part hidden on narrow paper. An empty period still draws the table, with one
 * row across all four columns.
 */
function Entries({ entries }: { entries: CustomerStatement['entries'] }) {
  // `break-inside-avoid` on the rows keeps an entry and its note together when the table runs over
  // a page.
  return (
    <table className="my-2 w-full border-collapse [&_:is(th,td)]:py-1 [&_:is(th,td)]:align-top [&_:is(th,td):not(:first-child)]:ps-1.5">
      <thead>
        <tr className="border-ink border-b">
          <th className="text-start">{translate('Date')}</th>
          <th className="text-start">{translate('Opération')}</th>
          <th className="text-end">{translate('Montant')}</th>
          <th className="text-end">{translate('Solde')}</th>
        </tr>
      </thead>
      <tbody>
        {entries.map(({ entryId, date, kind, receiptNumber, note, signedAmount, balanceAfter }) => (
          <tr key={entryId} className="break-inside-avoid">
            <td>
              <LeftToRight>
                {formatReceiptDate(date.slice(5))}
                {/* Neither the roll nor a telephone has room for the year. */}
                <span className="@max-md:hidden">/{date.slice(0, 4)}</span>
              </LeftToRight>
            </td>
            <td>
              {STATEMENT_KIND_LABELS[kind]}{' '}
              {receiptNumber && <LeftToRight className="whitespace-nowrap">{receiptNumber}</LeftToRight>}
              {note && (
                <span className="wrap-anywhere block text-[0.9em] text-ink-soft">
                  <bdi>{note}</bdi>
                </span>
              )}
            </td>
            <td className="whitespace-nowrap text-end">
              <LeftToRight>{formatSignedMoney(signedAmount)}</LeftToRight>
            </td>
            <td className="text-end">
              <Amount value={balanceAfter} />
            </td>
          </tr>
        ))}
        {entries.length === 0 && (
          <tr>
            <td colSpan={4} className="text-center text-ink-soft">
              {translate('Aucune opération sur la période.')}
            </td>
          </tr>
        )}
      </tbody>
    </table>
  );
}
