import type { Fixed } from '@kavru/decimal/fixed';
import { isHeldCourse } from '@kavru/domain/cafe/table-service';
import { NO_QUANTITY, quantityOf, smallerOf } from '../../amounts.ts';
import type { MoveRecord } from '../tickets/moved-lines.ts';
import { qtyText } from '../tickets/ticket-lines.ts';
import type { TicketContent, TicketLine } from '../tickets/ticket-record.ts';

// A move writes no ticket. A dish that was still held when it left is called for by its new check. Among the old check's
// dishes it would light up with their course, and be cooked twice. It stays in the cook's sight all the same, until the
// new check's own card has it. What was cooking when it left is not touched.

export interface CardContent extends Pick<TicketContent, 'diff' | 'lines'> {
  /** Only where there are any. */
  movedAway?: TicketLine[];
}

export interface CheckHistory {
  orderId: string;
  /** Those after the ticket. */
  moves: readonly MoveRecord[];
  /** By course. */
  firedAt: Readonly<Record<number, string>>;
  /** The lines that the other checks' cards have, by their ids there. */
  onOtherCards: ReadonlySet<string>;
}

/** A ticket's content, with the held dishes that have gone to other checks since set apart. */
export function setDepartedApart({ diff, lines }: CardContent, history: CheckHistory): CardContent {
  const left = new Map<string, TicketLine | null>();
  const movedAway: TicketLine[] = [];
  for (const line of lines) {
    const { gone, unseen } = departed(line, history);
    if (gone.cmp(NO_QUANTITY) <= 0) continue;
    const rest = quantityOf(line.quantity).sub(gone);
    const someStay = rest.cmp(NO_QUANTITY) > 0;
    left.set(line.cafeLineId, someStay ? { ...line, quantity: qtyText(rest) } : null);
    if (unseen.cmp(NO_QUANTITY) > 0) movedAway.push({ ...line, quantity: qtyText(smallerOf(unseen, gone)) });
  }
  return {
    diff: diff.flatMap((entry) => {
      const line = left.get(entry.line.cafeLineId);
      if (line === undefined || entry.sign === '-') return entry;
      if (line === null) return [];
      const fits = quantityOf(entry.quantity).cmp(quantityOf(line.quantity)) <= 0;
      return { ...entry, line, quantity: fits ? entry.quantity : line.quantity };
    }),
    lines: lines.flatMap((line) => (left.has(line.cafeLineId) ? (left.get(line.cafeLineId) ?? []) : line)),
    ...(movedAway.length > 0 && { movedAway }),
  };
}

/** How much of a line left while its course was held, less what came back in that time; and what no card has of that. */
function departed(
  { cafeLineId, course }: TicketLine,
  { orderId, moves, firedAt, onOtherCards }: CheckHistory,
): { gone: Fixed; unseen: Fixed } {
  const left = { gone: NO_QUANTITY, unseen: NO_QUANTITY };
  if (!isHeldCourse(course)) return left;
  const fired = firedAt[course];
  for (const { at, transfer } of moves) {
    if (fired !== undefined && fired <= at) continue;
    // A line that is cut within the check, to offer a part of it, goes nowhere.
    const out = transfer.out.find((move) => move.cafeLineId === cafeLineId && move.toOrderId !== orderId);
    const back = transfer.in.find((move) => move.cafeLineId === cafeLineId && move.fromOrderId !== orderId);
    const change = quantityOf(out?.quantity ?? '0').sub(quantityOf(back?.quantity ?? '0'));
    left.gone = left.gone.add(change);
    if (!out || !onOtherCards.has(out.toCafeLineId)) left.unseen = left.unseen.add(change);
  }
  return left;
}
