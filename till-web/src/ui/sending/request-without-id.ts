import { useMemo } from 'react';
import { isRefusal } from '../../api/request.ts';
import { localStore } from '../../shell/storage.ts';
import { InputProblem } from './input-problem.ts';
import { closeToSee, sendOnlyWhatAdds } from './recorded-earlier.ts';

/**
 * Some requests carry no id, so the till would book a repeat again. After a lost answer the till is therefore asked
 * what it holds: when a new row has come that the lost request would have made, nothing is sent a second time.
 * (For requests that have an id, see `request-with-id.ts`.)
 */
export interface RequestWithoutId {
  /** Fails as `post` does, or with the `InputProblem` that says what was recorded in its place. */
  send: <Row extends Trace>(attempt: Attempt<Row>) => Promise<unknown>;
}

/** A row of the list in which a request leaves its trace. */
export interface Trace {
  id: string;
  /** What the row is known by: a name, or a kind with its quantity. */
  mark: string;
  /** How it is named to whoever sent it, if not by its mark. */
  shown?: string;
}

export interface Attempt<Row extends Trace> {
  list: () => Promise<readonly Row[]>;
  /** The ids on the screen, where the list is long to read: it is then read only after a lost answer. */
  shownIds?: readonly string[];
  /** The mark of the row that this request makes. */
  mark: string;
  /** What else the form says. A repeat that says the same counts as a success. */
  typed?: unknown;
  post: () => Promise<unknown>;
  /** Takes the place of the usual words, for example to write what the form says now over the row. */
  onFound?: (row: Row) => unknown;
}

/** Requests that were sent, and may be booked. */
interface Unanswered {
  idsBefore: readonly string[];
  marks: readonly string[];
  sentAt: number;
}

/**
 * Without a `subject` the form makes one thing, such as a customer. With one, such as a product's stock, it books into
 * a journal again and again: a lost request outlives the form and the window, and is forgotten once it has been found.
 */
export function useRequestWithoutId(subject?: string): RequestWithoutId {
  return useMemo(() => requestWithoutId(subject), [subject]);
}

export function requestWithoutId(subject?: string): RequestWithoutId {
  // A form that stays open with its typing remembers for however long that is.
  let unanswered: Unanswered | null = null;
  /** What this form said last under each mark. It is never stored: a new member's PIN is part of it. */
  const said = new Map<string, string>();

  function remember(now: Unanswered | null): void {
    unanswered = now;
    if (subject !== undefined) keep(subject, now);
  }

  return {
    async send({ list, shownIds, mark, typed, post, onFound }) {
      const lost = unanswered ?? keptFor(subject);
      const rows = shownIds && !lost ? undefined : await list();
      const says = JSON.stringify([mark, typed]);
      const found =
        lost && rows?.find((row) => lost.marks.includes(row.mark) && !lost.idsBefore.includes(row.id));
      if (found) {
        const isRepeat = unanswered !== null && said.get(found.mark) === says;
        if (subject !== undefined) remember(null);
        if (onFound) return onFound(found);
        if (isRepeat) return;
        throw new InputProblem(
          (subject === undefined ? closeToSee : sendOnlyWhatAdds)(found.shown ?? found.mark),
        );
      }

      const idsBefore = rows?.map(({ id }) => id) ?? shownIds ?? [];
      remember({
        idsBefore,
        marks: [...new Set(lost?.marks).add(mark)].slice(-KEPT_MAX),
        sentAt: Date.now(),
      });
      const answer = await post().catch((error: unknown) => {
        if (isRefusal(error)) remember(lost);
        else said.set(mark, says);
        throw error;
      });
      remember(null);
      return answer;
    },
  };
}

/** Long enough to start the till again. Later, the same amount is another payment, or another delivery. */
export const UNANSWERED_KEPT_MS = 30 * 60_000;
const KEPT_MAX = 10;

type Kept = Unanswered & { subject: string };

function allKept(): Kept[] {
  const stored = localStore.readJson('kavru.entries.unanswered');
  if (!Array.isArray(stored)) return [];
  return stored.filter(
    (one: Kept | null) =>
      Array.isArray(one?.idsBefore) &&
      Array.isArray(one.marks) &&
      Date.now() - one.sentAt < UNANSWERED_KEPT_MS,
  );
}

function keptFor(subject: string | undefined): Unanswered | null {
  return allKept().find((one) => one.subject === subject) ?? null;
}

function keep(subject: string, unanswered: Unanswered | null): void {
  const kept = allKept().filter((one) => one.subject !== subject);
  if (unanswered) kept.push({ ...unanswered, subject });
  localStore.write('kavru.entries.unanswered', JSON.stringify(kept.slice(-KEPT_MAX)));
}
