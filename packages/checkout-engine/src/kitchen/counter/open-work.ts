import type { Fixed } from '@kavru/decimal/fixed';
import { sortStationIds } from '@kavru/domain/cafe/kitchen-stations';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { compareFrench } from '@kavru/domain/text-order';
import { NO_QUANTITY, quantityOf, quantityOfMilli } from '../../amounts.ts';
import { optionKeys, optionUnits } from '../../basket/option-keys.ts';
import type { Db } from '../../store/db.ts';
import { adjustBaseForTransfers, transferRecords } from '../tickets/moved-lines.ts';
import { qtyText } from '../tickets/ticket-lines.ts';
import {
  type KitchenTicket,
  liveTicketsOf,
  type TicketLine,
  ticketFromRow,
} from '../tickets/ticket-record.ts';
import { instantAt } from '../till-action.ts';

/** An older order that nobody marked ready is taken as long served. */
const TOTALS_HORIZON_MS = 18 * 60 * 60_000;

/** One dish with one choice of options, counted over all orders. */
interface WorkItem {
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
  WHERE tenant_id = ? AND created_at > ? AND status <> 'cancelled' AND +handed_over_at IS NULL`;

/** What is left to make, by station. */
export function kitchenTotals(
  db: Db,
  tenantId: string,
  { now = Date.now() }: { now?: number | undefined } = {},
): { stations: StationWork[] } {
  const orderIds = db
    .all<{ order_id: string }>(SELECT_IN_PROGRESS, tenantId, instantAt(now - TOTALS_HORIZON_MS))
    .map((row) => row.order_id);
  const latest = [...liveTicketsOf(db, tenantId, orderIds).values()]
    .flatMap((stations) => [...stations.values()].flatMap((tickets) => tickets.slice(-1)))
    .map(ticketFromRow);
  const told = new Set(latest.flatMap((ticket) => ticket.lines.lines.map((line) => toldKey(ticket, line))));
  const open = latest.filter(({ readyAt, kind }) => readyAt === null && kind !== 'cancelled');

  const stations = sortStationIds(open.map(({ station }) => station)).map((station) => {
    const cards = open.filter((ticket) => ticket.station === station);
    return {
      station,
      cards: cards.length,
      items: aggregateKitchenLines(cards.flatMap((ticket) => linesLeft(db, ticket, told))),
    };
  });
  return { stations };
}

function toldKey({ station }: KitchenTicket, { cafeLineId }: Pick<TicketLine, 'cafeLineId'>): string {
  return `${station} ${cafeLineId}`;
}

/** Without the dishes that have gone to another table's check since, and stand on a ticket of that one too. */
function linesLeft(db: Db, ticket: KitchenTicket, told: ReadonlySet<string>): readonly TicketLine[] {
  const { orderId, revision, station, lines } = ticket;
  if (!lines.restaurant) return lines.lines;
  const moves = transferRecords(db, orderId).map(({ transfer, ...record }) => {
    const out = transfer.out.filter(
      ({ toOrderId, toCafeLineId }) =>
        toOrderId !== orderId && told.has(toldKey(ticket, { cafeLineId: toCafeLineId })),
    );
    return { ...record, transfer: { out, in: [] } };
  });
  return adjustBaseForTransfers(lines.lines, revision, station, moves);
}

/** Notes and formules do not set dishes apart here; the most wanted comes first. */
function aggregateKitchenLines(lines: readonly TicketLine[]): WorkItem[] {
  const groups = new Map<string, Counted>();
  for (const item of lines.flatMap((line) => (line.optionsOnly ? optionsOf(line) : dishOf(line)))) {
    const group = groups.get(item.key);
    if (group) group.quantity = group.quantity.add(item.quantity);
    else groups.set(item.key, item);
  }
  return [...groups.values()]
    .filter(({ quantity }) => quantity.cmp(NO_QUANTITY) > 0)
    .sort(
      (a, b) => b.quantity.cmp(a.quantity) || compareFrench(a.nameFr, b.nameFr) || a.key.localeCompare(b.key),
    )
    .map((group) => ({ ...group, quantity: qtyText(group.quantity) }));
}

function dishOf({ productId, nameFr, nameAr, modifiers, quantity }: TicketLine): Counted {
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
