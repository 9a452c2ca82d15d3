import { useState } from 'react';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import type { ListedOrder } from '../../api/records/cafe.ts';
import { announce } from '../../base/window-events.ts';
import { orderNumberText } from '../../kitchen-ticket/kitchen-labels.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { Alert } from '../../ui/notices.tsx';
import { useRequestWithId } from '../../ui/sending/request-with-id.ts';
import { useSubmit } from '../../ui/sending/use-submit.ts';
import { ifChanged } from './changed-order.ts';
import { ReasonField } from './reason-field.tsx';

/** Gives up an order that nobody paid. */
export function CancelOrderDialog({
  order,
  onStale,
  onCancelled,
  onClose,
}: {
  order: ListedOrder;
  /** The order has been changed: the next attempt must name its newest revision. */
  onStale: () => void;
  onCancelled: (() => void) | undefined;
  onClose: () => void;
}) {
  const n = orderNumberText(order);
  const [reason, setReason] = useState('');
  const repeated = useRequestWithId(['requestId']);
  const { busy, refusal, submit } = useSubmit(
    async () => {
      const request = { ...repeated.ids(), reason: reason.trim(), baseRevision: order.currentRevision };
      await cafeApi.cancel(order.orderId, request);
      announce('kavru:print-jobs');
    },
    {
      success: translate('Commande N° {n} annulée', { n }),
      onRefused: ifChanged(onStale),
      onDone() {
        onCancelled?.();
        onClose();
      },
    },
  );
  return (
    <Modal
      title={translate('Annuler la commande N° {n}', { n })}
      width={420}
      onClose={() => !busy && onClose()}
    >
      <div className="grid gap-4">
        <p className="text-ink-soft">
          {translate(
            "La cuisine est prévenue (ticket ANNULÉ) si elle a déjà reçu la commande. Rien n'a été encaissé.",
          )}
        </p>
        <ReasonField
          autoFocus
          label={translate('Motif')}
          placeholder={translate('Client parti, erreur de saisie…')}
          value={reason}
          onChange={setReason}
        />
        {refusal && <Alert>{refusal}</Alert>}
        <Button variant="danger" size="xl" loading={busy} disabled={reason.trim() === ''} onClick={submit}>
          {translate('Annuler la commande')}
        </Button>
      </div>
    </Modal>
  );
}
