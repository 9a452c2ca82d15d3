import { useRef } from 'react';
import type { LedgerEntry } from '../api/records/customers.ts';
import { isRefusal } from '../api/request.ts';
import { tillApi } from '../api/till-api.ts';
import { useLocale } from '../format/locale.ts';
import { formatDecimal, toMinorUnits } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { useSession } from '../shell/session.ts';
import { useToast } from '../ui/toasts.tsx';
import { keepUnansweredEntry, type UnansweredEntry, unansweredEntry } from './unanswered-entries.ts';

export interface Booking {
  kind: LedgerEntry['kind'];
  /** As it was typed. */
  amount: string;
  post: () => Promise<unknown>;
  /** The words of the toast. */
  success: string;
}

/**
 * Repayments and corrections carry no id by which the till would know them again. So after a lost answer the carnet
 * itself is asked: if the entry stands there, it is named, and nothing is sent a second time. Answers
 * `false` when another amount was typed meanwhile: that one is not booked, and stays in the form.
 */
export function useLedgerBooking(
  customerId: string,
  form: 'repayment' | 'correction',
): (booking: Booking) => Promise<boolean> {
  const { staffId } = useSession().me.staff;
  const { scale, unit } = useLocale();
  const toast = useToast();
  const subject = `${form} ${customerId}`;
  // A form that stays open with its typing remembers for however long that is.
  const unanswered = useRef<UnansweredEntry | null>(null);

  function remember(entry: UnansweredEntry | null): void {
    unanswered.current = entry;
    keepUnansweredEntry(subject, entry);
  }

  return async ({ kind, amount, post, success }) => {
    const { entries } = await tillApi.ledger(customerId);
    const lost = unanswered.current ?? unansweredEntry(subject);
    const booked = entries.find(
      (entry) =>
        entry.kind === lost?.kind &&
        entry.staffId === lost.staffId &&
        !lost.entriesBefore.includes(entry.entryId),
    );
    if (booked) {
      remember(null);
      const asTyped =
        booked.kind === kind && toMinorUnits(booked.amount, scale) === toMinorUnits(amount, scale);
      const values = { amount: formatDecimal(booked.amount), currency: unit };
      const text = translate(
        "Déjà enregistré au carnet : {amount} {currency}. Rien de plus n'a été ajouté.",
        values,
      );
      toast(text, asTyped ? 'ok' : 'bad');
      return asTyped;
    }

    remember({ kind, staffId, entriesBefore: entries.map(({ entryId }) => entryId), sentAt: Date.now() });
    await post().catch((error: unknown) => {
      if (isRefusal(error)) remember(null);
      throw error;
    });
    remember(null);
    toast(success);
    return true;
  };
}
