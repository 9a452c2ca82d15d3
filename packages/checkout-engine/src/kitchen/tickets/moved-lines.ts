import type { Fixed } from '@kavru/decimal/fixed';
import { NO_QUANTITY, quantityOf } from '../../amounts.ts';
import type { LineTransfer, RevisionLine, RevisionSnapshot } from '../../order-book/order-records.ts';
import type { Db } from '../../store/db.ts';
import { qtyText, stationLines } from './ticket-lines.ts';
import type { TicketContext, TicketLine } from './ticket-record.ts';

// Lines that move between the checks of tables write no ticket: the kitchen keeps what it has. Later tickets must
// therefore take what was moved as known at its station.

/** A revision that moved lines away from a check, or onto it. */
export interface MoveRecord {
  revision: number;
  at: string;
  lines: RevisionLine[];
  transfer: Required<LineTransfer>;
}

const SELECT_MOVES = `SELECT revision, created_at AS at, lines_json FROM cafe_order_revision
  WHERE order_id = ? AND revision < ? AND operation IN ('transfer', 'comp', 'cancel') ORDER BY revision`;

export function transferRecords(
  db: Db,
  orderId: string,
  beforeRevision = Number.MAX_SAFE_INTEGER,
): MoveRecord[] {
  return db
    .all<{ revision: number; at: string; lines_json: string }>(SELECT_MOVES, orderId, beforeRevision)
    .flatMap(({ revision, at, lines_json }) => {
      const { lines, transfer } = JSON.parse(lines_json) as Partial<RevisionSnapshot>;
      return lines && transfer ? { revision, at, lines, transfer: { out: [], in: [], ...transfer } } : [];
    });
}

/** How much of a line the move left on the check. */
export function quantityAfter({ lines }: MoveRecord, cafeLineId: string): Fixed {
  const line = lines.find(({ input }) => input.cafeLineId === cafeLineId);
  return line ? quantityOf(line.input.quantity) : NO_QUANTITY;
}

/** The lines that came onto the check, each with the quantity that was moved. */
export function linesMovedIn({ lines, transfer }: MoveRecord): RevisionLine[] {
  return transfer.in.flatMap(({ cafeLineId, quantity }) => {
    const line = lines.find(({ input }) => input.cafeLineId === cafeLineId);
    return line ? { ...line, input: { ...line.input, quantity } } : [];
  });
}

/** What a station has of a check, when it had `base` at `baseRevision` and lines were moved since. */
export function adjustBaseForTransfers(
  base: readonly TicketLine[],
  baseRevision: number,
  station: string,
  records: readonly MoveRecord[],
  restaurant?: TicketContext | null,
): TicketLine[] {
  let lines = base.map((line) => ({ ...line }));
  for (const record of records.filter(({ revision }) => revision > baseRevision)) {
    for (const { cafeLineId, quantity } of record.transfer.out) {
      lines = lines.flatMap((line) => {
        if (line.cafeLineId !== cafeLineId) return line;
        const left = quantityOf(line.quantity).sub(quantityOf(quantity));
        return left.cmp(NO_QUANTITY) > 0 ? { ...line, quantity: qtyText(left) } : [];
      });
    }
    for (const moved of stationLines(linesMovedIn(record), station, restaurant)) {
      const known = lines.find(
        (line) => line.cafeLineId === moved.cafeLineId && line.optionsOnly === moved.optionsOnly,
      );
      if (known) known.quantity = qtyText(quantityOf(known.quantity).add(quantityOf(moved.quantity)));
      else lines.push(moved);
    }
  }
  return lines;
}
