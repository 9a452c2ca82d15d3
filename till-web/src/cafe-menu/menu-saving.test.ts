import { afterEach, expect, it, vi } from 'vitest';
import { scriptedTill } from '../testing/screen.ts';
import { requestWithoutId } from '../ui/sending/request-without-id.ts';
import { saveCombo, saveGroup } from './menu-saving.ts';

afterEach(() => vi.unstubAllGlobals());

it('after a lost answer changes the formule that was made, and not an older one of its name', async () => {
  const combos = [{ comboId: 'old', nameFr: 'Matin' }];
  const changed: unknown[] = [];
  scriptedTill({
    'GET /api/cafe/menu': () => ({ combos }),
    'POST /api/cafe/combos': ({ comboId }) => {
      if (!comboId) {
        combos.push({ comboId: 'made', nameFr: 'Matin' });
        throw new TypeError('lost');
      }
      changed.push(comboId);
      return {};
    },
  });
  const request = requestWithoutId();
  await expect(saveCombo(request, { nameFr: 'Matin', price: '25.00', slots: [] })).rejects.toThrow(
    'unreachable',
  );
  await saveCombo(request, { nameFr: 'Matin', price: '26.00', slots: [] });
  expect(changed).toEqual(['made']);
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
  const options = [soy, { nameFr: 'Avoine' }, { nameFr: 'Riz' }].map((one) => ({ ...one, priceDelta: '0' }));
  await saveGroup(requestWithoutId(), {
    groupId: 'milk',
    nameFr: 'Lait',
    minChoices: 0,
    maxChoices: 1,
    options,
  });
  expect(sent).toEqual(['soy', 'oat', undefined]);
});
