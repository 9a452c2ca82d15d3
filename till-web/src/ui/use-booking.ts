import { useRef } from 'react';
import { ApiError } from '../api/request.ts';
import { translate } from '../language/translate.ts';
import { InputProblem } from './input-problem.ts';
import { useRepeatedRequest } from './repeated-request.ts';
import { type SubmitOptions, type SubmitState, useSubmit } from './use-submit.ts';

type Outcome = 'recorded' | 'overtaken' | 'given-up';

export interface Booking<Request, Answer> extends SubmitOptions {
  /** What the form says now, under the document's id. Throws an `InputProblem` when it cannot be sent. */
  request: (id: string) => Request;
  /** Gives nothing when somebody who was asked on the way gave up. */
  post: (request: Request) => Promise<Answer | undefined>;
  /** When the engine booked what it answers with. Left out where it refuses other content under a booked id. */
  recordedAt?: (answer: Answer, request: Request) => string;
  onRecorded?: (answer: Answer) => void;
  /** An earlier attempt was booked, which said something else: what lies around the form is out of date. */
  onOvertaken?: () => void;
  /** For a form that cannot be closed: it says these words when it was overtaken, and then books a new document. */
  startAnew?: string | undefined;
  /** For a form whose typing outlives a reload of the page: so does an id that may be booked. */
  subject?: string;
}

/**
 * A form that books one document under one id, however often it is sent. When the till turns out to have booked an
 * earlier attempt that said something else, the form stays open and says so.
 */
export function useBooking<Request, Answer>(booking: Booking<Request, Answer>): SubmitState {
  const repeated = useRepeatedRequest(['id'], booking.subject);
  const documents = useRef(0);

  async function book(): Promise<Outcome> {
    const request = booking.request(repeated.ids(documents.current).id);
    let outcome: Outcome = 'given-up';
    await repeated.send({
      request,
      post: booking.post,
      recordedAt: (answer) =>
        (answer !== undefined && booking.recordedAt?.(answer, request)) || new Date().toISOString(),
      onRecorded(answer, beforeChanges) {
        if (answer === undefined) return false;
        outcome = beforeChanges ? 'overtaken' : 'recorded';
        if (!beforeChanges) booking.onRecorded?.(answer);
        return !beforeChanges || booking.startAnew !== undefined;
      },
    });
    return outcome;
  }

  return useSubmit(async () => {
    const outcome = await book().catch((error: unknown) => {
      if (error instanceof ApiError && !booking.recordedAt && error.code.endsWith('_request_conflict'))
        return 'overtaken';
      throw error;
    });
    if (outcome !== 'overtaken') return outcome === 'recorded';
    booking.onOvertaken?.();
    if (!booking.startAnew) throw recordedBeforeChanges();
    documents.current += 1;
    throw new InputProblem(booking.startAnew);
  }, booking);
}

/** For a form that finds an earlier attempt recorded, which said something else. */
export function recordedBeforeChanges(): InputProblem {
  return new InputProblem(
    translate(
      'Votre première saisie était déjà enregistrée ; les modifications faites depuis ne le sont PAS. Fermez pour voir ce qui a été enregistré.',
    ),
  );
}
