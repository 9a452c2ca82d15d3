import { tillApi } from '../api/calls/till-api.ts';
import type { LedgerEntry } from '../api/records/customers.ts';
import { amountWithUnit, useLocale } from '../format/locale.ts';
import { toMinorUnits } from '../format/money.ts';
import { useSession } from '../shell/session.ts';
import { recordedEarlier } from '../ui/sending/recorded-earlier.ts';
import { useRequestWithoutId } from '../ui/sending/request-without-id.ts';
import { useToast } from '../ui/toasts.tsx';

export interface Booking {
  kind: LedgerEntry['kind'];
  /** As it was typed. */
  amount: string;
  post: () => Promise<unknown>;
  /** The words of the toast. */
  success: string;
}

/**
 * Sends a repayment or a correction. An entry whose answer got lost is named in its place. Answers `false` when another
 * amount was typed meanwhile: that one is not booked, and stays in the form.
 */
export function useLedgerBooking(
  customerId: string,
  form: 'repayment' | 'correction',
): (booking: Booking) => Promise<unknown> {
  const { staffId } = useSession().me.staff;
  const { scale } = useLocale();
  const toast = useToast();
  const request = useRequestWithoutId(`${form} ${customerId}`);

  return ({ kind, amount, post, success }) =>
    request.send({
      list: async () =>
        (await tillApi.ledger(customerId)).entries.map((entry) => ({
          id: entry.entryId,
          mark: `${entry.kind} ${entry.staffId}`,
          entry,
        })),
      mark: `${kind} ${staffId}`,
      post: () => post().then(() => toast(success)),
      onFound({ entry }) {
        const asTyped =
          entry.kind === kind && toMinorUnits(entry.amount, scale) === toMinorUnits(amount, scale);
        toast(recordedEarlier(amountWithUnit(entry.amount)), asTyped ? 'ok' : 'bad');
        return asTyped;
      },
    });
}
