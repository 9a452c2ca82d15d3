import { useRef } from 'react';
import type { LedgerEntry } from '../api/records/customers.ts';
import { isRefusal } from '../api/request.ts';
import { tillApi } from '../api/till-api.ts';
import { useLocale } from '../format/locale.ts';
import { formatDecimal, toMinorUnits } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { useSession } from '../shell/session.ts';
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
 * Repayments and corrections carry no id by which the till would know them again. So after a lost answer the carnet
 * itself is asked: if the entry stands there, it is named, and nothing is sent a second time. Answers
 * `false` when another amount was typed meanwhile: that one is not booked, and stays in the form.
 */
export function useLedgerBooking(customerId: string): (booking: Booking) => Promise<boolean> {
  const { staffId } = useSession().me.staff;
  const { scale, unit } = useLocale();
  const toast = useToast();
  const unanswered = useRef<{ kind: Booking['kind']; entriesBefore: ReadonlySet<string> } | null>(null);

  return async ({ kind, amount, post, success }) => {
    const { entries } = await tillApi.ledger(customerId);
    const lost = unanswered.current;
    const booked = entries.find(
      (entry) =>
        entry.kind === lost?.kind && entry.staffId === staffId && !lost.entriesBefore.has(entry.entryId),
    );
    if (booked) {
      unanswered.current = null;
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

    unanswered.current = { kind, entriesBefore: new Set(entries.map(({ entryId }) => entryId)) };
    await post().catch((error: unknown) => {
      if (isRefusal(error)) unanswered.current = null;
      throw error;
    });
    unanswered.current = null;
    toast(success);
    return true;
  };
}
