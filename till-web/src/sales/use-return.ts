import { useRef, useState } from 'react';
import type { CreditNote } from '../api/records/documents.ts';
import type { ReturnRequest } from '../api/records/returns.ts';
import { tillApi } from '../api/till-api.ts';
import { sessionHas, useSession } from '../shell/session.ts';
import { useSubmit } from '../ui/use-submit.ts';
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
  const { me } = useSession();
  const mayRefund = sessionHas(me, 'return.refund');
  const [returnId, setReturnId] = useState(newReturnId);
  const [draft, setDraft] = useState<ReturnDraft>(EMPTY_RETURN);
  /** Waits for a manager. */
  const [asked, setAsked] = useState<ReturnRequest | null>(null);
  const approved = useRef<ReturnRequest | null>(null);
  const toast = useRef('');
  const request = returnRequest(sale, draft);

  const { busy, refusal, submit } = useSubmit(
    async () => {
      const sent =
        approved.current ?? (request && { returnId: returnId.idFor(boundBy(request)), ...request });
      approved.current = null;
      if (!sent) return false;
      if (!mayRefund && !sent.approvalId) {
        setAsked(sent);
        return false;
      }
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
    mayRefund,
    ready: request !== null,
    busy,
    refusal,
    submit,
    asked,
    /** Posts the very request that the manager saw. */
    approve(approvalId: string) {
      if (!asked) return;
      approved.current = { ...asked, approvalId };
      setAsked(null);
      submit();
    },
    cancelApproval: () => setAsked(null),
  };
}
