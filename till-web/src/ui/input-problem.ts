/** What a form's own checks found, in words that are ready to show. Nothing was sent. */
export class InputProblem extends Error {}

/** For `onRefused` of `useSubmit`: what the till refuses keeps its usual words. */
export function inputProblemText(error: unknown): string | undefined {
  return error instanceof InputProblem ? error.message : undefined;
}
