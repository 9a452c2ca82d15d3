import { translate } from '../language/translate.ts';
import { InputProblem, inputProblemText } from './input-problem.ts';
import { useRepeatedRequest } from './repeated-request.ts';
import { type SubmitState, useSubmit } from './use-submit.ts';

export interface Booking<Request, Answer> {
  /** What the form says now, under the document's id. Throws an `InputProblem` when it cannot be sent. */
  request: (id: string) => Request;
  /** Gives nothing when somebody who was asked on the way gave up. */
  post: (request: Request) => Promise<Answer | undefined>;
  /** When the engine booked what it answers with. */
  recordedAt: (answer: Answer, request: Request) => string;
  onRecorded: (answer: Answer) => void;
}

/**
 * A form that books one document under one id, however often it is sent. When the till turns out to have booked an
 * earlier attempt that said something else, the form stays open and says so.
 */
export function useBooking<Request, Answer>(booking: Booking<Request, Answer>): SubmitState {
  const repeated = useRepeatedRequest(['id']);
  return useSubmit(
    async () => {
      const request = booking.request(repeated.ids().id);
      let overtaken = false;
      await repeated.send({
        request,
        post: booking.post,
        recordedAt: (answer) => (answer === undefined ? '' : booking.recordedAt(answer, request)),
        onRecorded(answer, beforeChanges) {
          if (answer === undefined) return false;
          overtaken = beforeChanges;
          if (!overtaken) booking.onRecorded(answer);
          return !overtaken;
        },
      });
      if (!overtaken) return;
      throw new InputProblem(
        translate(
          'Votre première saisie était déjà enregistrée ; les modifications faites depuis ne le sont PAS. Fermez pour voir ce qui a été enregistré.',
        ),
      );
    },
    { onRefused: inputProblemText },
  );
}
