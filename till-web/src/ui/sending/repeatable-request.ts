import { useMemo } from 'react';
import { isRefusal, RecordedEarlier } from '../../api/request.ts';
import { newUuid } from '../../base/new-uuid.ts';
import { localStore } from '../../base/storage.ts';
import { InputProblem } from './input-problem.ts';
import { closeToSee, sendOnlyWhatAdds } from './recorded-earlier.ts';
import { unheardRequests } from './unheard-requests.ts';

/**
 * Sends what names no id of its own, such as a delivery or a new customer, under a request id. The id stays until an
 * answer has come, and the till books it once. (For requests whose body has ids, see `request-with-id.ts`.)
 */
export interface RepeatableRequest {
  /**
   * Books something, or makes it. When an earlier attempt was booked, which said something else, this fails with the
   * `InputProblem` that names what was recorded.
   */
  book: <Answer>(post: Post<Answer>, shown: (recorded: Answer) => string) => Promise<Answer>;
  /** Makes something new, or changes what has an `id`. What an earlier attempt has made is changed too. */
  save: <Answer>(
    id: string | undefined,
    store: (id: string | undefined, requestId?: string) => Promise<Answer>,
    idOf: (made: Answer) => string,
  ) => Promise<Answer>;
  /** For a form with words of its own for what was recorded earlier. */
  send: <Answer, Outcome>(
    post: Post<Answer>,
    onEarlier: (recorded: Answer, attempt: EarlierAttempt) => Outcome | Promise<Outcome>,
  ) => Promise<Answer | Outcome>;
}

type Post<Answer> = (requestId: string) => Promise<Answer>;

interface EarlierAttempt {
  /** It had said the same as the form says now. */
  isSame: boolean;
  /** It was sent from this very form, which has been open since. */
  isOwn: boolean;
}

/** Long enough to start the till again. Later, the same amount is another payment, or another delivery. */
export const UNANSWERED_KEPT_MS = 30 * 60_000;

const unheard = unheardRequests<'kavru.entries.unanswered', { requestId: string; sentAt: number }>(
  localStore,
  'kavru.entries.unanswered',
  ({ requestId, sentAt = 0 }) => typeof requestId === 'string' && Date.now() - sentAt < UNANSWERED_KEPT_MS,
);

/**
 * Without a `subject` the form makes one thing, such as a customer. With one, such as a product's deliveries, it books
 * into a journal again and again: an id without an answer outlives the form and the window.
 */
export function useRepeatableRequest(subject?: string): RepeatableRequest {
  return useMemo(() => repeatableRequest(subject), [subject]);
}

export function repeatableRequest(subject?: string): RepeatableRequest {
  // A form that stays open with its typing remembers for however long that is.
  let unanswered: string | null = null;

  function remember(requestId: string | null): void {
    unanswered = requestId;
    unheard.keep(subject, requestId === null ? null : { requestId, sentAt: Date.now() });
  }

  const send: RepeatableRequest['send'] = async (post, onEarlier) => {
    const isOwn = unanswered !== null;
    const earlier = unanswered ?? unheard.of(subject)?.requestId ?? null;
    const requestId = earlier ?? newUuid();
    remember(requestId);
    const outcome = await post(requestId).catch((error: unknown) => {
      if (earlier === null && isRefusal(error)) remember(null);
      if (!(error instanceof RecordedEarlier)) throw error;
      // The same route gave it.
      return onEarlier(error.answer as Awaited<ReturnType<typeof post>>, {
        isSame: error.isSameContent,
        isOwn,
      });
    });
    remember(null);
    return outcome;
  };

  return {
    send,

    async book(post, shown) {
      const outcome = await send(post, (recorded, { isSame, isOwn }) => {
        if (isSame && isOwn) return recorded;
        // This form can make no second one, so it keeps its id.
        if (subject === undefined) throw new InputProblem(closeToSee(shown(recorded)));
        return new InputProblem(sendOnlyWhatAdds(shown(recorded)));
      });
      if (outcome instanceof InputProblem) throw outcome;
      return outcome;
    },

    save: (id, store, idOf) =>
      id === undefined
        ? send(
            (requestId) => store(undefined, requestId),
            (made) => store(idOf(made)),
          )
        : store(id),
  };
}
