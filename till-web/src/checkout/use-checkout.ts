import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { cafeApi } from '../api/calls/cafe-api.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { Sale, TenderRequest } from '../api/records/sales.ts';
import { ApiError } from '../api/request.ts';
import { announce } from '../base/window-events.ts';
import { amountWithUnit } from '../format/locale.ts';
import { translate } from '../language/translate.ts';
import { errorMessage } from '../refusals/error-text.ts';
import { InputProblem } from '../ui/sending/input-problem.ts';
import { recordedEarlier } from '../ui/sending/recorded-earlier.ts';
import { useRequestWithId } from '../ui/sending/request-with-id.ts';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { useIsShown } from '../ui/use-is-shown.ts';
import { useChangedTotal } from './changed-total.ts';
import { checkoutRequest } from './checkout-request.ts';
import type { PaymentDialogProps } from './payment-props.ts';
import type { PaymentEntry, tipOf } from './payment-state.ts';
import type { usePoints } from './use-points.ts';

interface Offer {
  /** `null` while the payment is not complete. */
  tenders: readonly TenderRequest[] | null;
  creditCustomerId: PaymentEntry['creditCustomerId'];
  tip: ReturnType<typeof tipOf>;
  points: ReturnType<typeof usePoints>;
}

/** Books the payment, once, and asks a manager on the way when the till wants that for the points. */
export function useCheckout(props: PaymentDialogProps, { tenders, creditCustomerId, tip, points }: Offer) {
  const { ticketKey, loyaltyCustomerId, cafe, onPaid } = props;
  // The same ids on every attempt: a sale whose answer got lost is not booked again.
  const repeated = useRequestWithId(['checkoutId', 'requestId'], ticketKey);
  const ids = repeated.ids();
  const changedTotal = useChangedTotal(props.total, props.onTotalOutdated);
  const toldOfEarlierSale = useRef(false);
  const isShown = useIsShown();
  const pointsAmount = tenders?.find((tender) => tender.method === 'loyalty')?.amount;

  const checkout = useSubmit(
    async () => {
      if (!tenders) return false;
      const request = checkoutRequest({
        ids,
        ticket: props,
        tenders,
        creditCustomerId,
        tip,
        approval: points.approval,
      });
      await repeated.send({
        request,
        post: (cafe ? cafeApi : tillApi).checkout,
        recordedAt: ({ sale }) => sale.postedAt,
        onRecorded(answer, beforeChanges) {
          // Whoever has gone to another page finds the ticket as it was, and is told there that it is paid.
          if (!isShown()) return false;
          if (!beforeChanges) changedTotal.onBooked(answer.sale.total);
          if (!beforeChanges || toldOfEarlierSale.current) return onPaid(answer);
          toldOfEarlierSale.current = true;
          throw new InputProblem(earlierSaleText(answer.sale));
        },
      });
    },
    { onRefused },
  );

  function onRefused(error: unknown): string | null | undefined {
    if (!(error instanceof ApiError)) return undefined;
    changedTotal.onRefused(error);
    switch (error.code) {
      case 'approval_required':
        if (!loyaltyCustomerId || pointsAmount === undefined) return undefined;
        ask(pointsAmount);
        return null;
      case 'approval_invalid':
        // Perhaps it has expired: the next attempt asks for a new one.
        points.setApproval(null);
        return undefined;
      case 'cafe_order_revision_conflict':
        if (cafe?.kind === 'addition') announce('kavru:cafe-addition-stale');
        // A colleague has changed the order: the next attempt pays what it is now.
        else props.onTotalOutdated?.();
        return undefined;
      case 'server_unreachable':
        return `${errorMessage(error)} ${translate(
          "La vente n'est pas perdue : réessayez, elle ne sera enregistrée qu'une fois.",
        )}`;
      default:
        return undefined;
    }
  }

  const { ask, ...approval } = usePointsApproval(points, ids.checkoutId, loyaltyCustomerId, checkout.submit);
  return { ...checkout, refusal: changedTotal.explain(checkout.refusal), approval };
}

function usePointsApproval(
  points: Offer['points'],
  checkoutId: string,
  customerId: string | null,
  send: () => void,
) {
  /** The amount in points that waits for a manager. */
  const [awaiting, setAwaiting] = useState<string | null>(null);

  // A manager's word is used at once.
  const sendApproved = useEffectEvent(send);
  useEffect(() => {
    if (points.approval) sendApproved();
  }, [points.approval]);

  return {
    ask: setAwaiting,
    /** What a manager is asked to approve, while they are. */
    approvalSubject:
      awaiting !== null && customerId !== null ? { checkoutId, customerId, amount: awaiting } : null,
    approve(approvalId: string, approverName: string) {
      if (awaiting !== null) points.setApproval({ approvalId, approverName, amount: awaiting });
      setAwaiting(null);
    },
    cancelApproval: () => setAwaiting(null),
  };
}

/** The first attempt had reached the engine after all; what the cashier changed afterwards is not in it. */
function earlierSaleText({ total }: Sale): string {
  return `${recordedEarlier(amountWithUnit(total))} ${translate('Validez pour voir le reçu, et réglez la différence à part.')}`;
}
