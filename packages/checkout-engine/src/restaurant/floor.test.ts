/*
 * Tests the floor plan and the live floor through a shop's engine and through the replica and
 * state functions directly. Each test opens its own shop, and the replica tests open a second one
 * to act as the hub. They cover refused edits, version counting, taking over a plan, the statuses
 * of a meal and the indexes behind frequent reads. Steps within a test build on one another, so
 * their order matters.
 */
import { of } from '@kavru/tests/support/catalogue';
import { queryPlansOf } from '@kavru/tests/support/query-plans';
import { refusalOf } from '@kavru/tests/support/refusals';
import { openRestaurant } from '@kavru/tests/support/restaurant-shop';
import { insertRow } from '@kavru/tests/support/rows';
import { openSellingShop } from '@kavru/tests/support/selling-shop';
import { expect, test } from 'vitest';
import { ensureCategory } from '../catalogue/categories.ts';
import { claimedCourseFires, screenFireCandidates } from './fire-views.ts';
import { applyFloorReplica, floorReplicaFor } from './floor-replica.ts';
import { floorState } from './floor-state.ts';

test('a refused edit changes nothing of the plan, its version included', () => {
  const { engine, owner, tenantId, table, areaId, t1, t2, seat } = openRestaurant();
  // The open check at t1 is what makes archiving that table fail as busy.
  seat([of('coffee', '1')]);
  const before = engine.listFloor(tenantId);
  // Starts from a table that would be accepted under the free label T3, so the one changed field
  // is the reason for the refusal.
  const save = (more: object) => () => engine.saveTable({ ...table, label: 'T3', ...more });
  // The first position is good and the second names no table, so the closing comparison also shows
  // that t2 was not moved on its own.
  const positions = [t2, 'nowhere'].map((tableId) => ({ tableId, x: 5, y: 5 }));
  // Each case pairs an edit with the part of its refusal that matters. On 24 columns, x 22 with w
  // 3 would end at 25, so the size is at fault, while x 24 is itself past the last column, 23. The
  // label " t1 " clashes with T1 because spaces and case do not set labels apart.
  const cases: [() => unknown, object][] = [
    [save({ x: 22, w: 3 }), { reason: 'size' }],
    [save({ x: 24 }), { reason: 'position', message: 'x is 0..23 and y 0..15' }],
    [save({ y: '3' }), { reason: 'position' }],
    [save({ seats: 31 }), { reason: 'seats' }],
    [save({ shape: 'oval' }), { reason: 'shape' }],
    [save({ label: 'x'.repeat(13) }), { reason: 'label' }],
    [save({ label: ' t1 ' }), { kind: 'TableLabelTakenError', tableId: t1 }],
    [save({ areaId: 'nowhere' }), { kind: 'AreaNotFoundError' }],
    [() => engine.moveTables({ ...owner, positions }), { kind: 'TableNotFoundError', tableId: 'nowhere' }],
    [() => engine.archiveTable({ ...owner, tableId: t1 }), { kind: 'RestaurantTableBusyError' }],
    [() => engine.archiveArea({ ...owner, areaId }), { tables: 2 }],
    [() => engine.saveArea({ ...owner, nameFr: ' ' }), { reason: 'area_name' }],
    [() => engine.setCategoryCourse({ ...owner, categoryId: 'cake', course: 4 }), { reason: 'course' }],
    [() => engine.setCategoryCourse({ ...owner, categoryId: 'soup', course: 1 }), { reason: 'category' }],
  ];
  for (const [edit, refusal] of cases) expect(refusalOf(edit)).toMatchObject(refusal);
  // Cake is on course 3 already, so this edit is accepted but changes nothing, and the version
  // must not rise for it.
  engine.setCategoryCourse({ ...owner, categoryId: 'cake', course: 3 });
  expect(engine.listFloor(tenantId)).toEqual(before);
});

test('an archived table frees its label, and the plan is read area by area, row by row', () => {
  const { engine, owner, tenantId, table, t1, t2 } = openRestaurant();
  const { floorVersion } = engine.listFloor(tenantId);
  const { areaId } = engine.saveArea({ ...owner, nameFr: 'Terrasse', nameAr: 'شرفة' });
  // The second save leaves out nameAr, which must keep its value rather than be cleared.
  expect(engine.saveArea({ ...owner, areaId, nameFr: 'Patio' })).toMatchObject({
    nameAr: 'شرفة',
    sortOrder: 1,
  });
  engine.archiveTable({ ...owner, tableId: t1 });
  // Takes the label just freed, in other case, and fits the grid exactly: 22 + 2 = 24 columns.
  engine.saveTable({ ...table, label: 't1', x: 22, y: 9, w: 2 });
  const floor = engine.moveTables({ ...owner, positions: [{ tableId: t2, x: 0, y: 0, areaId }] });
  // The new t1 stands at row 9 and T2 at row 0, yet t1 comes first, because the order of areas
  // goes before the position inside them.
  expect(floor.tables.map(({ label }) => label)).toEqual(['t1', 'T2']);
  // Five edits, each counted once: two area saves, one archive, one table save and one move.
  expect(floor.floorVersion).toBe(floorVersion + 5);
});

test("a secondary takes over the hub's plan whole or not at all, and cannot edit it", () => {
  const hub = openRestaurant();
  const { engine, db, tenantId, owner } = openRestaurant();
  // Sends the hub's current plan, passed through a change that can spoil it first; by default it
  // goes unchanged.
  const send = (change = (floor: object) => floor) =>
    applyFloorReplica(db, tenantId, change(floorReplicaFor(hub.db, hub.tenantId)!));
  expect(send()).toBe(true);

  // Swaps the two labels on the hub by way of X, since a direct swap would put one label on two
  // active tables. The secondary sees just the result, in which each table takes a label that the
  // other still holds there.
  for (const [tableId, label] of [
    [hub.t1, 'X'],
    [hub.t2, 'T1'],
    [hub.t1, 'T2'],
  ] as const) {
    hub.engine.saveTable({ ...hub.table, tableId, label });
  }
  // Taken after the hub's swap but before it is sent, so the secondary still has the old labels
  // here.
  const before = engine.listFloor(tenantId);
  const { tables, version } = floorReplicaFor(hub.db, hub.tenantId)!;
  // Each fault goes on all tables at once. "twice" is a sound label by itself and fails only
  // because both active tables then carry it.
  for (const fault of [
    { label: 'x'.repeat(13) },
    { label: 'twice' },
    { archivedAt: 'yesterday' },
    { x: 24 },
  ]) {
    expect(send((floor) => ({ ...floor, tables: tables.map((table) => ({ ...table, ...fault })) }))).toBe(
      false,
    );
  }
  expect(engine.listFloor(tenantId)).toEqual(before);

  // The same plan without a fault is accepted, so the refusals above came from the faults and not
  // from the swap.
  expect(send()).toBe(true);
  expect(engine.listFloor(tenantId)).toEqual(hub.engine.listFloor(hub.tenantId));
  expect(floorReplicaFor(hub.db, hub.tenantId, version)).toBeNull();
  // A number ahead of the hub's is still a different one, so the plan is sent.
  expect(floorReplicaFor(hub.db, hub.tenantId, version + 1)).not.toBeNull();

  // An active link is what turns this shop into a managed secondary; up to here it could still
  // edit its plan.
  insertRow(db, 'cafe_link', { tenant_id: tenantId, status: 'active' });
  expect(engine.listFloor(tenantId).managedByHub).toBe(true);
  expect(() => engine.saveArea({ ...owner, nameFr: 'Bar' })).toThrow('managed by the café hub');
});

test("the hub's courses hold for the secondary's own categories of the same names, even those that come later", () => {
  const hub = openRestaurant();
  const { engine, db, tenantId } = openSellingShop({});
  // Exists before the plan arrives, under an id of this shop's own, so the hub's course has to
  // find it by name.
  const mains = ensureCategory(db, tenantId, 'Tajine');
  applyFloorReplica(db, tenantId, floorReplicaFor(hub.db, hub.tenantId));
  // The floor is read before ensureCategory runs for "cake", so its id can match only if applying
  // the plan had already made that category.
  expect(engine.listFloor(tenantId).categoryCourses).toEqual(
    expect.arrayContaining([
      { categoryId: mains, course: 2 },
      { categoryId: ensureCategory(db, tenantId, 'cake'), course: 3 },
    ]),
  );
});

test('a table shows how far its meal has come', () => {
  const { engine, db, tenantId, on, seat, orderMore, check, pay, t1, t2 } = openRestaurant();
  // Reads the first table of the plan, t1, at a given moment or at the present.
  const table = (now?: number) => engine.floorState(tenantId, now ? { now } : {}).tables[0]!;
  const orderId = seat([of('salad', '1'), of('tajine', '1')]);
  // Salad, course 1, is fired on seating while tajine, course 2, waits, and one held course is
  // enough for "suite".
  expect(table()).toMatchObject({
    status: 'suite',
    checks: [{ payable: '120.50', firedCourses: [1], heldCourses: [2], nextCourse: 2, heldHere: true }],
  });
  engine.fireCourse(on(orderId));
  expect(table().status).toBe('en_cuisine');
  engine.printCheckBill(on(orderId));
  const other = seat([of('coffee', '1')]);
  expect(table()).toMatchObject({ status: 'addition', checkCount: 2 });
  // The added cake makes a new revision, so the printed bill is stale, and its course is still
  // held: the first check falls back to "suite".
  orderMore(orderId, of('cake', '1'));
  expect(table().checks.map(({ status }) => status)).toEqual(['suite', 'en_cuisine']);

  const seated = Date.parse(check(orderId).seatedAt!);
  // One millisecond short of 90 minutes rounds down to 89 and is not yet a long stay.
  expect([-1, 0].map((ms) => table(seated + 90 * 60_000 + ms).longStay)).toEqual([false, true]);
  pay(orderId);
  db.run("UPDATE cafe_order SET replica_of = 'other-till' WHERE order_id = ?", other);
  // Broken JSON must read as a check without lines, hence "ouverte" below, and not make the whole
  // floor fail.
  db.run("UPDATE cafe_order_revision SET lines_json = '{' WHERE order_id = ?", other);
  // With its table archived the check becomes an orphan, and its label T1 comes from the order
  // row.
  db.run("UPDATE dining_table SET archived_at = 'now' WHERE table_id = ?", t1);
  const { tables, orphanChecks } = engine.floorState(tenantId);
  expect(tables).toMatchObject([{ tableId: t2, status: 'libre' }]);
  expect(orphanChecks).toMatchObject([
    { orderId: other, tableLabel: 'T1', status: 'ouverte', heldHere: false },
  ]);
  expect(orphanChecks?.[0]).not.toHaveProperty('payable');
});

test('what is asked all day reads the open checks and the recent fires, never the history', () => {
  const { engine, tenantId, seat } = openRestaurant();
  seat([of('salad', '1')]);
  const plans = queryPlansOf(engine, (db) => {
    floorState(db, tenantId);
    claimedCourseFires(db, tenantId, '2026');
    screenFireCandidates(db, tenantId, '2026');
  }).join('\n');
  expect(plans).toMatch(/SEARCH o USING INDEX idx_cafe_order_open_check/);
  expect(plans).toMatch(/SEARCH f USING INDEX idx_course_fire_time \(tenant_id=\? AND <expr>>\?\)/);
  expect(plans).toMatch(/SEARCH a (EXISTS )?USING INDEX idx_audit_course_fired/);
  // The pattern names tables by their aliases in the SQL, so a scan under a new alias would pass
  // unseen until it is added here.
  expect(plans).not.toMatch(/SCAN (o|f|a|r|t|cafe_order|audit_event)\b/);
});
