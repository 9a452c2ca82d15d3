/*
 * Draws one transfer request in a drawer: its facts, its notices, its lines, and a footer with the
 * actions that its state and the session allow. The request is loaded by id, and every part below
 * is drawn from that one record. Declining and cancelling share a single reason dialog, picked by
 * `ending`; closing it reads the record again and tells the parent. Preparing an answer or opening
 * a transfer is not done here but handed to the parent through the two `Ways` callbacks.
 */
import { type ReactNode, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { type Destinations, type TransferRequest, transfersApi } from '../api/calls/transfers-api.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { formatShortDateTime } from '../format/dates.ts';
import { translate } from '../language/translate.ts';
import { NameAndSku, Quantity } from '../stock/stock-cells.tsx';
import { Button, type ButtonVariant } from '../ui/buttons/button.tsx';
import { Drawer } from '../ui/dialogs/dialogs.tsx';
import { ReasonDialog } from '../ui/dialogs/reason-dialog.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../ui/lists/table.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Alert, Badge } from '../ui/notices.tsx';
import { Fact, Facts } from '../ui/values/facts.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { outletLabel, placeLabel } from './places.ts';
import { requestStatusBadge } from './statuses.ts';

/**
 * Both endings ask for a reason. Declining is for the outlet that was asked, cancelling for the
 * one that made the request.
 */
type Ending = 'decline' | 'cancel';

/**
 * Ways out of this drawer to another one. They are collected by the rest parameter and passed on
 * together, so a further one added here reaches the buttons without touching the component's
 * signature.
 */
interface Ways {
  onPrepare: (request: TransferRequest) => void;
  onOpenTransfer: (transferId: string) => void;
}

export function TransferRequestDetail({
  requestId,
  destinations,
  onClose,
  onChanged,
  ...ways
}: Ways & { requestId: string; destinations: Destinations; onClose: () => void; onChanged: () => void }) {
  // `request` stays undefined until the first answer arrives, so the title then has no number and
  // the subtitle, footer and body are left out; only `LoadState` has something to say about
  // loading or failure.
  const { data: request, error, reload } = useApiData(() => transfersApi.getRequest(requestId), [requestId]);
  // Undefined means that no reason dialog is open.
  const [ending, setEnding] = useState<Ending>();
  // Called before anything checks that the request is there, because a hook has to run on every
  // render. It gives an empty list while the request is missing, and the drawer then gets `false`
  // instead of an empty footer.
  const buttons = useRequestButtons(request, ways, setEnding);
  return (
    <Drawer
      width={560}
      title={
        <>
          {translate('Demande de transfert')}{' '}
          <LeftToRight className="whitespace-nowrap">{request?.number}</LeftToRight>
        </>
      }
      sub={request && requestStatusBadge(request).label}
      onClose={onClose}
      footer={buttons.length > 0 && buttons}
    >
      <LoadState data={request} error={error} className="mb-4" />
      {request && (
        <div className="grid grid-cols-1 gap-4">
          <RequestFacts request={request} destinations={destinations} />
          <RequestNotices request={request} />
          <RequestLines request={request} />
        </div>
      )}
      {request && ending && (
        <ReasonDialog
          {...endingOf(request, ending)}
          onClose={() => {
            // The dialog has no separate callback for success, so this runs for a confirmed reason
            // and for one that was given up alike. The dialog is taken down first, then the record
            // is read again so that the badge, notices and buttons follow a changed status, and
            // the parent is told so that it can refresh too. The reload is not awaited.
            setEnding(undefined);
            void reload();
            onChanged();
          }}
        />
      )}
    </Drawer>
  );
}

/**
 * Gives the footer buttons in display order. An entry whose condition fails evaluates to false,
 * null or undefined and is filtered out at the end, so the length of the result tells the caller
 * whether a footer is needed at all.
 */
function useRequestButtons(
  request: TransferRequest | undefined,
  ways: Ways,
  onEnd: (ending: Ending) => void,
): ReactNode[] {
  const { me } = useSession();
  // Has to stay below `useSession`: returning before it would change the number of hooks between
  // the loading render and the loaded one.
  if (!request) return [];
  // As local constants the two ids keep their non-null type inside the click handlers below, which
  // pass them on as plain strings.
  const { direction, draftTransferId: draftId, fulfilledTransferId: sentId } = request;
  const mayRequest = sessionHas(me, 'stock.transfer_request');
  // A draft already prepared counts as an answer under way. With `actionable` true and no draft,
  // refusing and preparing are offered; once `draftTransferId` is set, both disappear and the
  // button that opens the draft takes their place, so a second transfer is not started from here
  // for the same request.
  const awaitsAnswer = request.actionable && draftId === null;
  // The label doubles as the React key, so two buttons shown together must not carry the same
  // text.
  const button = (label: string, onClick: () => void, variant?: ButtonVariant) => (
    <Button key={label} size="touch" variant={variant} onClick={onClick}>
      {label}
    </Button>
  );
  // Permissions differ by action: refusing and cancelling need `stock.transfer_request`, preparing
  // needs `stock.transfer`. A session with only the first can refuse a request but sees no button
  // to prepare the transfer. Opening an existing draft or the transfer that fulfilled the request
  // asks for neither. The fulfilling transfer is linked only for direction 'in', and cancelling is
  // limited to direction 'out' while the status is still 'pending'.
  return [
    awaitsAnswer && mayRequest && button(translate('Refuser'), () => onEnd('decline')),
    awaitsAnswer &&
      sessionHas(me, 'stock.transfer') &&
      button(translate('Préparer le transfert'), () => ways.onPrepare(request), 'primary'),
    draftId &&
      button(
        translate('Ouvrir le brouillon {n}', { n: request.draftTransferNumber ?? '' }),
        () => ways.onOpenTransfer(draftId),
        'primary',
      ),
    direction === 'in' &&
      sentId &&
      button(translate('Voir le transfert {n}', { n: request.fulfilledTransferNumber ?? '' }), () =>
        ways.onOpenTransfer(sentId),
      ),
    direction === 'out' &&
      request.status === 'pending' &&
      mayRequest &&
      button(translate('Annuler la demande'), () => onEnd('cancel')),
  ].filter(Boolean);
}

/**
 * Supplies the texts and the call for `ReasonDialog`, which receives them by spreading. Both
 * branches must therefore return the same keys, named exactly as the dialog's props.
 */
function endingOf({ requestId, number: n }: TransferRequest, ending: Ending) {
  return ending === 'decline'
    ? {
        title: translate('Refuser la demande {n}', { n }),
        text: translate('Le magasin qui a demandé verra le motif. Rien ne bouge dans le stock.'),
        action: translate('Refuser la demande'),
        success: translate("Demande {n} refusée : le magasin qui l'a faite verra le motif.", { n }),
        onConfirm: (reason: string) => transfersApi.declineRequest(requestId, reason),
      }
    : {
        title: translate('Annuler la demande {n}', { n }),
        text: translate("L'autre magasin ne pourra plus y répondre. Rien ne bouge dans le stock."),
        action: translate('Annuler la demande'),
        success: translate('Demande {n} annulée.', { n }),
        onConfirm: (reason: string) => transfersApi.cancelRequest(requestId, reason),
      };
}

function RequestFacts({ request, destinations }: { request: TransferRequest; destinations: Destinations }) {
  // The same badge function feeds the drawer's subtitle, so the two cannot disagree. The note
  // below is free text and sits in a `bdi`, which keeps its writing direction from reordering the
  // text around it; a null or empty note drops the whole fact.
  const { label, tone } = requestStatusBadge(request);
  return (
    <Facts>
      <Fact label={translate('Demandé par')}>
        {placeLabel(destinations, request.requesterOutletId, request.requesterRegisterId)}
      </Fact>
      <Fact label={translate('Demandé à')}>{outletLabel(destinations, request.sourceOutletId)}</Fact>
      <Fact label={translate('Date')}>{formatShortDateTime(request.requestedAt)}</Fact>
      <Fact label={translate('Statut')}>
        <Badge dot tone={tone} className="whitespace-normal!">
          {label}
        </Badge>
      </Fact>
      {request.note && (
        <Fact wide label={translate('Note')}>
          <bdi>{request.note}</bdi>
        </Fact>
      )}
    </Facts>
  );
}

/**
 * The conditions are tested one by one and are not exclusive. A pending request with direction
 * 'out' that has `approvedAt` set shows both the waiting notice and the approval. A missing
 * reason, or a missing number of the fulfilling transfer, appears as a dash, while a missing draft
 * number leaves its place empty.
 */
function RequestNotices({ request }: { request: TransferRequest }) {
  const { status } = request;
  return (
    <>
      {status === 'pending' && request.direction === 'out' && (
        <Alert tone="brand">
          {translate(
            "En attente de l'autre magasin. Si la caisse est hors ligne, la demande part dès le retour d'internet.",
          )}
        </Alert>
      )}
      {request.draftTransferId && (
        <Alert tone="brand">
          {translate(
            'Brouillon {n} préparé depuis cette demande : envoyez-le, ou annulez-le pour refuser la demande.',
            { n: request.draftTransferNumber ?? '' },
          )}
        </Alert>
      )}
      {status === 'fulfilled' && (
        <Alert tone="ok">
          {translate('Satisfaite par le transfert {n}.', { n: request.fulfilledTransferNumber ?? '—' })}
        </Alert>
      )}
      {status === 'declined' && (
        <Alert tone="warn">{translate('Refusée : {r}', { r: request.declineReason ?? '—' })}</Alert>
      )}
      {status === 'cancelled' && (
        <Alert tone="warn">
          {translate("Annulée par le magasin qui l'avait faite : {r}", { r: request.cancelReason ?? '—' })}
        </Alert>
      )}
      {status === 'rejected' && (
        <Alert>{translate('Rejetée par le propriétaire : {r}', { r: request.rejectReason ?? '—' })}</Alert>
      )}
      {status === 'pending' && request.approvedAt && (
        <Alert tone="ok">{translate('Approuvée par le propriétaire.')}</Alert>
      )}
    </>
  );
}

/**
 * Shows what was asked for, not what is still owed: the quantity here is `quantity`, whereas a
 * transfer proposed from the request starts from `quantityRemaining`. Rows are keyed by line, so a
 * product that occurs on two lines gets two rows. Without a French name, the product id stands in.
 */
function RequestLines({ request }: { request: TransferRequest }) {
  return (
    <Table>
      <thead>
        <tr>
          <TableHeaderCell>{translate('Produit')}</TableHeaderCell>
          <TableHeaderCell right>{translate('Quantité demandée')}</TableHeaderCell>
        </tr>
      </thead>
      <tbody>
        {request.lines.map(({ lineId, nameFr, productId, sku, quantity }) => (
          <TableRow key={lineId}>
            <TableCell>
              <NameAndSku name={nameFr ?? productId} sku={sku ?? ''} />
            </TableCell>
            <TableCell right>
              <Quantity value={quantity} />
            </TableCell>
          </TableRow>
        ))}
      </tbody>
    </Table>
  );
}
