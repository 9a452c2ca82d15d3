import { type FormEvent, useRef, useState } from 'react';
import type { CreditNote } from '../api/records/documents.ts';
import type { ReturnRequest } from '../api/records/returns.ts';
import { tillApi } from '../api/till-api.ts';
import { useRefund } from '../staff/use-refund.ts';
import {
  EMPTY_RETURN,
  newReturnId,
  type ReturnableSale,
  type ReturnDraft,
  returnRequest,
  returnToast,
} from './return-request.ts';

export interface PostedCreditNote {
  returnId: string;
  note: CreditNote;
  /** What to hand out. It stays in sight after the toast has gone. */
  notice: string;
}

export type Return = ReturnType<typeof useReturn>;

/** One return from the first typed quantity until it is posted; a cashier needs a manager's word on the way. */
export function useReturn({
  sale,
  boundBy,
  onPosted,
}: {
  sale: ReturnableSale;
  /** What the engine ties to the return's id when it first hears of it. */
  boundBy: (request: Omit<ReturnRequest, 'returnId'>) => unknown;
  onPosted: (creditNote: PostedCreditNote) => void;
}) {
  const [returnId, setReturnId] = useState(newReturnId);
  const [draft, setDraft] = useState<ReturnDraft>(EMPTY_RETURN);
  const toast = useRef('');
  const request = returnRequest(sale, draft);

  const refund = useRefund(
    async (sent: ReturnRequest) => {
      returnId.sent();
      const posted = await tillApi.returnSale(sent);
      toast.current = returnToast(posted);
      setDraft(EMPTY_RETURN);
      setReturnId(newReturnId);
      onPosted({ returnId: posted.returnId, note: posted.creditNote, notice: toast.current });
    },
    {
      success: () => toast.current,
      onRefused(error) {
        returnId.refused(error);
        return undefined;
      },
    },
  );

  return {
    ...refund,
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
      if (request) refund.request({ returnId: returnId.idFor(boundBy(request)), ...request });
    },
  };
}
