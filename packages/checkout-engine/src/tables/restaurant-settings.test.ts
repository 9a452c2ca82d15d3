import { of } from '@kavru/tests/support/catalogue';
import { refusalOf } from '@kavru/tests/support/refusals';
import { openRestaurant } from '@kavru/tests/support/restaurant-shop';
import { everyRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, test } from 'vitest';
import { RestaurantNeedsCafeError } from './errors.ts';

test('the pack needs the café, and brings its first area only once', () => {
  const { engine, db, owner, tenantId } = openTestShop();
  expect(() => engine.setRestaurantSetting({ ...owner, enabled: true })).toThrow(RestaurantNeedsCafeError);
  engine.setCafeSetting({ ...owner, enabled: true });

  const on = engine.setRestaurantSetting({
    ...owner,
    enabled: true,
    coversPrompt: 'off',
    longStayMinutes: 90,
  });
  expect(on).toMatchObject({ enabled: true, coversPrompt: 'off', longStayMinutes: 90, floorVersion: 1 });
  const { areaId, nameFr } = engine.listFloor(tenantId).areas[0]!;
  expect(nameFr).toBe('Salle');
  expect(
    db.all("SELECT action, detail FROM audit_event WHERE action LIKE 'restaurant.%' ORDER BY seq"),
  ).toEqual([
    { action: 'restaurant.pack_set', detail: JSON.stringify({ enabled: true, createdAreaId: areaId }) },
    { action: 'restaurant.settings_set', detail: '{"coversPrompt":"off"}' },
  ]);

  engine.archiveArea({ ...owner, areaId });
  engine.setRestaurantSetting({ ...owner, enabled: false });
  engine.setRestaurantSetting({ ...owner, enabled: true });
  expect(engine.listFloor(tenantId)).toMatchObject({ areas: [], floorVersion: 2 });

  const before = everyRow(db);
  engine.setRestaurantSetting({ ...owner, enabled: true, coversPrompt: 'off' });
  expect(everyRow(db).restaurant_setting).toEqual(before.restaurant_setting);
  expect(everyRow(db).audit_event).toEqual(before.audit_event);
});

test("an open check keeps the pack on and the till out of a hub, unless it is another till's", () => {
  const { engine, db, owner, tenantId, seat } = openRestaurant();
  seat([of('coffee', '1')]);
  const switchOff = () => engine.setRestaurantSetting({ ...owner, enabled: false });
  expect(refusalOf(switchOff)).toMatchObject({ kind: 'RestaurantBusyError', openChecks: 1 });
  expect(refusalOf(() => engine.assertCanJoinCafeHub(tenantId))).toMatchObject({ openChecks: 1 });

  db.run("UPDATE cafe_order SET replica_of = 'other-till'");
  expect(switchOff().enabled).toBe(false);
});
