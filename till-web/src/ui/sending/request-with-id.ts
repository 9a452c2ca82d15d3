import { useState } from 'react';
import { ApiError, isRefusal } from '../../api/request.ts';
import { newUuid } from '../../base/new-uuid.ts';
import { sessionStore } from '../../base/storage.ts';
import { unheardRequests } from './unheard-requests.ts';

/**
 * What books money or stock carries ids, and the engine books the same ids once. When an answer gets lost the form
 * sends them again, and the engine answers with what it booked the first time, whatever was changed meanwhile. A form
 * must then say what was recorded, and must not show success for what is on the screen.
 * (For requests whose body has no place for one, see `repeatable-request.ts`.)
 */
export interface RequestWithId<Name extends string> {
  /**
   * The ids for the next attempt. `bound` is what the engine ties to them even when it refuses: to ask for something
   * else takes new ones, unless the old ones may be booked.
   */
  ids: (bound?: unknown) => Ids<Name>;
  /** Fails as `post` does. Once the request is recorded, the next one has new ids. */
  send: <Request, Answer>(attempt: Attempt<Request, Answer>) => Promise<void>;
}

interface Attempt<Request, Answer> {
  request: Request;
  post: (request: Request) => Promise<Answer>;
  /** When the engine booked what it answers with. */
  recordedAt: (answer: Answer) => string;
  /**
   * `beforeChanges`: an earlier attempt was booked, which said something else. A form that stays open to say so answers
   * `false` and keeps its ids.
   */
  onRecorded: (answer: Answer, beforeChanges: boolean) => unknown;
}

type Ids<Name extends string> = Readonly<Record<Name, string>>;

/** A request that was sent, and may be booked. */
interface Unanswered {
  ids: Ids<string>;
  /** The latest attempt, as text. */
  sent: string;
  /** Since when the attempts say this; `null` while all of them did. */
  changedAt: string | null;
}

const unheard = unheardRequests<'kavru.requests.unanswered', Unanswered>(
  sessionStore,
  'kavru.requests.unanswered',
  ({ ids }) => Boolean(ids),
);

/** With a `subject`, such as one ticket, ids that may be booked outlive the form and a reload of the page. */
export function useRequestWithId<const Name extends string>(
  names: readonly Name[],
  subject?: string,
): RequestWithId<Name> {
  return useState(() => requestWithId(names, subject))[0];
}

export function requestWithId<const Name extends string>(
  names: readonly Name[],
  subject?: string,
): RequestWithId<Name> {
  const newIds = () => Object.fromEntries(names.map((name) => [name, newUuid()])) as Ids<Name>;
  let unanswered = unheard.of(subject);
  let ids = (unanswered?.ids as Ids<Name> | undefined) ?? newIds();
  let boundTo: string | null = null;

  function remember(now: Unanswered | null): void {
    unanswered = now;
    unheard.keep(subject, now);
  }

  return {
    ids(bound = null) {
      const text = JSON.stringify(bound);
      if (boundTo !== null && boundTo !== text && !unanswered) {
        ids = newIds();
        boundTo = null;
      }
      boundTo ??= text;
      return ids;
    },

    async send({ request, post, recordedAt, onRecorded }) {
      const before = unanswered;
      const sent = JSON.stringify(request);
      const changedAt = before && (before.sent === sent ? before.changedAt : new Date().toISOString());
      remember({ ids, sent, changedAt });
      const answer = await post(request).catch((error: unknown) => {
        if (isRefusal(error)) remember(provesUnbooked(error) ? null : before);
        throw error;
      });
      if (onRecorded(answer, changedAt !== null && recordedAt(answer) < changedAt) === false) return;
      remember(null);
      ids = newIds();
      boundTo = null;
    },
  };
}

/**
 * The engine looks for the ids before it applies the shop's rules. A request that is turned away at the door, for its
 * form or for a missing right, says nothing about an earlier one.
 */
function provesUnbooked(error: unknown): boolean {
  return error instanceof ApiError && (error.status === 409 || error.status === 422);
}

/** The ids under which this subject may have been booked without anybody having heard of it. */
export function unansweredIds(subject: string): Ids<string> | null {
  return unheard.of(subject)?.ids ?? null;
}

/** The latest subject that may have been booked unheard under an id of this name. */
export function lastUnanswered(name: string): string | null {
  return unheard.all().findLast(({ ids }) => name in ids)?.subject ?? null;
}

/** For whoever learnt the answer in another way. */
export function markAnswered(subject: string): void {
  unheard.keep(subject, null);
}
