import { useRepeatedRequest } from '../ui/repeated-request.ts';

export type WithoutId<Request> = Omit<Request, 'requestId'>;

/**
 * Sends a form under an id that the engine books once. After a lost answer the id stays, even when the form is
 * changed: the engine then refuses, and its refusal says that the earlier attempt was recorded.
 */
export function useRequestId(subject?: string) {
  const repeated = useRepeatedRequest(['requestId'], subject);

  return async function sendOnce<Body extends object, Answer>(
    body: Body,
    post: (request: Body & { requestId: string }) => Promise<Answer>,
  ): Promise<Answer> {
    let recorded!: Answer;
    await repeated.send({
      request: { ...body, ...repeated.ids(body) },
      post,
      // These routes never answer changed content with an earlier booking.
      recordedAt: () => new Date().toISOString(),
      onRecorded: (answer) => {
        recorded = answer;
      },
    });
    return recorded;
  };
}
