import { useEffect, useState } from 'react';
import { ApiError } from '../api/request.ts';
import { currencyUnit } from '../format/locale.ts';
import { formatDecimal } from '../format/money.ts';
import { translate } from '../language/translate.ts';
import { noteUnread } from '../ui/taps-and-scans/double-tap.ts';

/**
 * A price may change between the quote and the payment, and the engine then refuses what is tendered. The total is
 * asked for again, and the cashier is told: an empty "Montant reçu" would pay the new one unnoticed.
 */
export function useChangedTotal(total: string | undefined, quoteAgain: (() => void) | undefined) {
  const [refusedTotal, setRefusedTotal] = useState<string>();
  const changed = total !== undefined && refusedTotal !== undefined && total !== refusedTotal;
  useEffect(() => {
    if (changed) noteUnread();
  }, [changed]);
  return {
    onRefused(error: unknown): void {
      const mismatch = error instanceof ApiError && error.code === 'tender_mismatch';
      setRefusedTotal(mismatch ? total : undefined);
      if (mismatch) quoteAgain?.();
    },
    /** Stands in place of the refusal, once the new total is there. */
    explain: (refusal: string | null) =>
      refusal !== null && changed
        ? translate('Un prix a changé : {amount} {currency} à payer au lieu de {before} {currency}.', {
            amount: formatDecimal(total),
            before: formatDecimal(refusedTotal),
            currency: currencyUnit(),
          })
        : refusal,
  };
}
