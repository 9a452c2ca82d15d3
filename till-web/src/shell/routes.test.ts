import { describe, expect, it } from 'vitest';
import type { SessionSummary } from '../api/records/session.ts';
import { ROUTES, resolveRoute } from './routes.ts';

const session = (changes: object = {}, staff: object = {}) =>
  ({
    staff: { role: 'cashier', ...staff },
    locale: {},
    cafe: { enabled: false },
    ...changes,
  }) as unknown as SessionSummary;

const warehouse = { outlet: { kind: 'warehouse' } };

describe('an address opens only what the person may see', () => {
  it.each<[string, SessionSummary, string, string]>([
    ['an empty address starts selling, nothing marked', session(), '', '/ as ""'],
    ['a warehouse starts with its stock', session(warehouse), '', '/stock as ""'],
    ['a warehouse does not sell', session(warehouse), '/', '/stock as "/stock"'],
    ['a cashier reads no reports', session(), '/rapports', '/ as "/"'],
    [
      'one permission of the list is enough',
      session({}, { permissions: ['money.accounts'] }),
      '/depenses',
      '/depenses as "/depenses"',
    ],
    ['no recipes without the café pack', session({}, { role: 'owner' }), '/recettes', '/ as "/"'],
    ['no mobile money in Morocco', session({}, { role: 'owner' }), '/rapports/mobile-money', '/ as "/"'],
    ['a page of the help', session(), '/aide/depannage/panne', '/aide as "/aide"'],
    ['the settings of documents', session(), '/documents/parametres', '/documents as "/documents"'],
    ['no floor without table service', session(), '/salle', '/ as "/"'],
    ['the name of an object’s member is no page', session(), 'constructor', '/ as "constructor"'],
  ])('%s', (_case, me, address, shown) => {
    const { entry, route } = resolveRoute(me, address);
    const path = [...ROUTES].find(([, known]) => known === entry)?.[0];
    expect(`${path} as "${route}"`).toBe(shown);
  });

  it('knows 30 pages', () => {
    expect(ROUTES.size).toBe(30);
  });
});
