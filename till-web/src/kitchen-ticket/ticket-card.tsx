import './ticket.css';
import { KITCHEN_FALLBACK_NOTES, type ScreenFallback } from '@kavru/domain/cafe/kitchen-fallback';
import type { ReactNode } from 'react';
import { ORDER_MODE_LABELS, stationTicketName } from './kitchen-labels.ts';
import type { OrderHeading, TicketView } from './ticket-view.ts';

const BANNER = 'px-2 py-1 text-center font-extrabold text-(length:--banner)';

interface KitchenTicketCardProps {
  ticket: TicketView;
  /** As the customer was told it. */
  orderNumber: string | number;
  locale: string;
  size: 'kds' | 'paper';
  screenFallback?: ScreenFallback | null | undefined;
  stationLabel?: string | undefined;
  formatTime?: (instant: string) => string;
  /** "lines" for whoever draws a heading of their own. */
  parts?: 'all' | 'lines';
  /** What it asks for. */
  children: ReactNode;
}

/** One kitchen ticket, on a kitchen screen or as the till's preview of its paper. It is French in every language. */
export function KitchenTicketCard(props: KitchenTicketCardProps) {
  const { ticket, size, stationLabel, parts = 'all', children } = props;
  return (
    <div lang="fr" dir="ltr" data-size={size} className="kitchen-ticket flex flex-col gap-2">
      {parts === 'all' && (
        <p className="text-center font-bold text-(length:--station)">
          {stationLabel?.trim() ? stationLabel : stationTicketName(ticket.station)}
        </p>
      )}
      {ticket.kind === 'modified' && (
        <p lang="fr" className={`${BANNER} bg-(--changed) text-(--on-changed)`}>
          MODIFIÉ
        </p>
      )}
      {ticket.kind === 'cancelled' && (
        <p lang="fr" className={`${BANNER} bg-(--cancelled) text-paper`}>
          ANNULÉ
        </p>
      )}
      {parts === 'all' && <TicketHeading {...props} />}
      {children}
      {ticket.kind === 'cancelled' && (
        <p lang="fr" className={BANNER}>
          COMMANDE ANNULÉE
        </p>
      )}
    </div>
  );
}

function TicketHeading({ ticket, orderNumber, locale, screenFallback, formatTime }: KitchenTicketCardProps) {
  const note = screenFallback && KITCHEN_FALLBACK_NOTES[screenFallback];
  const time =
    formatTime?.(ticket.createdAt) ??
    new Date(ticket.createdAt).toLocaleTimeString(locale, { hour: '2-digit', minute: '2-digit' });
  return (
    <div className="border-current border-b border-dashed pb-2 text-center">
      {note && (
        <p className={note.banner ? `${BANNER} bg-ink text-paper` : 'text-(length:--meta)'}>{note.text}</p>
      )}
      <p className="font-extrabold text-(length:--number)">N° {orderNumber}</p>
      <ModeAndTime order={ticket.lines} time={time} revision={ticket.revision} />
    </div>
  );
}

/** "SUR PLACE — Samir", and below it "12:07 · rév. 2". */
export function ModeAndTime({
  order,
  time,
  revision,
}: {
  order: OrderHeading;
  time: string;
  revision: number;
}) {
  return (
    <>
      <p className="font-bold text-(length:--mode)">
        {ORDER_MODE_LABELS[order.mode].toUpperCase()}
        {order.label && (
          <>
            {' — '}
            <bdi>{order.label}</bdi>
          </>
        )}
      </p>
      <p className="numeric text-(length:--meta)">
        <bdi>{time}</bdi>
        {revision > 1 && ` · rév. ${revision}`}
      </p>
    </>
  );
}
