import { type Problem, problemMessage } from '../forms/problems.ts';

/** What a form's own checks found, in words that are ready to show. `useSubmit` shows it where a refusal stands. */
export class InputProblem extends Error {}

/** Ends a sending with what a check of the form found, if it found anything. */
export function assertNoFault(fault: string | null | undefined): void {
  if (fault) throw new InputProblem(fault);
}

/** What a form made of its typing. Throws the problem that it found instead. */
export function unlessProblem<Result extends object>(checked: Result | { problem: Problem }): Result {
  if ('problem' in checked) throw new InputProblem(problemMessage(checked.problem));
  return checked;
}
