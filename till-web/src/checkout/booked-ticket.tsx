import { useState } from 'react';
import { tillApi } from '../api/calls/till-api.ts';
import type { CheckoutAnswer } from '../api/records/sales.ts';
import { currencyUnit } from '../format/locale.ts';
import { formatDecimal } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Modal } from '../ui/dialogs/dialogs.tsx';
import { Alert } from '../ui/notices.tsx';
import { useQuietQuestion } from '../ui/sending/quiet-question.ts';
import { markAnswered, unansweredIds } from '../ui/sending/request-with-id.ts';
import { forgetSplit, keptSplit } from './bill-split/kept-parts.ts';
import type { PaidTicket } from './payment-props.ts';

/**
 * Whether a payment of the ticket that got no answer was booked; `onPaid` then has the sale. Fails while the engine cannot
 * tell. To be asked before the ticket goes any other way: nobody would ask about it afterwards, and it would be paid again.
 */
export async function wasPaidUnheard(
  ticketKey: string,
  onPaid: (answer: PaidTicket) => void,
): Promise<boolean> {
  const checkoutId = unansweredIds(ticketKey)?.checkoutId;
  const booked = checkoutId && (await tillApi.bookedCheckout(checkoutId)).booked;
  if (!booked) return false;
  onPaid(heardLate(ticketKey, booked));
  return true;
}

function heardLate(ticketKey: string, booked: CheckoutAnswer): PaidTicket {
  const changeHandedOver = keptSplit(ticketKey, 0n) !== null;
  markAnswered(ticketKey);
  forgetSplit(ticketKey);
  return { ...booked, changeHandedOver };
}

/**
 * A ticket whose payment was sent and never answered looks unpaid. Drawn anew after a reload and after each payment
 * dialog, this asks the engine until it answers, and says so when the sale is booked.
 */
export function BookedTicketNotice({
  ticketKey,
  onPaid,
}: {
  ticketKey: string;
  onPaid: (answer: PaidTicket) => void;
}) {
  const [checkoutId] = useState(() => unansweredIds(ticketKey)?.checkoutId ?? null);
  const { answer } = useQuietQuestion(checkoutId, () => tillApi.bookedCheckout(checkoutId!), { quietMs: 0 });
  const booked = answer?.booked;
  if (!booked) return null;

  return (
    <Modal
      title={translate('Ticket déjà encaissé')}
      footer={
        <Button variant="primary" size="touch" onClick={() => onPaid(heardLate(ticketKey, booked))}>
          {translate('Voir le reçu')}
        </Button>
      }
    >
      <Alert tone="warn" className="text-base">
        {translate(
          "Cette vente est enregistrée ({amount} {currency}) : ne l'encaissez pas une seconde fois. Ce qui a été changé depuis n'y figure pas.",
          { amount: formatDecimal(booked.sale.total), currency: currencyUnit() },
        )}
      </Alert>
    </Modal>
  );
}
