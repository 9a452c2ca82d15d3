import { useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import type { CafeRefundAnswer, CafeRefundRequest, OrderDetail } from '../../api/records/cafe.ts';
import { announce } from '../../base/window-events.ts';
import { currencyUnit } from '../../format/locale.ts';
import { formatDecimal } from '../../format/money.ts';
import { orderNumberText } from '../../kitchen-ticket/kitchen-labels.ts';
import { translate } from '../../language/translate.ts';
import { CreditNoteDialog } from '../../receipts/credit-note.tsx';
import { useRefund } from '../../returns/use-refund.ts';
import { ApprovalDialog } from '../../staff/approval-dialog.tsx';
import { Button } from '../../ui/buttons/button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { Alert } from '../../ui/notices.tsx';
import { useRequestWithId } from '../../ui/sending/request-with-id.ts';
import { useToast } from '../../ui/toasts.tsx';
import { ifChanged } from './changed-order.ts';
import { RefundForm } from './refund-form.tsx';
import { EMPTY_REFUND, linesOnOffer, refundRequest } from './refund-request.ts';

const WIDTH = 520;
/** Questions come and go below the counted lines. */
const HEIGHT = 720;

/** Gives a paid order back, whole or in part, and ends with its credit note. */
export function RefundOrderDialog({ orderId, onClose }: { orderId: string; onClose: () => void }) {
  const { data: detail, error, reload } = useApiData(() => cafeApi.order(orderId), [orderId]);
  const [done, setDone] = useState<CafeRefundAnswer | null>(null);
  if (done) {
    const { returnId } = done.return;
    return (
      <CreditNoteDialog
        returnId={returnId}
        note={done.creditNote}
        notice={refundText(done)}
        onClose={onClose}
      />
    );
  }
  if (detail) return <LoadedRefund detail={detail} onStale={reload} onRefunded={setDone} onClose={onClose} />;
  return (
    <Modal title={translate('Rembourser')} width={WIDTH} height={HEIGHT} onClose={onClose}>
      <LoadState data={detail} error={error} />
    </Modal>
  );
}

/** What is not handed out went back onto the customer's account. */
function refundText({ return: posted }: CafeRefundAnswer): string {
  return translate('Remboursement enregistré — {amount} {currency} à rendre', {
    amount: formatDecimal(posted.refundCash ?? posted.refundTotal),
    currency: currencyUnit(),
  });
}

function LoadedRefund({
  detail,
  onStale,
  onRefunded,
  onClose,
}: {
  detail: OrderDetail;
  /** The order may have been changed since it was read. */
  onStale: () => void;
  onRefunded: (answer: CafeRefundAnswer) => void;
  onClose: () => void;
}) {
  const { orderId } = detail.order;
  const toast = useToast();
  const [draft, setDraft] = useState(EMPTY_REFUND);
  const repeated = useRequestWithId(['requestId']);
  // After a lost answer a changed request is refused, by its id or by its revision: nothing is refunded twice.
  const refund = useRefund(
    async (sent: CafeRefundRequest & { approvalId?: string }) => {
      const answer = await cafeApi.refund(orderId, sent);
      announce('kavru:print-jobs');
      toast(refundText(answer));
      onRefunded(answer);
    },
    { onRefused: ifChanged(onStale) },
  );
  const request = refundRequest(detail, draft);
  const refundable = linesOnOffer(detail, draft.saleId).lines.length > 0;

  return (
    <Modal
      title={translate('Rembourser la commande N° {n}', { n: orderNumberText(detail.order) })}
      width={WIDTH}
      height={HEIGHT}
      onClose={() => !refund.busy && onClose()}
      footer={
        refundable && (
          <>
            {refund.refusal && <Alert className="w-full">{refund.refusal}</Alert>}
            <Button
              variant="danger"
              size="xl"
              className="w-full"
              loading={refund.busy}
              disabled={request === null}
              onClick={() =>
                request && refund.request({ ...request, ...repeated.ids([draft.saleId, draft.prepared]) })
              }
            >
              {refund.mayRefund ? translate('Rembourser') : translate('Demander la validation')}
            </Button>
          </>
        )
      }
    >
      {refundable ? (
        <RefundForm
          detail={detail}
          draft={draft}
          change={(changes) => setDraft((now) => ({ ...now, ...changes }))}
        />
      ) : (
        <Alert tone="neutral">
          {translate('Rien à rembourser : cette commande a déjà été remboursée en entier ou annulée.')}
        </Alert>
      )}
      {refund.asked && (
        <ApprovalDialog
          kind="cafe_refund"
          orderId={orderId}
          request={refund.asked}
          onClose={() => {
            refund.cancelApproval();
            onStale();
          }}
          onApproved={refund.approve}
        />
      )}
    </Modal>
  );
}
