import { lineCourse } from '@kavru/domain/cafe/table-service';
import type { Db } from '../../store/db.ts';
import { adjustBaseForTransfers, transferRecords } from './moved-lines.ts';
import { ticketContent } from './ticket-form.ts';
import { stationDiff } from './ticket-lines.ts';
import type { KitchenTicketRow, TicketLine } from './ticket-record.ts';

const SELECT_CALLED = 'SELECT course FROM restaurant_course_fire WHERE order_id = ? AND fired_at <= ?';

/**
 * What a station still has to make of `lines`, its part of an order. What was ready before the order changed has been
 * served, unless its course was still held then. `live` are the station's tickets, the latest last.
 */
export function leftToMake(
  db: Db,
  live: readonly KitchenTicketRow[],
  lines: readonly TicketLine[],
): readonly TicketLine[] {
  const latest = live.at(-1);
  const served = live.findLast((ticket) => ticket.ready_at !== null);
  if (!latest || !served || served === latest) return lines;
  const { order_id: orderId, revision, station, ready_at: readyAt } = served;
  const called = db.all<{ course: number }>(SELECT_CALLED, orderId, readyAt).map(({ course }) => course);
  const made = ticketContent(served.lines_json).lines.filter((line) =>
    [0, ...called].includes(lineCourse(line)),
  );
  const madeIds = new Set(made.map(({ cafeLineId }) => cafeLineId));
  // What has gone to another check is not there any more to be taken for what was ordered since. A piece that was cut
  // off within the check, to offer it, was served with the rest of its line.
  const moves = transferRecords(db, orderId, latest.revision).map(({ transfer, ...move }) => {
    const cuts = transfer.in.filter((cut) => cut.fromOrderId === orderId && madeIds.has(cut.fromCafeLineId));
    for (const { cafeLineId } of cuts) madeIds.add(cafeLineId);
    return { ...move, transfer: { out: transfer.out, in: cuts } };
  });
  const base = adjustBaseForTransfers(made, revision, station, moves);
  return stationDiff(base, lines).flatMap(({ sign, quantity, line }) =>
    sign === '+' ? { ...line, quantity } : [],
  );
}
