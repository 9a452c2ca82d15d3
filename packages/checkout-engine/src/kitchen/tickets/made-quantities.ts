import type { Fixed } from '@kavru/decimal/fixed';
import { atLeastZero, NO_QUANTITY, quantityOf, smallerOf } from '../../amounts.ts';
import type { Db } from '../../store/db.ts';
import { type MoveRecord, transferRecords } from './moved-lines.ts';
import { ticketMayHaveReached } from './ticket-jobs.ts';
import { qtyText } from './ticket-lines.ts';
import { type KitchenTicket, ticketsOfOrder } from './ticket-record.ts';

/** Through how many other checks a moved line is followed back. */
const MAX_SOURCE_DEPTH = 3;

/** By `cafeLineId`. */
type Quantities = Map<string, Fixed>;
type MovedIn = MoveRecord['transfer']['in'][number];

interface Tally {
  made: Quantities;
  /** By station: what its last ticket that may have arrived said. */
  known: Map<string, Quantities>;
}

/**
 * How much of each line the kitchen may have made, by `cafeLineId`. It never shrinks with a ticket: what was cooked
 * and then dropped is waste, and is cooked once more when it is ordered again.
 */
export function deliveredQuantities(
  db: Db,
  tenantId: string,
  orderId: string,
  depth = 0,
  beforeRevision = Number.MAX_SAFE_INTEGER,
): Map<string, string> {
  const moves = transferRecords(db, orderId, beforeRevision);
  const tickets = ticketsOfOrder(db, orderId).filter(
    (ticket) =>
      ticket.tenantId === tenantId && ticket.revision < beforeRevision && ticketMayHaveReached(db, ticket),
  );
  const tally: Tally = { made: new Map(), known: new Map() };
  // The sort is stable, so a ticket that calls for moved dishes stays behind the move that brought them.
  for (const step of [...moves, ...tickets].sort((a, b) => a.revision - b.revision)) {
    if ('transfer' in step) {
      countMove(tally, step, orderId, (moved) => madeAtSource(db, tenantId, orderId, moved, depth));
    } else {
      countTicket(tally, step);
    }
  }
  const listed = [...tally.made].filter(([, made]) => moves.length === 0 || !made.isZero());
  return new Map(listed.map(([cafeLineId, made]) => [cafeLineId, qtyText(made)]));
}

function countTicket({ made, known }: Tally, { station, lines: { lines } }: KitchenTicket): void {
  const dishes = lines.filter((line) => !line.optionsOnly);
  const asked: Quantities = new Map(dishes.map((line) => [line.cafeLineId, quantityOf(line.quantity)]));
  for (const [cafeLineId, quantity] of asked) {
    const before = known.get(station)?.get(cafeLineId) ?? NO_QUANTITY;
    change(made, cafeLineId, atLeastZero(quantity.sub(before)));
  }
  known.set(station, asked);
}

function countMove(
  { made, known }: Tally,
  { lines, transfer }: MoveRecord,
  orderId: string,
  madeElsewhere: (moved: MovedIn) => Fixed,
): void {
  const madeBefore = new Map(made);
  for (const { cafeLineId, quantity } of transfer.out) {
    for (const quantities of [made, ...known.values()]) {
      change(quantities, cafeLineId, quantityOf(quantity).neg());
    }
  }
  for (const moved of transfer.in) {
    const quantity = quantityOf(moved.quantity);
    const credit =
      moved.fromOrderId === orderId
        ? (madeBefore.get(moved.fromCafeLineId) ?? NO_QUANTITY)
        : madeElsewhere(moved);
    change(made, moved.cafeLineId, smallerOf(credit, quantity));

    // The next ticket of its station will name the line, and must not count it again.
    const station = lines.find(({ input }) => input.cafeLineId === moved.cafeLineId)?.station ?? 'none';
    if (station === 'none') continue;
    const there: Quantities = known.get(station) ?? new Map();
    change(there, moved.cafeLineId, quantity);
    known.set(station, there);
  }
}

/** What was made of a line on the check that it came from, up to the revision that sent it here. */
function madeAtSource(db: Db, tenantId: string, orderId: string, moved: MovedIn, depth: number): Fixed {
  if (depth >= MAX_SOURCE_DEPTH) return NO_QUANTITY;
  const sending = transferRecords(db, moved.fromOrderId).find(({ transfer }) =>
    transfer.out.some((out) => out.toOrderId === orderId && out.toCafeLineId === moved.cafeLineId),
  );
  if (!sending) return NO_QUANTITY;
  const made = deliveredQuantities(db, tenantId, moved.fromOrderId, depth + 1, sending.revision);
  return quantityOf(made.get(moved.fromCafeLineId) ?? '0');
}

function change(quantities: Quantities, cafeLineId: string, by: Fixed): void {
  quantities.set(cafeLineId, atLeastZero((quantities.get(cafeLineId) ?? NO_QUANTITY).add(by)));
}
