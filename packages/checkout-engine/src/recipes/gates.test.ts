import { expect, test } from 'vitest';
import { openRecipeCafe } from '../../../../tests/support/recipe-cafe.ts';
import { insertRow } from '../../../../tests/support/rows.ts';

const [PERMISSION, PACK, EPOCH] = ['PermissionDeniedError', 'CafePackDisabledError', 'TenantIsolationError'];

test.each([
  ['saveRecipe', [PERMISSION, PACK]],
  ['removeRecipe', [PERMISSION, PACK]],
  ['saveOptionEffects', [PERMISSION, PACK]],
  ['createIngredient', [PERMISSION, PACK]],
  ['setIngredient', [PERMISSION, PACK]],
  ['saveIngredientPacks', [PERMISSION, PACK]],
  ['savePreparation', [PERMISSION, PACK]],
  ['removePreparation', [PERMISSION, PACK]],
  ['postIngredientCount', [PERMISSION, PACK, EPOCH]],
  ['postIngredientWaste', [PACK, EPOCH, PERMISSION]],
  ['postProduction', [PACK, EPOCH, PERMISSION]],
  ['setOptionSoldOut', [PACK, EPOCH]],
] as const)('%s refuses in the order %j', (method, expected) => {
  const shop = openRecipeCafe();
  const role = { role_id: 'trainee', tenant_id: shop.tenantId, permissions: '[]', status: 'active' };
  insertRow(shop.db, 'staff_role', role);
  shop.db.run("UPDATE staff SET role_id = 'trainee' WHERE role = 'cashier'");
  const request = { ...shop.atTill, sessionId: shop.cashier.sessionId, deviceEpoch: 'restored' };
  shop.db.run('UPDATE cafe_setting SET enabled = 0');
  // Each refusal is lifted in turn, until the empty request itself is what is refused.
  const lifts = new Map<string, () => unknown>([
    [PERMISSION, () => Object.assign(request, { sessionId: shop.owner.sessionId })],
    [PACK, () => shop.db.run('UPDATE cafe_setting SET enabled = 1')],
    [EPOCH, () => Object.assign(request, { deviceEpoch: shop.atTill.deviceEpoch })],
  ]);
  const met: string[] = [];
  for (const _ of lifts) {
    try {
      shop.engine[method](request as never);
    } catch (error) {
      const { name } = (error as Error).constructor;
      if (lifts.get(name)?.()) met.push(name);
    }
  }
  expect(met).toEqual(expected);
});
