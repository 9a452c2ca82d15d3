import { type FormEvent, useState } from 'react';
import { tillApi } from '../api/calls/till-api.ts';
import type { CreditNote } from '../api/records/documents.ts';
import type { ReturnLineRequest, ReturnRequest } from '../api/records/returns.ts';
import { ApiError } from '../api/request.ts';
import { translate } from '../language/translate.ts';
import { useRequestWithId } from '../ui/sending/request-with-id.ts';
import { useToast } from '../ui/toasts.tsx';
import {
  EMPTY_RETURN,
  earlierReturnText,
  type ReturnableSale,
  type ReturnDraft,
  returnRequest,
  returnToast,
} from './return-request.ts';
import { useRefund } from './use-refund.ts';

export interface PostedCreditNote {
  returnId: string;
  note: CreditNote;
  /** What to hand out. It stays in sight after the toast has gone. */
  notice: string;
  /** Set when it is not what the form said last. */
  warning: string | undefined;
}

export type Return = ReturnType<typeof useReturn>;

/** One return from the first typed quantity until it is posted; a cashier needs a manager's word on the way. */
export function useReturn({
  sale,
  isImpossible,
  boundBy,
  refusalText,
  onPosted,
}: {
  sale: ReturnableSale;
  /** Whether a manager would be called for nothing. */
  isImpossible?: (lines: readonly ReturnLineRequest[]) => boolean;
  /** What the engine ties to the return's id when it first hears of it. */
  boundBy: (request: Omit<ReturnRequest, 'returnId'>) => unknown;
  /** Words of its own for a refusal, if any. */
  refusalText?: (error: unknown) => string | undefined;
  onPosted: (creditNote: PostedCreditNote) => void;
}) {
  const repeated = useRequestWithId(['returnId']);
  const [draft, setDraft] = useState<ReturnDraft>(EMPTY_RETURN);
  const [cafeOrderId, setCafeOrderId] = useState<string | null>(null);
  const toast = useToast();
  const request = returnRequest(sale, draft);

  const refund = useRefund(
    (sent: ReturnRequest) =>
      repeated.send({
        request: sent,
        post: tillApi.returnSale,
        recordedAt: (posted) => posted.postedAt,
        onRecorded(posted, beforeChanges) {
          const notice = returnToast(posted);
          const warning = beforeChanges ? earlierReturnText(posted) : undefined;
          if (!beforeChanges) toast(notice);
          setDraft(EMPTY_RETURN);
          onPosted({ returnId: posted.returnId, note: posted.creditNote, notice, warning });
        },
      }),
    {
      onRefused(error) {
        setCafeOrderId(cafeOrderNamedBy(error));
        return refusalText?.(error);
      },
      objectionTo: ({ lines }) =>
        isImpossible?.(lines) ? translate('Quantité supérieure à ce qui reste retournable.') : null,
    },
  );

  return {
    ...refund,
    /** The order to refund instead, when the last refusal named one. */
    cafeOrderId,
    draft,
    change: (changed: Partial<ReturnDraft>) => setDraft((now) => ({ ...now, ...changed })),
    /** Changes what belongs to one line, such as its quantity. */
    changeLine<Part extends 'quantities' | 'serials' | 'notPrepared'>(
      part: Part,
      lineId: string,
      value: ReturnDraft[Part] extends ReadonlyMap<string, infer Value> ? Value : never,
    ) {
      setDraft((now) => ({ ...now, [part]: new Map<string, unknown>(now[part]).set(lineId, value) }));
    },
    ready: request !== null,
    submit(event: FormEvent) {
      event.preventDefault();
      if (request) refund.request({ ...repeated.ids(boundBy(request)), ...request });
    },
  };
}

function cafeOrderNamedBy(error: unknown): string | null {
  const orderId = error instanceof ApiError && error.code === 'use_cafe_refund' ? error.data?.orderId : null;
  return typeof orderId === 'string' ? orderId : null;
}
