import { type Problem, problemMessage } from '../forms/problems.ts';

/** What a form's own checks found, in words that are ready to show. `useSubmit` shows it where a refusal stands. */
export class InputProblem extends Error {}

/** What a form made of its typing. Throws the problem that it found instead. */
export function unlessProblem<Result extends object>(checked: Result | { problem: Problem }): Result {
  if ('problem' in checked) throw new InputProblem(problemMessage(checked.problem));
  return checked;
}
