import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, expect, it } from 'vitest';
import {
  customerSyncSnapshot,
  enqueueLedgerEntry,
  type CustomerSnapshot as Profile,
} from './cloud-events.ts';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

/** A customer from before the shop told the cloud about its customers. */
const addOldCustomer = (customerId: string, createdAt = '2026-01-01') =>
  insertRow(shop.db, 'customer', {
    customer_id: customerId,
    tenant_id: shop.tenantId,
    display_name: customerId,
    created_at: createdAt,
  });
const addOldEntry = (entryId: string, customerId: string, kind: string) =>
  insertRow(shop.db, 'customer_ledger_entry', {
    entry_id: entryId,
    tenant_id: shop.tenantId,
    customer_id: customerId,
    kind,
    amount: '5.00',
  });
const sent = () => shop.engine.listPendingOutbox().map((event) => [event.eventType, event.aggregateId]);

it('the cloud learns a customer before what happened on their account, and each entry once', () => {
  const { engine, tenantId, device } = shop;
  addOldCustomer('awa');
  addOldEntry('sale', 'awa', 'credit_sale');
  addOldEntry('paid', 'awa', 'repayment');
  for (const entryId of ['sale', 'paid', 'paid', 'unknown']) {
    enqueueLedgerEntry(engine.db, tenantId, device.deviceId, entryId);
  }
  expect(sent()).toEqual([
    ['customer.upserted', 'awa'],
    ['customer.ledger_entry', 'paid'],
  ]);
  const entry = { entryId: 'paid', customerId: 'awa', kind: 'repayment', amount: '5.00', staffId: '0' };
  expect(engine.listPendingOutbox()[1]!.payload).toEqual({
    entry: { ...entry, note: null, occurredAt: '0' },
  });
});

it('a profile names the group only once somebody decided about it', () => {
  const { db } = shop;
  addOldCustomer('awa');
  expect(Object.keys(customerSyncSnapshot(db, 'awa'))).toEqual([
    'customerId',
    'displayName',
    'phone',
    'creditCeiling',
    'active',
    'createdAt',
    'snapshotAt',
  ]);
  db.run("UPDATE customer SET group_set_at = '2026-02-01T00:00:00.000Z'");
  expect(customerSyncSnapshot(db, 'awa')).toMatchObject({
    groupId: null,
    groupSetAt: '2026-02-01T00:00:00.000Z',
  });
});

it('a change is later than every profile that the other tills have, also on a till whose clock is behind', () => {
  const { engine, tenantId, owner } = shop;
  const customerId = 'abcdef00-0000-4000-8000-00000000000a';
  const snapshotAt = new Date(Date.now() + 600_000).toISOString();
  const group = { groupId: null, groupSetAt: snapshotAt };
  const awa = {
    customerId,
    displayName: 'Awa',
    phone: null,
    active: true,
    createdAt: snapshotAt,
    snapshotAt,
  };
  engine.applyCustomerDirectory(tenantId, [{ ...awa, seq: '1', ...group }]);
  for (const ceiling of ['100', '200']) engine.setCreditCeiling({ ...owner, customerId, ceiling });
  insertRow(shop.db, 'customer_group', { group_id: 'gold', tenant_id: tenantId, name: 'Or', active: 1 });
  engine.setCustomerGroup({ ...owner, customerId, groupId: 'gold' });
  const told = engine.listPendingOutbox().map(({ payload }) => (payload as { customer: Profile }).customer);
  const instants = [snapshotAt, ...told.map((profile) => profile.snapshotAt)];
  expect(instants).toEqual([...new Set(instants)].sort());
  expect(told.at(-1)).toMatchObject({ groupId: 'gold' });
  expect(told.at(-1)!.groupSetAt! > snapshotAt).toBe(true);
});

it('customers of earlier days are sent once for the whole till', () => {
  const { engine, tenantId, device } = shop;
  addOldCustomer('young', '2026-02-01');
  addOldCustomer('old');
  addOldEntry('paid', 'young', 'repayment');
  addOldEntry('sale', 'young', 'credit_sale');
  engine.createCustomer({ ...shop.cashier, displayName: 'new' });
  const backfill = () => engine.backfillCustomerSync(tenantId, device.deviceId);
  expect(backfill()).toEqual({ profiles: 2, entries: 1, alreadyDone: false });
  expect(sent().slice(1)).toEqual([
    ['customer.upserted', 'old'],
    ['customer.upserted', 'young'],
    ['customer.ledger_entry', 'paid'],
  ]);
  addOldCustomer('late');
  expect(backfill()).toEqual({ profiles: 0, entries: 0, alreadyDone: true });
});
