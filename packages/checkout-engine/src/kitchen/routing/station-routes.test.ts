import { openCafeShop } from '@kavru/tests/support/cafe-shop';
import { insertRow } from '@kavru/tests/support/rows';
import { expect, it } from 'vitest';
import { CafeHubHasSecondariesError, CafeTillIsSecondaryError } from '../../cafe/till-errors.ts';
import { validateScreenShape } from './screen-shape.ts';

it('sends to paper whatever no screen could get', () => {
  const { engine, db, tenantId, atTill, send } = openCafeShop();
  const now = Date.now();
  const routes = (at = now) => ['cuisine', 'bar'].map((id) => engine.effectiveKitchenRoute(tenantId, id, at));
  engine.setKdsStationRoute({ ...atTill, station: 'cuisine', route: 'screen' });
  engine.setKdsStationRoute({ ...atTill, station: 'bar', route: 'none' });
  expect(routes()).toEqual(['printer', 'none']);
  engine.setKdsSetting({ ...atTill, enabled: true });
  expect(send().tickets).toMatchObject([
    { route: 'screen', delivery: 'pending' },
    { route: 'none', delivery: 'sent', deliveredVia: 'till' },
  ]);

  engine.setKdsSetting({ ...atTill, enabled: false });
  insertRow(db, 'cafe_link', {
    tenant_id: tenantId,
    status: 'active',
    last_ok_at: new Date(now).toISOString(),
    hub_state_json: JSON.stringify({ routes: { cuisine: 'both', bar: 'pigeon' } }),
  });
  expect([routes(), routes(now + 16_000)]).toEqual([
    ['both', 'printer'],
    ['printer', 'printer'],
  ]);
  expect(() => engine.setKdsSetting({ ...atTill, enabled: true })).toThrow(CafeTillIsSecondaryError);
});

it('stores only settings that are sound and differ', () => {
  const { engine, db, tenantId, atTill, cashier } = openCafeShop();
  const set = (patch: object) => () => engine.setKdsSetting({ ...atTill, ...patch });
  expect(set({ port: 1023 })).toThrow('port must be an integer from 1024 to 65535');
  expect(set({ ackTimeoutS: '60' })).toThrow('ackTimeoutS must be an integer from 30 to 900');
  expect(set({ enabled: null })).toThrow('enabled must be a boolean');
  expect(set({ ...cashier, port: 5000 })).toThrow('configure the kitchen screen');
  set({ port: 4318 })();
  expect(db.get('SELECT 1 FROM kds_setting')).toBeUndefined();

  expect(set({ enabled: true, port: 5000 })()).toMatchObject({ enabled: true, port: 5000, ackTimeoutS: 120 });
  insertRow(db, 'kds_screen', { tenant_id: tenantId, kind: 'till', status: 'active' });
  expect(set({ enabled: false })).toThrow(CafeHubHasSecondariesError);

  const shape = (kind: string, stations: string[]) =>
    validateScreenShape(db, tenantId, { kind, stations, label: ' A ' });
  expect(shape('kitchen', ['bar', 'cuisine', 'bar'])).toEqual({
    kind: 'kitchen',
    stations: ['cuisine', 'bar'],
    label: 'A',
  });
  expect(() => shape('kitchen', ['grill'])).toThrow(
    'unknown kitchen station "grill" (expected cuisine, bar)',
  );
  expect(() => shape('till', ['bar'])).toThrow('a paired till has no station');
});
