import type { Fixed } from '@kavru/decimal/fixed';
import { atLeastZero, NO_QUANTITY, quantityOf, smallerOf } from '../../amounts.ts';
import type { Db } from '../../store/db.ts';
import { type MoveRecord, transferRecords } from './moved-lines.ts';
import { ticketMayHaveReached } from './ticket-jobs.ts';
import { qtyText } from './ticket-lines.ts';
import { type KitchenTicket, ticketsOfOrder } from './ticket-record.ts';

/** By `cafeLineId`. */
type Quantities = Map<string, Fixed>;
type MovedIn = MoveRecord['transfer']['in'][number];

/** An order, counted up to some point of its history. */
interface Tally {
  orderId: string;
  /** What is not counted yet, the earliest first. */
  steps: (MoveRecord | KitchenTicket)[];
  made: Quantities;
  /** By station: what its last ticket that may have arrived said. */
  known: Map<string, Quantities>;
  /** What was made of the lines that left, until the check that they went to has counted them in. */
  sent: Map<string, Fixed[]>;
}

/**
 * How much of each line the kitchen may have made, by `cafeLineId`. It never shrinks with a ticket: what was cooked
 * and then dropped is waste, and is cooked once more when it is ordered again.
 */
export function deliveredQuantities(db: Db, tenantId: string, orderId: string): Map<string, string> {
  const tallies = new Map<string, Tally>();
  const tallyOf = (id: string): Tally => {
    const tally = tallies.get(id) ?? newTally(db, tenantId, id);
    tallies.set(id, tally);
    return tally;
  };
  const countUntil = (tally: Tally, isEnough: () => boolean): void => {
    while (!isEnough()) {
      const step = tally.steps.shift();
      if (!step) return;
      if ('transfer' in step) countMove(tally, step, (moved) => madeAtSource(moved, tally));
      else countTicket(tally, step);
    }
  };
  // Dishes may come and go more than once. Their source is counted just far enough to have sent them this time.
  const madeAtSource = (moved: MovedIn, target: Tally): Fixed => {
    const source = tallyOf(moved.fromOrderId);
    const sent = sentTo(source, target.orderId, moved.cafeLineId);
    countUntil(source, () => sent.length > 0);
    return sent.shift() ?? NO_QUANTITY;
  };

  const tally = tallyOf(orderId);
  const hasMoves = tally.steps.some((step) => 'transfer' in step);
  countUntil(tally, () => false);
  const listed = [...tally.made].filter(([, made]) => !hasMoves || !made.isZero());
  return new Map(listed.map(([cafeLineId, made]) => [cafeLineId, qtyText(made)]));
}

function newTally(db: Db, tenantId: string, orderId: string): Tally {
  const tickets = ticketsOfOrder(db, orderId).filter(
    (ticket) => ticket.tenantId === tenantId && ticketMayHaveReached(db, ticket),
  );
  // The sort is stable, so a ticket that calls for moved dishes stays behind the move that brought them.
  const steps = [...transferRecords(db, orderId), ...tickets].sort((a, b) => a.revision - b.revision);
  return { orderId, steps, made: new Map(), known: new Map(), sent: new Map() };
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
  tally: Tally,
  { lines, transfer }: MoveRecord,
  madeAtSource: (moved: MovedIn) => Fixed,
): void {
  const { made, known } = tally;
  for (const { cafeLineId, quantity, toOrderId, toCafeLineId } of transfer.out) {
    const moved = quantityOf(quantity);
    sentTo(tally, toOrderId, toCafeLineId).push(smallerOf(made.get(cafeLineId) ?? NO_QUANTITY, moved));
    for (const quantities of [made, ...known.values()]) change(quantities, cafeLineId, moved.neg());
  }
  for (const moved of transfer.in) {
    change(made, moved.cafeLineId, madeAtSource(moved));

    // The next ticket of its station will name the line, and must not count it again.
    const station = lines.find(({ input }) => input.cafeLineId === moved.cafeLineId)?.station ?? 'none';
    if (station === 'none') continue;
    const there: Quantities = known.get(station) ?? new Map();
    change(there, moved.cafeLineId, quantityOf(moved.quantity));
    known.set(station, there);
  }
}

/** One line can be on its way twice, since it may be ordered again where it left. */
function sentTo({ sent }: Tally, toOrderId: string, toCafeLineId: string): Fixed[] {
  const key = `${toOrderId} ${toCafeLineId}`;
  const quantities = sent.get(key) ?? [];
  sent.set(key, quantities);
  return quantities;
}

function change(quantities: Quantities, cafeLineId: string, by: Fixed): void {
  quantities.set(cafeLineId, atLeastZero((quantities.get(cafeLineId) ?? NO_QUANTITY).add(by)));
}
