/*
 * Exercises the audit trail on a fresh test shop: how rows are chained, verified, batched for the
 * cloud and listed. `insert` writes a row through the engine's database, with the shared `entry`
 * as its default, and `stored` reads back the sequence number and the raw detail text. Numbers
 * start at 1 in each test because the shop is opened anew, and the expected values rely on that.
 */
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, expect, it } from 'vitest';
import { insertAuditEvent } from './audit-log.ts';
import type { AuditEntry } from './context-types.ts';
import { withTransaction } from './store/transaction.ts';

let shop: TestShop;
let entry: AuditEntry;
beforeEach(() => {
  shop = openTestShop();
  const { tenantId, device } = shop;
  entry = {
    tenantId,
    deviceId: device.deviceId,
    staffId: null,
    action: 'shift.opened',
    subjectType: 'shift',
    subjectId: 's',
  };
});

const insert = (more: Partial<AuditEntry> = {}) => insertAuditEvent(shop.engine.db, { ...entry, ...more });
const stored = (auditId: string) =>
  shop.db.get<{ seq: number; detail: string | null }>(
    'SELECT seq, detail FROM audit_event WHERE audit_id = ?',
    auditId,
  );

it('keeps one unbroken chain, whatever failed or was written beside it', () => {
  expect(stored(insert())).toEqual({ seq: 1, detail: null });
  expect(() =>
    withTransaction(shop.db, () => {
      // This insert joins the open transaction and vanishes with it, so its number 2 is free for
      // the next row.
      insert();
      throw new Error('the sale failed');
    }),
  ).toThrow('the sale failed');
  // The staff directory writes rows outside the chain.
  shop.db.run(
    `INSERT INTO audit_event (audit_id, tenant_id, device_id, action, subject_type, subject_id, occurred_at)
     VALUES ('x', ?, ?, 'staff.synced_change', 'staff', 's', '2026-03-07T10:00:00.000Z')`,
    shop.tenantId,
    shop.device.deviceId,
  );
  // The chain belongs to the device, so a row of another tenant continues it. Row 'x' has no
  // `seq`, and both the tail lookup and the verification skip it.
  expect(stored(insert({ detail: {}, tenantId: 'another tenant' }))).toEqual({ seq: 2, detail: '{}' });
  expect(shop.engine.verifyAuditChain(shop.device.deviceId)).toEqual({
    count: 2,
    verifiedThrough: 2,
    breaks: [],
  });
  expect(shop.engine.verifyAuditChain('nobody')).toEqual({ count: 0, verifiedThrough: 0, breaks: [] });
});

it('shows a row that somebody changed', () => {
  insert({ detail: { float: '500.00' } });
  insert();
  shop.db.run(`UPDATE audit_event SET detail = '{"float":"50.00"}' WHERE seq = 1`);
  // Only row 1 breaks: its detail no longer matches its hash, while row 2 still links to the hash
  // stored in row 1. Nothing before the break counts as verified, hence 0.
  expect(shop.engine.verifyAuditChain(shop.device.deviceId)).toEqual({
    count: 2,
    verifiedThrough: 0,
    breaks: [{ seq: 1, kind: 'hash_mismatch' }],
  });
});

it('sends every row to the cloud once, in batches', () => {
  withTransaction(shop.db, () => {
    for (let i = 0; i < 450; i++) insert({ detail: { b: 1, a: i } });
  });
  const { tenantId, device, engine } = shop;
  // Two batches of 200 take rows 1 to 400, the next call takes the remaining 50, and the last one
  // finds nothing past the stored cursor.
  expect(engine.enqueueAuditBatches(tenantId, device.deviceId, 2)).toBe(2);
  expect(engine.enqueueAuditBatches(tenantId, device.deviceId)).toBe(1);
  expect(engine.enqueueAuditBatches(tenantId, device.deviceId)).toBe(0);
  const batches = engine
    .listPendingOutbox()
    .map(
      (event) =>
        (event.payload as { auditBatch: { fromSeq: number; toSeq: number; entries: object[] } }).auditBatch,
    );
  expect(batches.map(({ fromSeq, toSeq }) => [fromSeq, toSeq])).toEqual([
    [1, 200],
    [201, 400],
    [401, 450],
  ]);
  // Tenant and device are missing from the entries because the event itself carries them.
  expect(Object.keys(batches[0]!.entries[0]!)).toEqual([
    'seq',
    'auditId',
    'staffId',
    'action',
    'subjectType',
    'subjectId',
    'detail',
    'occurredAt',
    'prevHash',
    'hash',
  ]);
  // The detail travels as the stored text, with "b" still before "a"; parsing and sorting it would
  // change what the hash covers.
  expect(batches[2]!.entries.at(-1)).toMatchObject({ seq: 450, detail: '{"b":1,"a":449}' });
});

it('lists the newest first and survives any limit that a query text brings', () => {
  const occurredAt = '2026-03-07T10:00:00.000Z';
  withTransaction(shop.db, () => {
    // All rows share one time, so only the insertion order can decide which is newest.
    for (let i = 0; i < 101; i++) insert({ occurredAt, subjectId: String(i), detail: { i } });
  });
  const ids = (limit?: number) =>
    shop.engine
      .listAuditEvents(shop.tenantId, limit === undefined ? {} : { limit })
      .map((event) => event.subjectId);
  // A fraction is cut to 2, zero is raised to 1, and NaN gives the default of 100. 5000 exceeds
  // the maximum of 1000, which still covers all 101 rows.
  expect(ids(2.5)).toEqual(['100', '99']);
  expect(ids(0)).toHaveLength(1);
  expect(ids(5000)).toHaveLength(101);
  expect(ids()).toHaveLength(100);
  expect(ids(Number.NaN)).toHaveLength(100);
  expect(shop.engine.listAuditEvents(shop.tenantId, { limit: 1 })[0]).toMatchObject({ detail: { i: 100 } });
});
