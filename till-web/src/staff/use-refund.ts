import { useRef, useState } from 'react';
import { sessionHas, useSession } from '../shell/session.ts';
import { type SubmitOptions, useSubmit } from '../ui/use-submit.ts';

/**
 * Posts what gives money back. Whoever may not do that alone asks a manager first: `asked` is then what the
 * `ApprovalDialog` shows, and exactly that request is posted, since the approval holds for nothing else.
 */
export function useRefund<Request extends { approvalId?: string }>(
  post: (request: Request) => Promise<unknown>,
  options?: SubmitOptions,
) {
  const { me } = useSession();
  const mayRefund = sessionHas(me, 'return.refund');
  const [asked, setAsked] = useState<Request | null>(null);
  const next = useRef<Request | null>(null);
  const { busy, refusal, submit } = useSubmit(async () => {
    if (!next.current) return false;
    await post(next.current);
  }, options);

  function send(request: Request): void {
    next.current = request;
    submit();
  }

  return {
    mayRefund,
    busy,
    refusal,
    request(request: Request) {
      if (busy) return;
      if (mayRefund) send(request);
      else setAsked(request);
    },
    asked,
    approve(approvalId: string) {
      setAsked(null);
      if (asked) send({ ...asked, approvalId });
    },
    cancelApproval: () => setAsked(null),
  };
}
