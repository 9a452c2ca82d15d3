import { useEffect } from 'react';
import { problemMessage } from '../rules/problems.ts';
import { type SubmitOptions, type SubmitState, useSubmit } from '../ui/use-submit.ts';
import type { Checked } from './quantities.ts';

/** A form whose typing is checked first: a problem stands where a refusal of the till would, and nothing is sent. */
export function useCheckedSubmit<Result extends object>({
  typed,
  check,
  send,
  ...options
}: SubmitOptions & {
  /** What was refused is no longer shown once this changes. */
  typed: unknown;
  check: () => Checked<Result>;
  send: (checked: Result) => Promise<unknown>;
}): SubmitState {
  const state = useSubmit(async () => {
    const checked = check();
    if (!('problem' in checked)) return send(checked);
    state.refuse(problemMessage(checked.problem));
    return false;
  }, options);
  const { refuse } = state;
  // biome-ignore lint/correctness/useExhaustiveDependencies: the change itself is what counts.
  useEffect(() => refuse(null), [typed, refuse]);
  return state;
}
