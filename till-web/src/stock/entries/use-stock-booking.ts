import type { ReactNode } from 'react';
import type { ImeiOverride } from '../../api/records/stock.ts';
import type { Answer } from '../../api/routes.ts';
import { formatQuantity } from '../../format/money.ts';
import { leftToRight, translate } from '../../language/translate.ts';
import { useImeiOverride } from '../../serials/imei-override.tsx';
import { InputProblem } from '../../ui/sending/input-problem.ts';
import { useRepeatableRequest } from '../../ui/sending/repeatable-request.ts';
import { type SubmitOptions, type SubmitState, useSubmit } from '../../ui/sending/use-submit.ts';

interface StockBooking<Entry> extends SubmitOptions {
  /** One product's deliveries, or its adjustments: a lost answer is remembered for each. */
  subject: string;
  build: () => Entry | { error: string };
  post: (entry: Entry & { imeiOverride?: ImeiOverride }, requestId: string) => Promise<StockMovement>;
  onChanged: () => void;
}

type StockMovement = Answer<'POST /api/stock/receive' | 'POST /api/stock/adjust'>;

/** Sends a receipt or an adjustment: once, and with a reason where an IMEI needs one. */
export function useStockBooking<Entry extends object>({
  subject,
  build,
  post,
  onChanged,
  ...options
}: StockBooking<Entry>): { form: SubmitState; dialog: ReactNode } {
  const { run, dialog } = useImeiOverride();
  const request = useRepeatableRequest(subject);
  const form = useSubmit(async () => {
    const entry = build();
    if ('error' in entry) throw new InputProblem(entry.error);
    const booked = await run((imeiOverride) =>
      request
        .book((id) => post({ ...entry, ...(imeiOverride && { imeiOverride }) }, id), movementShown)
        .catch((error: unknown) => {
          // An earlier entry was found, which the history must show.
          if (error instanceof InputProblem) onChanged();
          throw error;
        }),
    );
    if (booked) onChanged();
    return booked !== undefined;
  }, options);
  return { form, dialog };
}

/** How a movement is named that was booked without anybody having heard of it. */
export function movementShown({ quantityDelta }: StockMovement): string {
  return translate('quantité : {quantity}', { quantity: leftToRight(formatQuantity(quantityDelta)) });
}
