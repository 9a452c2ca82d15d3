/*
 * Draws the option group form against a scripted till and checks that its one save button also
 * sends the ingredient effects typed in an open panel. It opens the panel of an option, types a
 * quantity without saving the panel itself, saves the group, then looks at the requests that were
 * sent and their order.
 */
import { expect, it } from 'vitest';
import type { CafeMenuAnswer, MenuGroup } from '../api/records/cafe.ts';
import type { SessionSummary } from '../api/records/session.ts';
import { SessionContext } from '../api/session.ts';
import { scriptedTill, testScreen } from '../testing/screen.ts';
import { OptionGroupForm } from './option-group-form.tsx';

const screen = testScreen();
const nothing = async () => {};

it('saving a group takes along what was typed of its options’ ingredients', async () => {
  // Two stored options, so that the test can tell an option with typed effects from one without.
  const options = ['shot', 'syrup'].map((optionId) => ({
    optionId,
    nameFr: optionId,
    priceDelta: '0.00',
    active: true,
  }));
  const group = { groupId: 'extras', nameFr: 'Extras', minChoices: 0, maxChoices: 2, active: true, options };
  const effect = {
    effectId: 'e',
    kind: 'add' as const,
    ingredientId: 'beans',
    ingredientUnit: 'kg' as const,
    quantity: '0.007',
  };
  // The group and the effects have separate calls, so each needs its own answer.
  const asked = scriptedTill({
    'GET /api/cafe/ingredients': [{ productId: 'beans', nameFr: 'Café', unit: 'kg' }],
    'GET /api/cafe/menu': { groups: [group] },
    'GET /api/cafe/options/shot/effects': { effects: [effect] },
    'GET /api/cafe/options/syrup/effects': { effects: [] },
    'POST /api/cafe/modifier-groups': {},
    'POST /api/cafe/options/shot/effects': { effects: [effect] },
  });
  await screen.draw(
    <SessionContext
      value={{ me: { locale: { currency: 'MAD' } } as SessionSummary, refresh: nothing, logout: nothing }}
    >
      <OptionGroupForm
        group={group as unknown as MenuGroup}
        menu={{ groups: [group], products: [] } as unknown as CafeMenuAnswer}
        products={[]}
        onSaved={nothing}
        onClose={nothing}
      />
    </SessionContext>,
  );
  await screen.press('Effet par défaut');
  // The stored unit is kg but the field takes thousandths of it: 9 typed here is expected as 0.009
  // below.
  await screen.write('Quantité ajoutée (effet 1)', '9');
  await screen.press('Enregistrer le groupe');
  // Leaves out the GET requests that the form and its panel make while loading.
  const saved = asked.filter(({ request }) => request.startsWith('POST'));
  // The group has to come before the effects, and 'syrup', where nothing was typed, must cause no
  // request.
  expect(saved.map(({ request }) => request)).toEqual([
    'POST /api/cafe/modifier-groups',
    'POST /api/cafe/options/shot/effects',
  ]);
  expect(saved[1]?.body).toMatchObject({ effects: [{ ingredientId: 'beans', quantity: '0.009' }] });
});
