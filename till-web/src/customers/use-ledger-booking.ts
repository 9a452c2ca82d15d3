import type { LedgerEntry } from '../api/records/customers.ts';
import { amountWithUnit } from '../format/locale.ts';
import { recordedEarlier } from '../ui/sending/recorded-earlier.ts';
import { useRepeatableRequest } from '../ui/sending/repeatable-request.ts';
import { useToast } from '../ui/toasts.tsx';

export interface Booking {
  post: (requestId: string) => Promise<LedgerEntry>;
  /** The words of the toast. */
  success: string;
}

/**
 * Sends a repayment or a correction. An entry whose answer got lost is named in its place. Answers `false` when
 * something else was typed meanwhile: that is not booked, and stays in the form.
 */
export function useLedgerBooking(
  customerId: string,
  form: 'repayment' | 'correction',
): (booking: Booking) => Promise<unknown> {
  const toast = useToast();
  const request = useRepeatableRequest(`${form} ${customerId}`);

  return ({ post, success }) =>
    request.send(
      async (requestId) => {
        const entry = await post(requestId);
        toast(success);
        return entry;
      },
      ({ amount }, { isSame }) => {
        toast(recordedEarlier(amountWithUnit(amount)), isSame ? 'ok' : 'bad');
        return isSame;
      },
    );
}
