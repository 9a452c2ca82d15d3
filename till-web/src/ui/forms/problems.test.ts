import { expect, it } from 'vitest';
import { makeProblem, problemMessage } from './problems.ts';

it('explains a problem within a problem', () => {
  const why = makeProblem('Quantité invalide.');
  expect(problemMessage(makeProblem('Ligne {n} : {why}', { n: 3, why }))).toBe(
    'Ligne 3 : Quantité invalide.',
  );
  expect(problemMessage(null)).toBe('');
});
