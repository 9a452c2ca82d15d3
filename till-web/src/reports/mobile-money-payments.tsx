/*
 * Draws mobile money movements as a table, and offers the two parts it is built on for other row
 * types: a column for payment references and a table for long lists. The payments table just
 * describes its columns; how many rows are drawn is settled in the long table.
 */
import { MOBILE_MONEY_LABEL } from '@kavru/domain/mobile-money-statement';
import type { MobileMoneyMovement } from '../api/records/reports.ts';
import { useSession } from '../api/session.ts';
import { formatShopDateTime } from '../format/dates.ts';
import { markTranslatable, translate } from '../language/translate.ts';
import { type Column, type Columns, ColumnTable } from '../ui/lists/column-table.tsx';
import { useLongList } from '../ui/lists/long-list.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';

const MOBILE_MONEY_KIND_LABELS = markTranslatable({
  sale: 'Vente',
  return: 'Retour',
  repayment: 'Remboursement carnet',
});
/**
 * The direction has a column of its own beside the amount, so money in and money out can be told
 * apart by word.
 */
const DIRECTION_LABELS = markTranslatable({ in: 'Encaissé', out: 'Remboursé' });

export function MobileMoneyPaymentsTable({ rows }: { rows: readonly MobileMoneyMovement[] }) {
  // Times are written in the shop's time zone, taken from the session, so they do not depend on
  // where the browser runs.
  const { timeZone, utcOffsetMinutes } = useSession().me.locale;
  return (
    <LongTable
      rows={rows}
      columns={(column) => [
        column.figure(
          translate('Date et heure'),
          (row) => formatShopDateTime(row.postedAt, timeZone, utcOffsetMinutes),
          { right: false, secondary: true },
        ),
        column.text(translate('Type'), (row) => translate(MOBILE_MONEY_KIND_LABELS[row.kind]), {
          secondary: true,
        }),
        column.figure(translate('N°'), (row) => row.number, { right: false, secondary: true }),
        column.text(translate('Opérateur'), (row) => MOBILE_MONEY_LABEL[row.provider], {
          secondary: true,
        }),
        referenceColumn((row) => row.reference),
        column.money(translate('Montant'), (row) => row.amount, { strong: true }),
        column.text(translate('Sens'), (row) => translate(DIRECTION_LABELS[row.direction])),
      ]}
    />
  );
}

/**
 * Takes a function instead of a field name, so rows that keep their reference elsewhere can use
 * the same column.
 */
export function referenceColumn<Row>(reference: (row: Row) => string): Column<Row> {
  return {
    title: translate('Référence'),
    // A reference may be long and without spaces; letting it break anywhere keeps it from widening
    // the table, and the fixed direction keeps its characters in order on a right-to-left page.
    cell: (row) => <LeftToRight className="wrap-anywhere font-mono">{reference(row)}</LeftToRight>,
  };
}

/** A year's payments, or a statement, can be thousands of rows. */
export function LongTable<Row>({ rows, columns }: { rows: readonly Row[]; columns: Columns<Row> }) {
  // Just the shown part reaches the table; what follows it offers the rest.
  const { shown, more } = useLongList(rows);
  return (
    <>
      <ColumnTable rows={shown} columns={columns} />
      {more}
    </>
  );
}
