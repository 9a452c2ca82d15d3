import { openBreakfastCafe } from '@kavru/tests/support/breakfast-menu';
import { queryPlansOf } from '@kavru/tests/support/query-plans';
import { refusalOf } from '@kavru/tests/support/refusals';
import { insertRow } from '@kavru/tests/support/rows';
import { NOON } from '@kavru/tests/support/selling-shop';
import { describe, expect, it } from 'vitest';
import { type SaveCafeStation, stationAggregateId } from './station-editor.ts';
import { stationUses } from './station-uses.ts';

function openKitchen() {
  const shop = openBreakfastCafe();
  const { engine, db, owner, tenantId } = shop;
  return {
    ...shop,
    save: (labelFr: string, more: Partial<SaveCafeStation> = {}) =>
      engine.saveCafeStation({ ...owner, labelFr, ...more }),
    archive: (stationId: string) => engine.archiveCafeStation({ ...owner, stationId, now: NOON }),
    restore: (stationId: string) => engine.restoreCafeStation({ ...owner, stationId }),
    facts: () =>
      db
        .all<{ payload_json: string }>(
          "SELECT payload_json FROM outbox WHERE event_type = 'cafe_station.defined'",
        )
        .map((row) => JSON.parse(row.payload_json).station),
    addScreen: (label: string, stations: string[]) =>
      insertRow(db, 'kds_screen', {
        tenant_id: tenantId,
        kind: 'kitchen',
        label,
        credential_hash: label,
        stations_json: JSON.stringify(stations),
      }),
  };
}

describe('a station that is refused', () => {
  const { save, facts } = openKitchen();

  it.each<[object, string, Partial<SaveCafeStation>]>([
    [{ reason: 'label' }, ' ', { stationId: 'bar' }],
    [{ reason: 'label' }, 'x'.repeat(25), {}],
    [{ reason: 'label_ar' }, 'Gril', { labelAr: 'ش'.repeat(25) }],
    [{ reason: 'unknown' }, 'Gril', { stationId: 'poste_c' }],
    [{ reason: 'fallback' }, 'Bar', { stationId: 'bar', fallback: 'bar' }],
    [{ stationId: 'bar' }, ' Bar ', {}],
  ])('with %j leaves no trace', (refusal, labelFr, more) => {
    expect(refusalOf(() => save(labelFr, more))).toMatchObject(refusal);
    expect(facts()).toEqual([]);
  });
});

it('has six stations at most, and never gives an id twice', () => {
  const { save, archive, restore } = openKitchen();
  expect(['C', 'D', 'E', 'F'].map((label) => save(label).stationId)).toEqual(
    [...'cdef'].map((letter) => `poste_${letter}`),
  );
  expect(refusalOf(() => save('G'))).toMatchObject({ reason: 'limit' });
  archive('poste_c');
  expect(refusalOf(() => save('C', { stationId: 'poste_c' }))).toMatchObject({ reason: 'archived' });
  expect(save('c').stationId).toBe('poste_g');
  expect(refusalOf(() => restore('poste_c'))).toMatchObject({ reason: 'limit' });
  archive('poste_d');
  expect(refusalOf(() => restore('poste_c'))).toMatchObject({ stationId: 'poste_g' });

  for (const letter of 'hijklmnopqrstuvwxyz') archive(save(letter).stationId);
  expect(refusalOf(() => save('27'))).toMatchObject({ reason: 'exhausted' });
});

it('tells the back office of every change but that of the output alone', () => {
  const { engine, tenantId, save, archive, restore, facts } = openKitchen();
  save('Four');
  const { stationId } = save('Gril', { labelAr: 'مشوى', fallback: 'poste_c' });
  save('Gril', { stationId, output: 'screen' });
  expect(engine.listKdsStationRoutes(tenantId)).toContainEqual({ station: stationId, route: 'screen' });
  for (const archived of [stationId, stationId, 'poste_c']) archive(archived);
  expect(restore(stationId)).toMatchObject({ labelAr: 'مشوى', fallback: 'auto', archived: false });

  const told = facts().filter((fact) => fact.stationId === stationId);
  expect(told.map((fact) => fact.archived)).toEqual([false, true, false]);
  expect(stationAggregateId('t1', 'cuisine')).toBe('1f5343d7-c017-5811-ae39-454c4cd9b2ff');
});

it('names all that still uses a station at once', () => {
  const { engine, db, owner, tenantId, save, archive, addScreen } = openKitchen();
  engine.saveCafeProductSettings({ ...owner, productId: 'juice', station: 'bar' });
  insertRow(db, 'cafe_category_station', { tenant_id: tenantId, station: 'bar' });
  save('Chaud', { stationId: 'cuisine', fallback: 'bar' });
  addScreen('Comptoir', ['bar']);
  const refusal = refusalOf(() =>
    engine.archiveCafeStation({ ...owner, stationId: 'bar', deviceDefaultStation: 'bar' }),
  );
  expect(refusal).toHaveProperty('uses', [
    { reason: 'products', count: 1 },
    { reason: 'categories', count: 1 },
    { reason: 'options', count: 1 },
    { reason: 'default_station' },
    { reason: 'fallback_of', stationId: 'cuisine' },
    { reason: 'screen_only_station', screenLabel: 'Comptoir' },
  ]);

  addScreen('Passe', ['cuisine', 'bar']);
  archive('cuisine');
  expect(db.all('SELECT stations_json, stations_rev FROM kds_screen ORDER BY rowid')).toEqual([
    { stations_json: '["bar"]', stations_rev: null },
    { stations_json: '["bar"]', stations_rev: 1 },
  ]);
  expect(stationUses(engine.db, tenantId, 'bar')[0]).toEqual({ reason: 'last_station' });
});

it.each([
  ['17 hours old', {}, {}, 1],
  ['19 hours old', { created_at: '2026-01-14T16:00:00.000Z' }, {}, 0],
  ['handed over', { handed_over_at: 'x' }, {}, 0],
  ['cancelled', { status: 'cancelled' }, {}, 0],
  ['ready', {}, { ready_at: 'x' }, 0],
  ['ready only on a superseded ticket', {}, { ready_at: 'x', delivery: 'superseded' }, 1],
])('waits for an order that is %s: %j %j', (_case, order, latest, count) => {
  const { engine, db, tenantId } = openKitchen();
  const ids = { tenant_id: tenantId, order_id: 'o1' };
  const sent = { business_date: '2026-01-14', created_at: '2026-01-14T18:00:00.000Z' };
  insertRow(db, 'cafe_order', {
    ...ids,
    ...sent,
    mode: 'emporter',
    payment: 'now',
    status: 'paid',
    ...order,
  });
  const ticket = { ...ids, station: 'cuisine', kind: 'new' };
  insertRow(db, 'kitchen_ticket', { ...ticket, revision: 1 });
  insertRow(db, 'kitchen_ticket', { ...ticket, revision: 2, ...latest });

  expect(stationUses(engine.db, tenantId, 'cuisine', { now: NOON })).toEqual(
    count ? [{ reason: 'live_tickets', count }] : [],
  );
  expect(queryPlansOf(engine, (db) => stationUses(db, tenantId, 'cuisine')).join()).toContain('created_at>');
});
