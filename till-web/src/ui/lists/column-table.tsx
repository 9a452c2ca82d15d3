import type { ReactNode } from 'react';
import { formatQuantity, NO_AMOUNT } from '../../format/money.ts';
import { LeftToRight } from '../values/left-to-right.tsx';
import { Money } from '../values/money.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from './table.tsx';

interface ColumnLook {
  right?: boolean;
  /** Left out on a telephone. */
  secondary?: boolean;
  /** The figure that the row is read for. */
  strong?: boolean;
}

export interface Column<Row> extends ColumnLook {
  /** No two of a table are alike. */
  title: string;
  cell: (row: Row, place: number) => ReactNode;
}

/** `(column) => [column.text(title, (row) => row.name), …]`: made this way, the columns know the type of the rows. */
export type Columns<Row> = (column: {
  text: typeof textColumn<Row>;
  figure: typeof figureColumn<Row>;
  quantity: typeof quantityColumn<Row>;
  money: typeof moneyColumn<Row>;
}) => readonly Column<Row>[];

/** A table that only shows, told by its columns. Long titles take two lines, so that a report fits a sheet. */
export function ColumnTable<Row>({
  columns: makeColumns,
  rows,
  headless = false,
}: {
  columns: Columns<Row>;
  rows: readonly Row[];
  /** The titles are then for screen readers only. */
  headless?: boolean;
}) {
  const columns = makeColumns({
    text: textColumn,
    figure: figureColumn,
    quantity: quantityColumn,
    money: moneyColumn,
  });
  return (
    <Table>
      <thead className={headless ? 'sr-only' : ''}>
        <tr>
          {columns.map(({ title, right = false, secondary = false }) => (
            <TableHeaderCell
              key={title}
              right={right}
              secondary={secondary}
              className={`whitespace-normal! align-bottom first:w-1/3 print:static ${right ? NARROW : ''}`}
            >
              {title}
            </TableHeaderCell>
          ))}
        </tr>
      </thead>
      <tbody>
        {rows.map((row, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a row keeps nothing of its own.
          <TableRow key={place} className="break-inside-avoid">
            {columns.map(({ title, cell, right = false, secondary = false, strong }) => (
              <TableCell
                key={title}
                right={right}
                secondary={secondary}
                className={`${strong ? 'font-bold' : ''} ${right ? NARROW : ''}`}
              >
                {cell(row, place)}
              </TableCell>
            ))}
          </TableRow>
        ))}
      </tbody>
    </Table>
  );
}

/** Columns of figures follow each other here, and need no more distance than any other. */
const NARROW = 'ps-1! pe-3!';

/** Words of the shop, which read in their own direction. */
export function textColumn<Row>(
  title: string,
  text: (row: Row) => string | null | undefined,
  look?: ColumnLook,
): Column<Row> {
  return { title, cell: (row) => <bdi>{text(row) || NO_AMOUNT}</bdi>, ...look };
}

/** A count, or what is written out already: a percentage, a date. */
function figureColumn<Row>(
  title: string,
  figure: (row: Row) => string | number | null,
  look?: ColumnLook,
): Column<Row> {
  const cell = (row: Row) => (
    <LeftToRight className="whitespace-nowrap">{figure(row) ?? NO_AMOUNT}</LeftToRight>
  );
  return { title, cell, right: true, ...look };
}

function quantityColumn<Row>(title: string, quantity: (row: Row) => string, look?: ColumnLook): Column<Row> {
  return figureColumn(title, (row) => formatQuantity(quantity(row)), look);
}

export function moneyColumn<Row>(
  title: string,
  amount: (row: Row) => string | null,
  look?: ColumnLook,
): Column<Row> {
  return { title, cell: (row) => <Money value={amount(row)} currency={false} />, right: true, ...look };
}
