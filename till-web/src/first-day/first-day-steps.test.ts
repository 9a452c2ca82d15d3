import { expect, it } from 'vitest';
import type { LocalePack } from '../api/records/session.ts';
import { firstDayStepDetails } from './first-day-steps.ts';

it.each([
  [{ missing: ['rc'] }, 'À compléter : Registre de commerce (RC).', ['/documents/parametres']],
  [
    { missing: ['address', 'rc'] },
    'À compléter : Adresse, Registre de commerce (RC).',
    ['/impression', '/documents/parametres'],
  ],
  [{ iceInvalid: true }, "L'ICE doit compter 15 chiffres.", ['/impression']],
  [{ done: true }, 'Adresse, ICE, IF et RC renseignés.', ['/impression']],
  [{ ids: ['ninea'], invalid: ['ninea'] }, 'Format à vérifier : ninea.', ['/impression']],
])('an identity with %j says what lacks, and leads there', (found, now, routes) => {
  const step = { id: 'identity' as const, done: false, missing: [], iceInvalid: false, ...found };
  const details = firstDayStepDetails(step, undefined);
  expect([details.now, details.links.map(({ to }) => to)]).toEqual([now, routes]);
});

it('names Morocco’s rates in Morocco only', () => {
  const step = { id: 'taxes', done: true } as Parameters<typeof firstDayStepDetails>[0];
  const senegal = { currency: { code: 'XOF' } } as LocalePack;
  expect(firstDayStepDetails(step, undefined).what).toContain('(20 %, 14 %, 10 %, 7 % ou exonéré)');
  expect(firstDayStepDetails(step, senegal).what).toBe('Chaque produit actif a son vrai taux de TVA.');
});
