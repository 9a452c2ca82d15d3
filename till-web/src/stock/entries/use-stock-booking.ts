import type { ReactNode } from 'react';
import type { StockAdjustment, StockReceipt } from '../../api/records/stock.ts';
import { useImeiOverride } from '../../serials/imei-override.tsx';
import { InputProblem } from '../../ui/sending/input-problem.ts';
import { useRequestWithoutId } from '../../ui/sending/request-without-id.ts';
import { type SubmitOptions, type SubmitState, useSubmit } from '../../ui/sending/use-submit.ts';
import { stockAttempt } from './stock-attempt.ts';

/** Sends a receipt or an adjustment: once, and with a reason where an IMEI needs one. */
export function useStockBooking(
  productId: string,
  build: () => StockReceipt | StockAdjustment | { error: string },
  { onChanged, ...options }: SubmitOptions & { onChanged: () => void },
): { form: SubmitState; dialog: ReactNode } {
  const { run, dialog } = useImeiOverride();
  const request = useRequestWithoutId(`stock ${productId}`);
  const form = useSubmit(async () => {
    const booking = build();
    if ('error' in booking) {
      form.refuse(booking.error);
      return false;
    }
    const booked = await run(async (override) => {
      await request.send(stockAttempt(booking, override)).catch((error: unknown) => {
        // An earlier entry was found, which the history must show.
        if (error instanceof InputProblem) onChanged();
        throw error;
      });
      return true;
    });
    if (booked) onChanged();
    return booked === true;
  }, options);
  return { form, dialog };
}
