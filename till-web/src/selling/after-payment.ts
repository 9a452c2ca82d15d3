import { useState } from 'react';
import type { CheckoutAnswer } from '../api/records/sales.ts';
import { useSession } from '../api/session.ts';
import { navigate } from '../base/hash-route.ts';
import { forgetStoredTicket } from '../base/storage.ts';
import { announce } from '../base/window-events.ts';
import type { PaidTicket } from '../checkout/payment-props.ts';
import { currencyUnit } from '../format/locale.ts';
import { formatDecimal } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { useToast } from '../ui/toasts.tsx';
import { useIsShown } from '../ui/use-is-shown.ts';
import type { CafeController, PickupPayment } from './cafe/cafe-controller.ts';
import { forgetOrderSession } from './cafe/stored-order.ts';
import type { ArticleEntry } from './use-article-entry.ts';
import type { SellingData } from './use-selling-data.ts';

export interface AfterPaymentInputs {
  cafe: CafeController;
  data: SellingData;
  entry: ArticleEntry;
  /** The order that is being paid, where the kitchen already had one. */
  order: PickupPayment['payment'] | undefined;
  /** Takes the ticket away, with whatever was being asked about it. */
  closeTicket: () => void;
  focusSearch: () => void;
}

/** From the payment to the next customer: the screen after the sale, and then the floor if it was a table's. */
export function useAfterPayment(till: AfterPaymentInputs) {
  const { cafe, data, entry, order, closeTicket, focusSearch } = till;
  const toast = useToast();
  const floor = useWayToFloor();
  const [result, setResult] = useState<PaidTicket | null>(null);

  function onPaid(answer: PaidTicket): void {
    if (order && cafe.table) floor.returnLater();
    closeTicket();
    setResult(answer);
    // Stock went down, and dishes may have run out.
    void data.reloadCatalogue();
    cafe.reloadMenu();
    cafe.reloadOrders();
    if (order || answer.order) announce('kavru:print-jobs');
    toast(paidText(answer, order?.orderNumber));
  }

  /** What was scanned over the last sale is the first article of the next one. */
  function nextSale(scanned = ''): void {
    setResult(null);
    if (floor.returnNow()) return;
    focusSearch();
    // Also without a scan: what was looked for in vain would hide the goods from the next customer.
    entry.setSearch(scanned);
    void entry.lookupSearchCode(scanned);
  }

  return { result, onPaid, nextSale, leaveTable: floor.leave };
}

function paidText(
  { sale }: CheckoutAnswer,
  orderNumber: PickupPayment['payment']['orderNumber'] | undefined,
): string {
  const paid = { amount: formatDecimal(sale.total), currency: currencyUnit() };
  return orderNumber === undefined
    ? translate('Vente enregistrée — {amount} {currency}', paid)
    : translate('Commande N° {n} encaissée — {amount} {currency}', { n: orderNumber, ...paid });
}

/** At a table, the floor is the place to go back to after a sale. */
function useWayToFloor() {
  const { me, logout } = useSession();
  const isShown = useIsShown();
  const [returning, setReturning] = useState(false);

  function leave(): void {
    forgetStoredTicket();
    forgetOrderSession();
    // Whoever went to another page before the kitchen had answered stays there.
    if (isShown()) navigate('/salle');
    if (me.restaurant?.logoutAfterSend) void logout();
  }

  return {
    leave,
    returnLater: () => setReturning(true),
    /** Whether there was a table to return to. */
    returnNow(): boolean {
      setReturning(false);
      if (returning) leave();
      return returning;
    },
  };
}
