/*
 * Shows one transfer in a drawer with the actions that its state allows: printing, editing,
 * cancelling, sending and receiving. `TransferDetail` loads the record and `TransferActions` in
 * the footer runs the actions and holds the open dialog. Sending, and closing the cancel or
 * receive dialog, lead back to `changed`, which tells the parent and reads the record again, so
 * the buttons follow the new status. Editing leaves this drawer through `onEdit`.
 */
import { IconPrinter } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { type Destinations, type Transfer, transfersApi } from '../api/calls/transfers-api.ts';
import type { StockedProduct } from '../api/records/catalogue.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Drawer } from '../ui/dialogs/dialogs.tsx';
import { ReasonDialog } from '../ui/dialogs/reason-dialog.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Alert } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { ReceiveTransferDialog } from './receive-transfer.tsx';
import { transferStatusBadge } from './statuses.ts';
import { TransferLines } from './transfer-lines.tsx';
import { TransferNote } from './transfer-notes.tsx';
import { TransferFacts, TransferNotices, TransferReceipts } from './transfer-story.tsx';

/**
 * What the drawer and its footer both need; it is gathered as `shared` and spread into
 * `TransferActions`.
 */
interface DetailProps {
  destinations: Destinations;
  products: readonly StockedProduct[];
  onEdit: (draft: Transfer) => void;
}

export function TransferDetail({
  transferId,
  onClose,
  onChanged,
  ...shared
}: DetailProps & { transferId: string; onClose: () => void; onChanged: () => void }) {
  const { data: transfer, error, reload } = useApiData(() => transfersApi.get(transferId), [transferId]);
  const { destinations, products } = shared;
  // Tells the parent first and then waits for the reload, so a caller that awaits it, as sending
  // does, finishes only when the reading is over. Dropping the await would end the sending while
  // the buttons of the old draft are still on screen.
  async function changed(): Promise<void> {
    onChanged();
    await reload();
  }

  return (
    <Drawer
      width={760}
      title={
        <>
          {translate('Transfert')} <LeftToRight className="whitespace-nowrap">{transfer?.number}</LeftToRight>
        </>
      }
      sub={transfer && transferStatusBadge(transfer).label}
      onClose={onClose}
      footer={transfer && <TransferActions {...shared} transfer={transfer} onChanged={changed} />}
    >
      <LoadState data={transfer} error={error} className="mb-4" />
      {transfer && (
        <div className="grid grid-cols-1 gap-4">
          <TransferFacts transfer={transfer} destinations={destinations} />
          <TransferNotices transfer={transfer} />
          <TransferLines transfer={transfer} products={products} />
          <TransferReceipts transfer={transfer} destinations={destinations} />
        </div>
      )}
    </Drawer>
  );
}

/**
 * Rendered only once the transfer is loaded. Printing has no condition. Cancelling, editing and
 * sending need direction 'out', status 'draft' and the `stock.transfer` permission; receiving
 * needs the record's own `receivable` flag and `stock.receive`. After a draft is sent, the reload
 * therefore removes its three buttons.
 */
function TransferActions({
  transfer,
  destinations,
  products,
  onEdit,
  onChanged,
}: DetailProps & { transfer: Transfer; onChanged: () => Promise<void> }) {
  const { me } = useSession();
  // One value for all three dialogs, so at most one can be open.
  const [dialog, setDialog] = useState<'note' | 'cancel' | 'receive'>();
  const { transferId, number: n, status } = transfer;
  // The reload is chained after the call, so a refused sending skips it: the transfer stays on
  // screen as it was and the refusal appears above the buttons.
  const sending = useSubmit(() => transfersApi.send(transferId).then(onChanged), {
    success: translate('Transfert envoyé : le stock est en transit.'),
  });
  // Used by the cancel and receive dialogs, which may have changed the transfer, whether or not
  // they did. The printed note changes nothing, so it closes without a reload. A refused receipt
  // calls `onChanged` directly, which refreshes the transfer without clearing `dialog`.
  function closeDialog(): void {
    setDialog(undefined);
    void onChanged();
  }

  return (
    <>
      {sending.refusal && <Alert className="w-full">{sending.refusal}</Alert>}
      <Button size="touch" onClick={() => setDialog('note')}>
        <IconPrinter aria-hidden size={20} />
        {translate('Imprimer')}
      </Button>
      {transfer.direction === 'out' && status === 'draft' && sessionHas(me, 'stock.transfer') && (
        <>
          <Button size="touch" variant="ghost" disabled={sending.busy} onClick={() => setDialog('cancel')}>
            {translate('Annuler le transfert')}
          </Button>
          <Button size="touch" disabled={sending.busy} onClick={() => onEdit(transfer)}>
            {translate('Modifier')}
          </Button>
          <Button size="touch" variant="primary" loading={sending.busy} onClick={sending.submit}>
            {translate('Envoyer')}
          </Button>
        </>
      )}
      {transfer.receivable && sessionHas(me, 'stock.receive') && (
        <Button size="touch" variant="primary" onClick={() => setDialog('receive')}>
          {status === 'partially_received' ? translate('Réceptionner la suite') : translate('Réceptionner')}
        </Button>
      )}
      {dialog === 'note' && (
        <TransferNote {...{ transfer, destinations }} onClose={() => setDialog(undefined)} />
      )}
      {dialog === 'receive' && (
        <ReceiveTransferDialog {...{ transfer, products }} onRefused={onChanged} onClose={closeDialog} />
      )}
      {dialog === 'cancel' && (
        <ReasonDialog
          title={translate('Annuler le transfert {n}', { n })}
          text={translate(
            "Le brouillon est annulé ; son numéro reste dans la liste. Rien n'a quitté le stock.",
          )}
          action={translate('Annuler le transfert')}
          success={translate('Transfert {n} annulé.', { n })}
          onConfirm={(reason) => transfersApi.cancel(transferId, reason)}
          onClose={closeDialog}
        />
      )}
    </>
  );
}
