/*
 * Polls one order and shows a line or an alert for each station in its kitchen status. Each entry
 * is paired with the ticket of the same station and revision, whose id the print and show actions
 * need. An action keeps its result in the station's item and then announces 'kavru:print-jobs',
 * which makes the order reload without waiting for the next poll. While the reloaded entry still
 * says 'failed' or 'sending', the local result stands in for the message derived from the entry.
 */
import { IconCheck, IconLoader2 } from '@tabler/icons-react';
import { useEffect, useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import { tillApi } from '../../api/calls/till-api.ts';
import type { KitchenTicket, StationStatus } from '../../api/records/cafe.ts';
import { announce, onAnnounced } from '../../base/window-events.ts';
import { stationLabelFrom } from '../../kitchen-ticket/kitchen-labels.ts';
import { translate } from '../../language/translate.ts';
import { usePrintJobs } from '../../printing/queue/print-jobs.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Alert } from '../../ui/notices.tsx';
import { usePoll } from '../../ui/use-poll.ts';
import { useToastedActions } from '../use-toasted-actions.ts';
import { kitchenDeliveryMessage, type StationLabels } from './delivery-texts.ts';
import { KitchenTicketView } from './kitchen-ticket-view.tsx';

const POLL_MS = 3000;

/** Whether each station has its ticket of one order, and what to do where it has not. */
export function OrderKitchenStatus({ orderId, orderNumber }: { orderId: string; orderNumber: string }) {
  // Until this answer arrives and says the printer is configured, a failed ticket offers only to
  // be shown on the screen, not to be printed.
  const printer = useApiData(tillApi.printer);
  const { stationLabels } = usePrintJobs();
  const { data, reload } = useApiData(() => cafeApi.order(orderId), [orderId]);
  usePoll(reload, POLL_MS);
  // What onAnnounced returns becomes the effect's cleanup, which React runs on unmount and
  // whenever reload changes.
  useEffect(() => onAnnounced('kavru:print-jobs', reload), [reload]);
  const actions = useToastedActions();

  if (!data) return <StatusLine waiting>{translate('Statut cuisine…')}</StatusLine>;
  if (data.kitchenStatus.length === 0) {
    return <p className="text-ink-soft">{translate('Aucun ticket cuisine pour cette commande.')}</p>;
  }
  return (
    <ul aria-label={translate('Tickets cuisine')} className="grid gap-2">
      {data.kitchenStatus.map((entry) => (
        <StationItem
          key={`${entry.station}:${entry.revision}`}
          entry={entry}
          ticket={ticketForStatus(entry, data.tickets)}
          labels={stationLabels}
          orderNumber={orderNumber}
          canReroute={printer.data?.configured === true}
          actions={actions}
        />
      ))}
    </ul>
  );
}

/**
 * A superseded ticket is passed over even when its station and revision match. Without a match the
 * result is undefined, and the item then has no buttons and no last error to put into its message.
 */
function ticketForStatus({ station, revision }: StationStatus, tickets: readonly KitchenTicket[]) {
  return tickets.find(
    (one) => one.station === station && one.revision === revision && one.delivery !== 'superseded',
  );
}

/**
 * The parent's key joins station and revision, so a new revision mounts a fresh item and a result
 * kept for the old one cannot leak into it.
 */
function StationItem({
  entry,
  ticket,
  labels,
  orderNumber,
  canReroute,
  actions: { running, run },
}: {
  entry: StationStatus;
  ticket: KitchenTicket | undefined;
  labels: StationLabels;
  orderNumber: string;
  canReroute: boolean;
  /**
   * One runner serves all stations of the order: an action on one ticket disables the buttons of
   * the others too.
   */
  actions: ReturnType<typeof useToastedActions>;
}) {
  /** What was done here about the ticket, until the engine says so itself. */
  const [done, setDone] = useState<{ text: string; shown?: KitchenTicket } | null>(null);
  const label = stationLabelFrom(entry.station, labels);
  const message = kitchenDeliveryMessage(entry, ticket?.lastError ?? null, labels);
  // These two states let the local result override the entry's message. With any other status that
  // message takes over again, although done stays set.
  const undelivered = entry.status === 'failed' || entry.status === 'sending';

  // Gives undefined when there is no ticket, which React renders as nothing. The runner's key is
  // the ticket id, so both buttons of the ticket show as loading whichever was pressed.
  const button = (words: string, act: (ticketId: string) => Promise<NonNullable<typeof done>>) =>
    ticket && (
      <Button
        size="touch"
        disabled={running !== null}
        loading={running === ticket.ticketId}
        onClick={() =>
          run(ticket.ticketId, async () => {
            // Runs only if the action succeeded, and before the announcement: the reload may still
            // bring 'failed', and by then the item must have its own text to show.
            setDone(await act(ticket.ticketId));
            announce('kavru:print-jobs');
          })
        }
      >
        {words}
      </Button>
    );

  // Once something was done, a status that is still 'failed' no longer brings the alert back; the
  // item falls through to the plain line below.
  if (entry.status === 'failed' && !done) {
    return (
      <li>
        <Alert>
          <strong className="block">{message}</strong>
          {translate("Le ticket n'est pas parti en cuisine : imprimez-le à la caisse ou affichez-le.")}
          <div className="mt-2 flex flex-wrap gap-2">
            {canReroute && button(translate('Imprimer à la caisse'), printAtTill)}
            {button(translate('Afficher'), showAtTill)}
          </div>
        </Alert>
      </li>
    );
  }
  // For a failed entry labelled "Bar" that was printed here, the line reads "Bar : Imprimé à la
  // caisse" and stops spinning. A ticket that was shown stays below the line even after the status
  // moves on, because done is not cleared.
  return (
    <li className="grid gap-2">
      <StatusLine waiting={undelivered && !done} warn={entry.printFailed === true}>
        {done && undelivered ? `${label} : ${done.text}` : message}
      </StatusLine>
      {done?.shown && <KitchenTicketView ticket={done.shown} orderNumber={orderNumber} label={label} />}
    </li>
  );
}

async function printAtTill(ticketId: string) {
  await cafeApi.rerouteTicket(ticketId);
  return { text: translate('Imprimé à la caisse') };
}

/**
 * The ticket comes from the answer to the call, not from the polled order, and its presence in the
 * result is what makes the item draw it.
 */
async function showAtTill(ticketId: string) {
  const { ticket } = await cafeApi.showTicket(ticketId);
  return { text: translate("Affiché à l'écran"), shown: ticket };
}

function StatusLine({
  waiting,
  warn = false,
  children,
}: {
  waiting: boolean;
  warn?: boolean;
  children: string;
}) {
  // Waiting wins over warn: a line that is still waiting stays soft and spins even if printing
  // failed.
  const tone = waiting ? 'text-ink-soft' : warn ? 'text-warn' : 'text-ok';
  const Sign = waiting ? IconLoader2 : IconCheck;
  return (
    <p role="status" className={`flex items-center gap-2 font-semibold ${tone}`}>
      <Sign aria-hidden size={20} className={`shrink-0 ${waiting ? 'animate-spin' : ''}`} />
      {children}
    </p>
  );
}
