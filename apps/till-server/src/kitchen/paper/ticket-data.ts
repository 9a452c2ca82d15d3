import type { KitchenTicket } from '@kavru/checkout-engine/kitchen/tickets/ticket-record';
import type { CafeOrder } from '@kavru/checkout-engine/order-book/order-records';
import type { ScreenFallback } from '@kavru/domain/cafe/kitchen-fallback';
import { formatOrderNumber } from '@kavru/domain/cafe/order-numbers';
import { DEFAULT_TIME_ZONE } from '@kavru/domain/time/local-time';
import { ORDER_MODE_LABEL } from '../../printing/bytes/text-layout.ts';
import type { CopyKind } from '../../printing/documents/receipt-record.ts';
import type { KitchenSettings } from '../../printing/settings/kitchen-settings.ts';
import { clock, stationLabel } from './page.ts';

/** What tells a cook that a ticket did not come the usual way. */
interface TicketMarks {
  /** The station that it belongs to, when it comes out of another printer. */
  fallbackOf?: string | undefined;
  /** The station whose printer that is; absent for the receipt printer. */
  printedAt?: string | undefined;
  /** Nothing of it has come out anywhere else. */
  reroutedNeverDelivered?: boolean | undefined;
  /** When it was written, if that is long ago. */
  lateCreatedAt?: string | undefined;
}

export interface TicketOptions extends TicketMarks {
  copy: CopyKind;
  screenFallback?: ScreenFallback | null;
  timeZone?: string;
  registerName?: string | null;
  staffName?: string | null;
  tillPrefix?: string | null;
}

export type NumberedOrder = Pick<CafeOrder, 'orderNumber' | 'orderPrefix'>;

/** All that stands on the paper of a kitchen ticket. */
export type KitchenTicketData = ReturnType<typeof buildKitchenTicketData>;

export function buildKitchenTicketData(
  ticket: Pick<
    KitchenTicket,
    'ticketId' | 'orderId' | 'station' | 'kind' | 'revision' | 'createdAt' | 'lines'
  >,
  order: NumberedOrder,
  settings: KitchenSettings,
  options: TicketOptions,
) {
  const { copy, fallbackOf, printedAt, lateCreatedAt, tillPrefix } = options;
  const { screenFallback = null, timeZone = DEFAULT_TIME_ZONE } = options;
  const { mode, label, diff, lines, restaurant } = ticket.lines;
  const labelOf = (station: string) => stationLabel(settings, station);
  const { time, date } = clock(timeZone, ticket.createdAt);
  return {
    ticketId: ticket.ticketId,
    orderId: ticket.orderId,
    station: ticket.station,
    stationLabel: labelOf(ticket.station),
    kind: ticket.kind,
    revision: ticket.revision,
    copy,
    fallbackFromLabel: copy === 'duplicate' && fallbackOf ? labelOf(fallbackOf) : null,
    reroutedFromLabel:
      copy === 'original' && options.reroutedNeverDelivered ? labelOf(fallbackOf ?? ticket.station) : null,
    ...(printedAt && fallbackOf ? { printedAtLabel: labelOf(printedAt) } : {}),
    lateCreatedAt: lateCreatedAt ? clock(timeZone, lateCreatedAt).time : null,
    screenFallback,
    ...numberOf(order),
    ...(screenFallback === 'hub_offline' && tillPrefix ? { tillPrefix } : {}),
    mode,
    modeLabel: ORDER_MODE_LABEL[mode],
    label,
    time,
    date,
    registerName: options.registerName ?? null,
    staffName: options.staffName ?? null,
    diff,
    lines,
    ...(restaurant && { restaurant }),
  };
}

export function numberOf({ orderNumber, orderPrefix }: NumberedOrder): {
  orderNumber: number;
  orderRef?: string;
} {
  return orderPrefix
    ? { orderNumber, orderRef: formatOrderNumber(orderNumber, orderPrefix) }
    : { orderNumber };
}
