import { useState } from 'react';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import type { AttentionItem, KitchenTicket } from '../../api/records/cafe.ts';
import { formatShortDateTime } from '../../format/dates.ts';
import { orderNumberText } from '../../kitchen-ticket/kitchen-labels.ts';
import { translate } from '../../language/translate.ts';
import { Button, type ButtonProps } from '../../ui/buttons/button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { Alert, Badge } from '../../ui/notices.tsx';
import { useToast } from '../../ui/toasts.tsx';
import { ActionButton, type Runner } from '../action-button.tsx';
import { KitchenTicketView } from '../kitchen/kitchen-ticket-view.tsx';
import { kitchenTicketNote } from './kitchen-trouble.ts';

const WIDTH = 560;

interface Remedies {
  /** Whether the till has a printer of its own. */
  canReroute: boolean;
  runner: Runner;
}

/** The tickets that wait for one station, or one of them for the cook to read. */
export function StationTicketsDialog({
  label: station,
  tickets,
  onClose,
  ...remedies
}: Remedies & { label: string; tickets: readonly AttentionItem[]; onClose: () => void }) {
  const latest = tickets.at(-1)?.ticketId;
  const [shown, setShown] = useState<{ ticket: KitchenTicket; orderNumber: string } | null>(null);
  if (shown) {
    return (
      <Modal
        title={translate('Ticket {station}', { station })}
        width={WIDTH}
        onClose={onClose}
        footer={
          <Button size="touch" onClick={() => setShown(null)}>
            {translate('Retour à la liste')}
          </Button>
        }
      >
        <p className="mb-3 text-ink-soft">
          {translate("Ticket affiché : montrez l'écran en cuisine ou imprimez-le depuis le navigateur.")}
        </p>
        <KitchenTicketView {...shown} label={station} />
      </Modal>
    );
  }
  return (
    <Modal
      title={translate('Tickets en attente — {station}', { station })}
      width={WIDTH}
      onClose={onClose}
      footer={latest && <ConfirmAllButton size="touch" latest={latest} runner={remedies.runner} />}
    >
      {tickets.length === 0 ? (
        <Alert tone="ok">{translate('Tous les tickets de ce poste sont arrivés.')}</Alert>
      ) : (
        <ul aria-label={translate('Tickets en attente')} className="divide-y divide-line">
          {tickets.map((item) => (
            <PendingTicketItem
              key={item.ticketId}
              item={item}
              onShown={(ticket) => setShown({ ticket, orderNumber: orderNumberText(item) })}
              {...remedies}
            />
          ))}
        </ul>
      )}
    </Modal>
  );
}

/** The till confirms some hundred tickets at a time, and says with which one to go on. */
async function confirmUpTo(ticketId: string): Promise<void> {
  let next: string | null = ticketId;
  while (next !== null) ({ next } = await cafeApi.confirmUpTo(next));
}

function PendingTicketItem({
  item,
  canReroute,
  runner,
  onShown,
}: Remedies & { item: AttentionItem; onShown: (ticket: KitchenTicket) => void }) {
  const toast = useToast();
  const { ticketId, revision, kind } = item;
  const blocked = item.reasons.includes('blocked');
  const note = kitchenTicketNote(item);
  const reroute = () => cafeApi.rerouteTicket(ticketId).then(() => toast(translate('Imprimé à la caisse')));
  const show = () => cafeApi.showTicket(ticketId).then(({ ticket }) => onShown(ticket));
  return (
    <li className="py-3">
      <p className="flex flex-wrap items-center gap-x-2 gap-y-1">
        <strong>{translate('Commande N° {n}', { n: orderNumberText(item) })}</strong>
        {revision > 1 && <span>{translate('rév. {n}', { n: revision })}</span>}
        {kind === 'modified' && <Badge>{translate('Modifié')}</Badge>}
        {kind === 'cancelled' && <Badge>{translate('Annulé')}</Badge>}
        <span className="numeric text-ink-soft">{formatShortDateTime(item.createdAt)}</span>
        <Badge tone={blocked ? 'warn' : 'bad'}>{blocked ? note : translate('Non imprimé')}</Badge>
      </p>
      {!blocked && note && <p className="text-ink-soft text-sm">{note}</p>}
      <div className="mt-2 flex flex-wrap gap-2">
        <ActionButton runner={runner} name={`retry:${ticketId}`} work={() => cafeApi.retryTicket(ticketId)}>
          {translate('Réessayer')}
        </ActionButton>
        {canReroute && (
          <ActionButton runner={runner} name={`reroute:${ticketId}`} work={reroute}>
            {translate('Imprimer à la caisse')}
          </ActionButton>
        )}
        <ActionButton runner={runner} name={`show:${ticketId}`} work={show}>
          {translate('Afficher')}
        </ActionButton>
        <ConfirmTicketButton ticketId={ticketId} runner={runner}>
          {translate('Déjà reçu en cuisine')}
        </ConfirmTicketButton>
      </div>
    </li>
  );
}

/** For the `latest` ticket of a station and all earlier ones. */
export function ConfirmAllButton({
  latest,
  ...button
}: Pick<ButtonProps, 'size'> & { latest: string; runner: Runner }) {
  const toast = useToast();
  const confirm = () => confirmUpTo(latest).then(() => toast(translate('Tickets marqués reçus en cuisine')));
  return (
    <ActionButton {...button} name="confirm-all" work={confirm}>
      {translate('Tout est déjà reçu en cuisine')}
    </ActionButton>
  );
}

export function ConfirmTicketButton({
  ticketId,
  runner,
  children,
}: {
  ticketId: string;
  runner: Runner;
  children: string;
}) {
  const toast = useToast();
  const confirm = () =>
    cafeApi.confirmTicket(ticketId).then(() => toast(translate('Ticket marqué reçu en cuisine')));
  return (
    <ActionButton runner={runner} name={`confirm:${ticketId}`} work={confirm}>
      {children}
    </ActionButton>
  );
}
