import { useEffect, useState } from 'react';
import { ApiError } from '../api/request.ts';
import { currencyUnit } from '../format/locale.ts';
import { formatDecimal } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { noteUnread } from '../ui/taps-and-scans/double-tap.ts';
import { useToast } from '../ui/toasts.tsx';

/**
 * A price may change between the quote and the payment, and the engine then refuses what is tendered. The total is
 * asked for again, and the cashier is told: an empty "Montant reçu" would pay the new one unnoticed.
 */
export function useChangedTotal(total: string | undefined, quoteAgain: (() => void) | undefined) {
  const toast = useToast();
  const [refused, setRefused] = useState<{ total: string | undefined; mismatch: boolean }>();
  const changed = total !== undefined && refused?.total !== undefined && total !== refused.total;
  useEffect(() => {
    if (changed) noteUnread('key', 'finger');
  }, [changed]);
  return {
    /** Cash that was typed may cover the new total too: nothing was refused, and the change is another one. */
    onBooked(booked: string): void {
      if (total !== undefined && formatDecimal(booked) !== formatDecimal(total)) {
        toast(changedText(booked, total), 'bad');
      }
    },
    onRefused(error: unknown): void {
      const mismatch = error instanceof ApiError && error.code === 'tender_mismatch';
      setRefused({ total, mismatch });
      if (mismatch) quoteAgain?.();
    },
    /** Stands in place of the refusal, once the new total is there. */
    explain: (refusal: string | null) =>
      refusal !== null && changed && refused.mismatch ? changedText(total, refused.total) : refusal,
  };
}

function changedText(total: string, before: string | undefined): string {
  return translate('Un prix a changé : {amount} {currency} à payer au lieu de {before} {currency}.', {
    amount: formatDecimal(total),
    before: formatDecimal(before),
    currency: currencyUnit(),
  });
}
