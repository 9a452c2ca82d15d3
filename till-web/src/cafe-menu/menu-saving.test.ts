/*
 * Checks that saving again, or saving over a group that changed meanwhile, updates what is stored
 * instead of making it twice. Each test scripts the till's answers, records the ids that are sent
 * and compares them with the expected ones.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { LostAnswer, scriptedTill } from '../testing/screen.ts';
import { repeatableRequest } from '../ui/sending/repeatable-request.ts';
import { saveCombo, saveGroup } from './menu-saving.ts';

afterEach(() => vi.unstubAllGlobals());

it('after a lost answer changes the formule that was made', async () => {
  const sent: unknown[] = [];
  // A call without an id makes the formule but its answer is lost; a call with an id is answered
  // normally.
  scriptedTill({
    'POST /api/cafe/combos': ({ comboId, price }) => {
      sent.push([comboId, price]);
      return comboId ? {} : new LostAnswer({ comboId: 'made' });
    },
  });
  const request = repeatableRequest();
  await expect(saveCombo(request, { nameFr: 'Matin', price: '25.00', slots: [] })).rejects.toThrow(
    'unreachable',
  );
  // This body still has no comboId. The id 'made' comes from the request object shared with the
  // first attempt.
  await saveCombo(request, { nameFr: 'Matin', price: '26.00', slots: [] });
  expect(sent).toEqual([
    [undefined, '25.00'],
    ['made', '26.00'],
  ]);
});

it('does not make again an option that the group has got meanwhile', async () => {
  const soy = { optionId: 'soy', nameFr: 'Soja' };
  let sent: unknown;
  scriptedTill({
    'GET /api/cafe/menu': () => ({
      groups: [{ groupId: 'milk', options: [soy, { optionId: 'oat', nameFr: 'Avoine' }] }],
    }),
    'POST /api/cafe/modifier-groups': ({ options }) => {
      sent = options?.map(({ optionId }) => optionId);
      return {};
    },
  });
  // Only Soja carries its id. Avoine is matched by name to the stored 'oat', and Riz is stored
  // nowhere, so it goes out without an id.
  const options = [soy, { nameFr: 'Avoine' }, { nameFr: 'Riz' }].map((one) => ({ ...one, priceDelta: '0' }));
  await saveGroup(repeatableRequest(), {
    groupId: 'milk',
    nameFr: 'Lait',
    minChoices: 0,
    maxChoices: 1,
    options,
  });
  expect(sent).toEqual(['soy', 'oat', undefined]);
});
