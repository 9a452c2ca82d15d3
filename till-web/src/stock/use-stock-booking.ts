/*
 * Submitting builds the booking, runs it through the IMEI override and books it under an id that
 * belongs to the form. A build that yields an error stops there with nothing sent.
 */
import { type ReactNode, useState } from 'react';
import type { StockAdjustment, StockReceipt } from '../api/records/stock.ts';
import { translate } from '../language/translate.ts';
import { newUuid } from '../rules/new-uuid.ts';
import { useImeiOverride } from '../serials/imei-override.tsx';
import { type SubmitOptions, type SubmitState, useSubmit } from '../ui/use-submit.ts';
import { bookOnce } from './book-once.ts';

/** Sends a receipt or an adjustment: once, and with a reason where an IMEI needs one. */
export function useStockBooking(
  build: () => StockReceipt | StockAdjustment | { error: string },
  { onChanged, ...options }: SubmitOptions & { onChanged: () => void },
): { form: SubmitState; dialog: ReactNode } {
  const { run, dialog } = useImeiOverride();
  // Passing the function itself makes React call it on the first render only, so a retry from the
  // same form carries the same id.
  const [formId] = useState(newUuid);
  const form = useSubmit(async () => {
    const booking = build();
    if ('error' in booking) {
      form.refuse(booking.error);
      return false;
    }
    const outcome = await run((override) => bookOnce(booking, formId, override));
    // An outcome of 'earlier' reaches onChanged too, although only 'booked' makes the submit
    // return true.
    if (outcome) onChanged();
    if (outcome === 'earlier') {
      form.refuse(
        translate(
          "La saisie précédente a bien été enregistrée (voir l'historique). Celle-ci ne l'est pas : renvoyez-la seulement si elle s'y ajoute.",
        ),
      );
    }
    return outcome === 'booked';
  }, options);
  return { form, dialog };
}
