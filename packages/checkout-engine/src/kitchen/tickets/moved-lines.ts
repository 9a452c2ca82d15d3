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

const SELECT_MOVES = `SELECT order_id AS orderId, revision, created_at AS at, lines_json FROM cafe_order_revision
  WHERE order_id IN (SELECT value FROM json_each(?)) AND operation IN ('transfer', 'comp', 'cancel')
  ORDER BY order_id, revision`;

/** By order, the earliest first. */
export function transfersOf(db: Db, orderIds: readonly string[]): Map<string, MoveRecord[]> {
  const moves = new Map<string, MoveRecord[]>(orderIds.map((orderId) => [orderId, []]));
  const rows = db.all<{ orderId: string; revision: number; at: string; lines_json: string }>(
    SELECT_MOVES,
    JSON.stringify(orderIds),
  );
  for (const { orderId, revision, at, lines_json } of rows) {
    const { lines, transfer } = JSON.parse(lines_json) as Partial<RevisionSnapshot>;
    if (lines && transfer)
      moves.get(orderId)!.push({ revision, at, lines, transfer: { out: [], in: [], ...transfer } });
  }
  return moves;
}

export function transferRecords(
  db: Db,
  orderId: string,
  beforeRevision = Number.MAX_SAFE_INTEGER,
): MoveRecord[] {
  return transfersOf(db, [orderId])
    .get(orderId)!
    .filter(({ revision }) => revision < beforeRevision);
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
