/*
 * Holds the state of one payment and sends it. What the cashier enters goes through useEntry,
 * paymentState works out from it what is covered and what is left, and the resulting tenders go
 * into a checkout request once they are complete. A divided bill replaces those tenders with the
 * shares that its guests paid. A refusal either becomes a text or starts another step, such as a
 * manager's approval of points, after which the payment is sent again by itself. The ids stay the
 * same through all of this.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { cafeApi } from '../api/cafe-api.ts';
import { errorMessage } from '../api/error-text.ts';
import type { Sale, TenderRequest } from '../api/records/sales.ts';
import { ApiError } from '../api/request.ts';
import { tillApi } from '../api/till-api.ts';
import { currencyUnit, useLocale } from '../format/locale.ts';
import { formatDecimal, toMinorUnits } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import type { PaymentDialogProps, ShownMethod } from '../selling/neighbours.ts';
import { useApiData } from '../shell/api-data.ts';
import { useSession } from '../shell/session.ts';
import { announce } from '../shell/window-events.ts';
import { useRepeatedRequest } from '../ui/repeated-request.ts';
import { useSubmit } from '../ui/use-submit.ts';
import { useChangedTotal } from './changed-total.ts';
import { checkoutRequest } from './checkout-request.ts';
import {
  newEntry,
  type PaymentEntry,
  type PaymentTerms,
  paymentState,
  tendersOf,
  tipOf,
  withoutParts,
  withPart,
} from './payment-state.ts';
import type { PartMethod, PaymentPart, SingleMethod } from './tenders.ts';
import { usePoints } from './use-points.ts';

const SHOWN_METHODS: Record<SingleMethod, ShownMethod> = {
  cash: 'cash',
  external_terminal: 'card',
  credit: 'credit',
  cheque: 'cheque',
  bank_transfer: 'transfer',
  mobile_money: 'mobile',
};

/** The bill of a table that its guests pay one after the other. */
interface Division {
  /** `null` while a share is left to pay. */
  tenders: readonly TenderRequest[] | null;
}

export type Payment = ReturnType<typeof usePayment>;

/** One payment from the opened dialog to the booked sale; the components beside this file only draw it. */
export function usePayment(props: PaymentDialogProps) {
  const { ticketKey, priceCustomerId, loyaltyCustomerId, cafe, onPaid, onMethodChange } = props;
  const { me } = useSession();
  const { scale } = useLocale();
  // The same ids on every attempt: a sale whose answer got lost is not booked again.
  const repeated = useRepeatedRequest(['checkoutId', 'requestId'], ticketKey);
  // Used both in the request and in the subject of an approval, so that a manager approves the
  // very checkout that is then sent.
  const ids = repeated.ids();
  const changedTotal = useChangedTotal(props.total, props.onTotalOutdated);
  // What was refused is no longer what is on the screen.
  const { entry, ...changes } = useEntry(priceCustomerId, scale, () => checkout.refuse(null));
  // Null means an ordinary payment. A division whose tenders are null is under way but not fully
  // paid, and the payment isn't ready.
  const [division, setDivision] = useState<Division | null>(null);
  /** The amount in points that waits for a manager. */
  const [awaiting, setAwaiting] = useState<string | null>(null);
  // A ref, as nothing on the screen depends on it: it only lets the next attempt pass once the
  // cashier has been told.
  const toldOfEarlierSale = useRef(false);

  const points = usePoints(loyaltyCustomerId, scale);
  const terms: PaymentTerms = {
    total: toMinorUnits(props.total, scale),
    scale,
    tipsTaken: me.tips?.enabled === true,
    points: points.terms,
  };
  const state = paymentState(entry, terms);
  const customers = useCreditCustomers(state.usesCredit, priceCustomerId);
  // Null blocks the payment: ready is false and a submit ends without a request. A division takes
  // precedence over whatever the entry holds.
  const tenders = division ? division.tenders : state.complete ? tendersOf(entry, state, terms) : null;
  // Kept as the exact text of the tender, since checkoutRequest attaches an approval only if its
  // amount equals that text.
  const pointsAmount = tenders?.find((tender) => tender.method === 'loyalty')?.amount;

  const checkout = useSubmit(
    async () => {
      if (!tenders) return false;
      // Built at the moment of sending, from the values of the latest render. A divided bill
      // carries no tip here, because the tip is worked out from the entry, which the shares have
      // replaced.
      const request = checkoutRequest({
        ids,
        ticket: props,
        tenders,
        creditCustomerId: entry.creditCustomerId,
        tip: division ? undefined : tipOf(state, scale),
        approval: points.approval,
      });
      await repeated.send({
        request,
        post: (cafe ? cafeApi : tillApi).checkout,
        recordedAt: ({ sale }) => sale.postedAt,
        // An answer can be about an earlier attempt, booked before the cashier changed something.
        // The first time, the dialog stays open and says which total was booked; the next submit
        // finds the flag set and goes on to onPaid. Without the flag the same message would come
        // back on each attempt.
        onRecorded(answer, beforeChanges) {
          if (!beforeChanges || toldOfEarlierSale.current) return onPaid(answer);
          toldOfEarlierSale.current = true;
          checkout.refuse(earlierSaleText(answer.sale));
          return false;
        },
      });
    },
    { onRefused },
  );

  // Only an unreachable server gets a text of its own here. Null is returned where the manager's
  // approval takes over from a message, undefined where this function has nothing to add.
  function onRefused(error: unknown): string | null | undefined {
    if (!(error instanceof ApiError)) return undefined;
    changedTotal.onRefused(error);
    switch (error.code) {
      case 'approval_required':
        // An approval needs a loyalty customer and a points tender to refer to; without either
        // there is nothing to put before a manager.
        if (!loyaltyCustomerId || pointsAmount === undefined) return undefined;
        setAwaiting(pointsAmount);
        return null;
      case 'approval_invalid':
        // Perhaps it has expired: the next attempt asks for a new one.
        points.setApproval(null);
        return undefined;
      case 'cafe_order_revision_conflict':
        // Only an addition is based on a revision that the selling screen holds, so only then is
        // it told that its copy is stale.
        if (cafe?.kind === 'addition') announce('kavru:cafe-addition-stale');
        return undefined;
      case 'server_unreachable':
        return `${errorMessage(error)} ${translate(
          "La vente n'est pas perdue : réessayez, elle ne sera enregistrée qu'une fois.",
        )}`;
      default:
        return undefined;
    }
  }

  // A manager's word is used at once.
  const sendApproved = useEffectEvent(checkout.submit);
  // Setting the approval causes a render, and only after it does submit see the approval and put
  // its id into the request. Sending straight from approve would use the old values. Clearing the
  // approval runs this effect too, hence the check.
  useEffect(() => {
    if (points.approval) sendApproved();
  }, [points.approval]);

  // A split payment has no single method and reports null. The effect reports once on opening and
  // then on each change of method; a new onMethodChange function alone doesn't trigger it.
  const shownMethod = entry.parts ? null : SHOWN_METHODS[entry.method];
  const reportMethod = useEffectEvent((method: ShownMethod | null) => onMethodChange?.(method));
  useEffect(() => reportMethod(shownMethod), [shownMethod]);

  async function addLoyaltyPart(): Promise<void> {
    if (state.points) return;
    checkout.refuse(null);
    // The amount left can be negative when more was entered than is due, so points are prepared
    // for 0n at least. Null means that no part is to be added.
    const amount = await points.prepare(state.left > 0n ? state.left : 0n, checkout.refuse);
    if (amount !== null) changes.addPart('loyalty', amount);
  }

  return {
    me,
    terms,
    entry,
    state,
    ...changes,
    // The new part starts with whatever is still open: with 5000n due and 2000n covered, it is
    // filled with 3000n.
    addPaymentPart: (method: PartMethod) => changes.addPart(method, state.left),

    division,
    // Both directions drop the parts of a split, so that parts and shares are never combined.
    // Starting a division also blocks the payment until setShares hands over the tenders.
    divide(divided: boolean) {
      setDivision(divided ? { tenders: null } : null);
      changes.cancelSplit();
    },
    setShares: (paid: readonly TenderRequest[] | null) => setDivision({ tenders: paid }),

    points,
    addLoyaltyPart,
    /** What a manager is asked to approve, while they are. */
    approvalSubject:
      awaiting !== null && loyaltyCustomerId !== null
        ? { checkoutId: ids.checkoutId, customerId: loyaltyCustomerId, amount: awaiting }
        : null,
    // The approval is tied to the amount that was refused, not to the current entry: if the points
    // change afterwards, checkoutRequest leaves the approval out.
    approve(approvalId: string, approverName: string) {
      if (awaiting !== null) points.setApproval({ approvalId, approverName, amount: awaiting });
      setAwaiting(null);
    },
    cancelApproval: () => setAwaiting(null),

    customers,
    ready: tenders !== null,
    busy: checkout.busy,
    refusal:
      changedTotal.explain(checkout.refusal) ??
      (customers.error === undefined ? null : errorMessage(customers.error)),
    submit: checkout.submit,
  };
}

/** The first attempt had reached the engine after all; what the cashier changed afterwards is not in it. */
function earlierSaleText({ total }: Sale): string {
  return translate(
    'Cette vente était déjà enregistrée avant vos changements ({amount} {currency}). Validez pour voir son reçu, et réglez la différence à part.',
    { amount: formatDecimal(total), currency: currencyUnit() },
  );
}

/** What the cashier types and chooses. */
function useEntry(priceCustomerId: string | null, scale: number, onChange: () => void) {
  const [entry, store] = useState(() => newEntry(priceCustomerId));
  // Changes are functions of the latest entry, so several in a row, or one after a wait as in
  // addLoyaltyPart, don't overwrite each other. Each also clears the refusal.
  const setEntry = (changed: (now: PaymentEntry) => PaymentEntry) => {
    store(changed);
    onChange();
  };
  // Without a split the entry comes back as it is, so a late change to a part can't start one.
  const changeParts = (changed: (parts: readonly PaymentPart[]) => PaymentPart[]) =>
    setEntry((now) => (now.parts ? { ...now, parts: changed(now.parts) } : now));
  return {
    entry,
    change: (changed: Partial<PaymentEntry>) => setEntry((now) => ({ ...now, ...changed })),
    addPart: (method: PartMethod, amount: bigint) => setEntry((now) => withPart(now, method, amount, scale)),
    changePart: (key: string, changed: Partial<PaymentPart>) =>
      changeParts((parts) => parts.map((part) => (part.key === key ? { ...part, ...changed } : part))),
    removePart: (key: string) => changeParts((parts) => parts.filter((part) => part.key !== key)),
    cancelSplit: () => setEntry(withoutParts),
  };
}

/** Who can buy on credit: loaded once, when the first payment needs it. */
function useCreditCustomers(needed: boolean, priceCustomerId: string | null) {
  const [wanted, setWanted] = useState(needed);
  // Setting state while rendering makes React render again at once. It happens a single time, as
  // wanted never turns back: switching to cash and back to credit keeps the loaded list.
  if (needed && !wanted) setWanted(true);
  const { data, error, reload } = useApiData(
    async () => (wanted ? tillApi.customers() : undefined),
    [wanted],
  );
  // The prices of one customer's group are not for another one's account.
  const offered = priceCustomerId ? data?.filter((one) => one.customerId === priceCustomerId) : data;
  return { offered, error, reload };
}
