import { translate } from '../../language/translate.ts';

/** Why a form cannot be sent, in words that are translated only when shown. A problem may name another one. */
export interface Problem {
  key: string;
  vars?: Readonly<Record<string, string | number | Problem>>;
}

export function makeProblem(key: string, vars?: Problem['vars']): Problem {
  return vars ? { key, vars } : { key };
}

export function problemMessage(problem: Problem | null | undefined): string {
  if (!problem) return '';
  const values = Object.entries(problem.vars ?? {}).map(([name, value]) => [
    name,
    typeof value === 'object' ? problemMessage(value) : value,
  ]);
  return translate(problem.key, Object.fromEntries(values));
}
