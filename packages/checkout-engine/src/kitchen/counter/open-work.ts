/*
 * Adds up, station by station, the dishes and options still to be made for the orders that
 * customers wait for. It picks the orders, reads their live tickets, reduces each order's work at
 * a station to the lines left over, and groups equal lines across orders. Quantities stay exact
 * decimals while they are summed and sorted, and become text in the last step.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { sortStationIds } from '@kavru/domain/cafe/kitchen-stations';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { compareFrench } from '@kavru/domain/text-order';
import { NO_QUANTITY, quantityOf, quantityOfMilli } from '../../amounts.ts';
import { optionKeys, optionUnits } from '../../basket/option-keys.ts';
import type { Db } from '../../store/db.ts';
import { DishPlaces } from '../tickets/dish-places.ts';
import { qtyText } from '../tickets/ticket-lines.ts';
import { liveTicketsOf, type TicketLine } from '../tickets/ticket-record.ts';
import { instantAt } from '../till-action.ts';
import { presentDay, STILL_WAITED_FOR } from './present-orders.ts';

/** An older order that nobody marked ready is taken as long served. */
const TOTALS_HORIZON_MS = 18 * 60 * 60_000;

/** One dish with one choice of options, counted over all orders. */
interface WorkItem {
  /**
   * Equal keys are counted together: the product id with its sorted options, or `option|` and the
   * option's id.
   */
  key: string;
  /** An option that the station makes for a dish of another one; `productId` is then the option's id. */
  kind?: 'option';
  productId: string;
  nameFr: string;
  nameAr: string | null;
  options: { nameFr: string; nameAr: string | null; quantity?: number }[];
  quantity: string;
}

export interface StationWork {
  station: string;
  /** How many orders it comes from. */
  cards: number;
  items: WorkItem[];
}

type Counted = Omit<WorkItem, 'quantity'> & { quantity: Fixed };

const SELECT_IN_PROGRESS = `SELECT order_id FROM cafe_order
  WHERE tenant_id = @tenantId AND created_at > @horizon AND +handed_over_at IS NULL
    AND ${STILL_WAITED_FOR}`;

/** What is left to make, by station. */
export function kitchenTotals(
  db: Db,
  tenantId: string,
  { now = Date.now() }: { now?: number | undefined } = {},
): { stations: StationWork[] } {
  // An order taken at 09:00 drops out at 03:00 the next morning, ready or not, as the comparison
  // is strict.
  const horizon = instantAt(now - TOTALS_HORIZON_MS);
  const orderIds = db
    .all<{ order_id: string }>(SELECT_IN_PROGRESS, { tenantId, horizon, ...presentDay(db, tenantId, now) })
    .map((row) => row.order_id);
  const places = new DishPlaces(db, orderIds);
  const open = [...liveTicketsOf(db, tenantId, orderIds).values()]
    .flatMap((stations) => [...stations.values()])
    .flatMap((live) => {
      // The `!` relies on every listed station having at least one live ticket.
      const latest = live.at(-1)!;
      // Only the latest ticket decides. A change after « Prêt » brings a ticket without
      // `ready_at`, which opens the station again.
      if (latest.ready_at !== null || latest.kind === 'cancelled') return [];
      const { lines, movedAway = [] } = places.contentOf(latest);
      // Needs all live tickets, not just the latest, to leave out what was ready earlier: 3
      // coffees served, then 1 coffee and 1 tea added, leaves 1 and 1. Lines in `movedAway` are
      // added as they are.
      const left = [...places.leftToMake(live, lines), ...movedAway];
      // A card with nothing left vanishes here, so it does not count in `cards` either.
      return left.length > 0 ? { station: latest.station, lines: left } : [];
    });

  // `open` names a station once per card, yet the result must list it once; `sortStationIds` has
  // to drop the repeats.
  const stations = sortStationIds(open.map(({ station }) => station)).map((station) => {
    const here = open.filter((card) => card.station === station);
    return { station, cards: here.length, items: aggregateKitchenLines(here.flatMap(({ lines }) => lines)) };
  });
  return { stations };
}

/** Notes and formules do not set dishes apart here; the most wanted comes first. */
function aggregateKitchenLines(lines: readonly TicketLine[]): WorkItem[] {
  const groups = new Map<string, Counted>();
  for (const item of lines.flatMap((line) => (line.optionsOnly ? optionsOf(line) : dishOf(line)))) {
    const group = groups.get(item.key);
    // Adding in place is harmless to the tickets, because `dishOf` and `optionsOf` build new
    // objects. The first line met supplies the names.
    if (group) group.quantity = group.quantity.add(item.quantity);
    else groups.set(item.key, item);
  }
  // Sorting comes before `qtyText` because text would put 10 below 9. The key settles ties, which
  // keeps the order stable between calls.
  return [...groups.values()]
    .filter(({ quantity }) => quantity.cmp(NO_QUANTITY) > 0)
    .sort(
      (a, b) => b.quantity.cmp(a.quantity) || compareFrench(a.nameFr, b.nameFr) || a.key.localeCompare(b.key),
    )
    .map((group) => ({ ...group, quantity: qtyText(group.quantity) }));
}

function dishOf({ productId, nameFr, nameAr, modifiers, quantity }: TicketLine): Counted {
  // Sorted on a copy, so that the same options chosen in another order still give the same key.
  const sorted = [...modifiers].sort(
    (a, b) => a.optionId.localeCompare(b.optionId) || optionUnits(a) - optionUnits(b),
  );
  return {
    key: [productId, ...sorted.flatMap((option) => optionKeys([option]))].join('|'),
    productId,
    nameFr,
    nameAr,
    options: sorted.map((option) => ({
      nameFr: option.nameFr,
      nameAr: option.nameAr,
      ...(optionUnits(option) > 1 && { quantity: optionUnits(option) }),
    })),
    quantity: quantityOf(quantity),
  };
}

function optionsOf(line: TicketLine): Counted[] {
  // An option taken 3 times on a line of 2 dishes counts as 6: 3 units become 3000 thousandths,
  // multiplied by 2.
  return line.modifiers.map((option) => ({
    key: `option|${option.optionId}`,
    kind: 'option',
    productId: option.optionId,
    nameFr: option.nameFr,
    nameAr: option.nameAr,
    options: [],
    quantity: quantityOf(line.quantity).mul(quantityOfMilli(optionUnits(option) * 1000), QUANTITY_SCALE),
  }));
}
