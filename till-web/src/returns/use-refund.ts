import { useRef, useState } from 'react';
import { isRefusal } from '../api/request.ts';
import { sessionHas, useSession } from '../api/session.ts';
import { type SubmitOptions, useSubmit } from '../ui/sending/use-submit.ts';

/**
 * Posts what gives money back. Whoever may not do that alone asks a manager first: `asked` is then what the
 * `ApprovalDialog` shows, and exactly that request is posted, since the approval holds for nothing else.
 */
export function useRefund<Request extends { approvalId?: string | null }>(
  post: (request: Request) => Promise<unknown>,
  options: SubmitOptions & {
    /** Why a manager would be called for nothing, or null. */
    objectionTo?: (request: Request) => string | null;
  } = {},
) {
  const { me } = useSession();
  const mayRefund = sessionHas(me, 'return.refund');
  const [asked, setAsked] = useState<Request | null>(null);
  /** What is sent, until the till refuses it. */
  const latest = useRef<Request | null>(null);
  const { busy, refusal, refuse, submit } = useSubmit(
    async () => {
      if (!latest.current) return false;
      await post(latest.current);
    },
    {
      ...options,
      onRefused(error) {
        if (isRefusal(error)) latest.current = null;
        return options.onRefused?.(error);
      },
    },
  );

  function send(request: Request): void {
    latest.current = request;
    submit();
  }

  /** Without an answer the manager's word still holds, and they may have gone. */
  function isApproved(request: Request): boolean {
    return JSON.stringify({ ...latest.current, approvalId: undefined }) === JSON.stringify(request);
  }

  return {
    mayRefund,
    busy,
    refusal,
    request(request: Request) {
      if (busy) return;
      if (mayRefund) return send(request);
      if (isApproved(request)) return submit();
      const objection = options.objectionTo?.(request) ?? null;
      refuse(objection);
      if (objection === null) setAsked(request);
    },
    asked,
    approve(approvalId: string) {
      setAsked(null);
      if (asked) send({ ...asked, approvalId });
    },
    cancelApproval: () => setAsked(null),
  };
}
