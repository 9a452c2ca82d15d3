import { useRef } from 'react';
import { ApiError } from '../../api/request.ts';
import { InputProblem } from './input-problem.ts';
import { closeToSee } from './recorded-earlier.ts';
import { useRequestWithId } from './request-with-id.ts';
import { type SubmitOptions, type SubmitState, useSubmit } from './use-submit.ts';

export interface Booking<Request, Answer> extends SubmitOptions {
  /** What the form says now, under the document's id. Throws an `InputProblem` when it cannot be sent. */
  request: (id: string) => Request;
  /** Gives nothing when somebody who was asked on the way gave up. */
  post: (request: Request) => Promise<Answer | undefined>;
  /** When the engine booked what it answers with. Left out where it refuses other content under a booked id. */
  recordedAt?: (answer: Answer, request: Request) => string;
  /** How it is named when it was an earlier attempt's: its number, its amount. */
  shown?: (answer: Answer) => string;
  onRecorded?: (answer: Answer) => void;
  /** An earlier attempt was booked, which said something else: what lies around the form is out of date. */
  onOvertaken?: () => void;
  /** For a form that cannot be closed: it says these words when it was overtaken, and then books a new document. */
  startAnew?: string | undefined;
  /** For a form whose typing outlives a reload of the page: so does an id that may be booked. */
  subject?: string;
}

/**
 * `useSubmit` over `useRequestWithId`: a form that books one document, however often it is sent. When the till turns
 * out to have booked an earlier attempt that said something else, the form stays open and says so.
 */
export function useSubmitWithId<Request, Answer>(booking: Booking<Request, Answer>): SubmitState {
  const repeated = useRequestWithId(['id'], booking.subject);
  const documents = useRef(0);

  function overtaken(what?: string): InputProblem {
    booking.onOvertaken?.();
    if (!booking.startAnew) return new InputProblem(closeToSee(what));
    documents.current += 1;
    return new InputProblem(booking.startAnew);
  }

  async function book(): Promise<boolean> {
    const request = booking.request(repeated.ids(documents.current).id);
    let outcome: boolean | InputProblem = false;
    await repeated.send({
      request,
      post: booking.post,
      recordedAt: (answer) =>
        (answer !== undefined && booking.recordedAt?.(answer, request)) || new Date().toISOString(),
      onRecorded(answer, beforeChanges) {
        if (answer === undefined) return false;
        outcome = !beforeChanges || overtaken(booking.shown?.(answer));
        if (!beforeChanges) booking.onRecorded?.(answer);
        return !beforeChanges || booking.startAnew !== undefined;
      },
    });
    if (typeof outcome === 'object') throw outcome;
    return outcome;
  }

  return useSubmit(
    () =>
      book().catch((error: unknown) => {
        const conflict = error instanceof ApiError && error.code.endsWith('_request_conflict');
        throw conflict && !booking.recordedAt ? overtaken() : error;
      }),
    booking,
  );
}
