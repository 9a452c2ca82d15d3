import { useEffect, useEffectEvent, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { DisplayMethod } from '../api/records/customer-display.ts';
import type { TenderRequest } from '../api/records/sales.ts';
import { useSession } from '../api/session.ts';
import { useLocale } from '../format/locale.ts';
import { toMinorUnits } from '../format/money.ts';
import { errorMessage } from '../refusals/error-text.ts';
import { forgetSplit, keptSplit, onSplitElsewhere } from './bill-split/kept-parts.ts';
import { type PaymentDialogProps, SHOWN_METHODS } from './payment-props.ts';
import {
  newEntry,
  type PaymentEntry,
  type PaymentTerms,
  paymentState,
  tendersOf,
  tipOf,
  withCustomer,
  withoutParts,
  withPart,
} from './payment-state.ts';
import type { PartMethod, PaymentPart } from './tenders/tenders.ts';
import { useCheckout } from './use-checkout.ts';
import { usePoints } from './use-points.ts';

/** The bill of a table that its guests pay one after the other. */
interface Division {
  /** `null` while a share is left to pay. */
  tenders: readonly TenderRequest[] | null;
}

export type Payment = ReturnType<typeof usePayment>;

/** One payment from the opened dialog to the booked sale; the components beside this file only draw it. */
export function usePayment(props: PaymentDialogProps) {
  const { priceCustomerId, loyaltyCustomerId, ticketCustomerId, onMethodChange } = props;
  const { me } = useSession();
  const { scale } = useLocale();
  // What was refused is no longer what is on the screen.
  const { entry, ...changes } = useEntry(priceCustomerId ?? ticketCustomerId ?? null, scale, () =>
    checkout.refuse(null),
  );
  // Also away from its table: what guests have paid of a bill is not asked for again.
  const begun = () => (keptSplit(props.ticketKey, 0n) ? { tenders: null } : null);
  const [division, setDivision] = useState<Division | null>(begun);
  const followOthers = useEffectEvent(() => setDivision((shown) => shown ?? begun()));
  useEffect(() => onSplitElsewhere(followOthers), []);

  const points = usePoints(loyaltyCustomerId, scale);
  const terms: PaymentTerms = {
    total: toMinorUnits(props.total, scale),
    scale,
    tipsTaken: me.tips?.enabled === true,
    points: points.terms,
  };
  const state = paymentState(entry, terms);
  const customers = useCreditCustomers(state.usesCredit, priceCustomerId);
  // Whoever has asked for points does not mean to take the whole in cash.
  const complete = state.complete && !points.busy;
  const tenders = division ? division.tenders : complete ? tendersOf(entry, state, terms) : null;
  const onPaid: typeof props.onPaid = (answer) => {
    forgetSplit(props.ticketKey);
    props.onPaid({ ...answer, changeHandedOver: division !== null });
  };
  const checkout = useCheckout(
    { ...props, onPaid },
    {
      tenders,
      creditCustomerId: entry.creditCustomerId,
      tip: division ? undefined : tipOf(state, scale),
      points,
    },
  );

  const shownMethod = entry.parts ? null : SHOWN_METHODS[entry.method];
  const reportMethod = useEffectEvent((method: DisplayMethod | null) => onMethodChange?.(method));
  useEffect(() => reportMethod(shownMethod), [shownMethod]);

  async function addLoyaltyPart(): Promise<void> {
    if (state.points) return;
    checkout.refuse(null);
    const amount = await points.prepare(state.left > 0n ? state.left : 0n, checkout.refuse);
    if (amount !== null) changes.addPart('loyalty', amount);
  }

  return {
    me,
    terms,
    entry,
    state,
    ...changes,
    addPaymentPart: (method: PartMethod) => changes.addPart(method, state.left),

    division,
    divide(divided: boolean) {
      setDivision(divided ? { tenders: null } : null);
      changes.cancelSplit();
    },
    setShares: (paid: readonly TenderRequest[] | null) => setDivision({ tenders: paid }),

    points,
    addLoyaltyPart,
    ...checkout.approval,

    customers,
    ready: tenders !== null,
    busy: checkout.busy,
    refusal: checkout.refusal ?? (customers.error === undefined ? null : errorMessage(customers.error)),
    submit: checkout.submit,
  };
}

/** What the cashier types and chooses. */
function useEntry(customerId: string | null, scale: number, onChange: () => void) {
  const [entry, store] = useState(() => newEntry(customerId));
  const [customerBefore, setCustomerBefore] = useState(customerId);
  if (customerBefore !== customerId) {
    setCustomerBefore(customerId);
    store(withCustomer(entry, customerBefore, customerId));
  }
  const setEntry = (changed: (now: PaymentEntry) => PaymentEntry) => {
    store(changed);
    onChange();
  };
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
  if (needed && !wanted) setWanted(true);
  const { data, error, reload } = useApiData(
    async () => (wanted ? tillApi.customers() : undefined),
    [wanted],
  );
  // The prices of one customer's group are not for another one's account.
  const offered = priceCustomerId ? data?.filter((one) => one.customerId === priceCustomerId) : data;
  return { offered, error, reload };
}
