/*
 * Feeds directory entries from the cloud to a test shop and checks what the till stores, what it
 * keeps of its own and how far its place in the feed moves. `awa` builds a valid entry that each
 * case changes, and `receive` applies a page and gives the number of changes. Profile and group
 * are decided apart, so an entry for a known customer can count 0, 1 or 2, while a new customer
 * counts 1 even with a group.
 */
import { newId } from '@kavru/domain/ids-and-hashes';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { enqueueCustomerProfile } from '../customers/cloud-events.ts';
import { getCustomerRow } from '../customers/customer-records.ts';
import { customerPseudonym } from '../customers/pseudonym.ts';

const GROUP_ID = 'abcdef00-0000-4000-8000-000000000001';
const AWA = 'abcdef00-0000-4000-8000-00000000000a';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

/** Awa as another till sold to her in February. */
const awa = (change: Record<string, unknown> = {}) => ({
  seq: '7',
  customerId: AWA,
  displayName: 'Awa',
  phone: '0612',
  creditCeiling: '500.50',
  active: true,
  createdAt: '2026-01-01T00:00:00.000Z',
  snapshotAt: '2026-02-01T00:00:00.000Z',
  ...change,
});
const receive = (...customers: unknown[]) =>
  shop.engine.applyCustomerDirectory(shop.tenantId, customers).applied;
const row = () => getCustomerRow(shop.engine.db, AWA, shop.tenantId);
const sequence = () => shop.engine.multiTillState(shop.tenantId).directorySeq;
const acceptEvents = () => shop.db.run("UPDATE outbox SET status = 'accepted'");

describe('a customer of another till', () => {
  it('can buy here and is not sent back', () => {
    // The group id comes in capitals and is stored in lower case.
    expect(receive(awa({ groupId: GROUP_ID.toUpperCase(), groupSetAt: '2026-02-01T00:00:00Z' }))).toBe(1);
    expect(row()).toMatchObject({ phone: '0612', credit_ceiling: '500.50', active: 1, group_id: GROUP_ID });
    const { profiles } = shop.engine.backfillCustomerSync(shop.tenantId, shop.device.deviceId);
    // Storing a customer from the feed also marks the profile as sent, so the backfill has nothing
    // to queue.
    expect(profiles).toBe(0);
  });

  it('follows newer profiles and newer group decisions, each for itself', () => {
    receive(awa());
    const decided = { groupId: GROUP_ID, groupSetAt: '2026-02-02T00:00:00Z' };
    // An equal snapshot time is not newer, so the name is passed over. The one change counted is
    // the group.
    expect(receive(awa({ displayName: 'Same instant', ...decided }))).toBe(1);
    // The same instant, written in another way.
    const again = { groupId: null, groupSetAt: '2026-02-02T01:00:00+01:00' };
    // 01:00 at +01:00 is midnight UTC, the instant already stored. Group times are compared as
    // instants, not as text, so the group stays and only the profile counts.
    expect(receive(awa({ displayName: 'Awa D.', snapshotAt: '2026-02-03T00:00:00.000Z', ...again }))).toBe(1);
    expect(row()).toMatchObject({ display_name: 'Awa D.', group_id: GROUP_ID });
    const newest = { snapshotAt: '2026-02-04T00:00:00.000Z', groupId: null, groupSetAt: '2026-02-04' };
    // Both parts are newer, hence two changes. The name goes back to `Awa` because this entry
    // carries the default again.
    expect(receive(awa({ phone: null, active: false, ...newest }))).toBe(2);
    expect(row()).toMatchObject({ display_name: 'Awa', phone: null, active: 0, group_id: null });
  });

  it('stays forgotten once the identity was removed here', () => {
    receive(awa());
    shop.db.run("UPDATE customer SET anonymized_at = '2026-03-01', display_name = 'Client #1'");
    const later = '2026-04-01T00:00:00.000Z';
    // Profile and group are both newer than what is stored, yet neither is taken: a removed
    // identity is ruled out before any times are compared.
    expect(receive(awa({ snapshotAt: later, groupId: GROUP_ID, groupSetAt: later }))).toBe(0);
    expect(row()).toMatchObject({ display_name: 'Client #1', group_id: null });
  });

  it('who was forgotten before this till heard of them stays so', () => {
    receive(awa({ displayName: customerPseudonym(AWA), phone: null, active: false }));
    // A name equal to the customer's pseudonym is how the feed tells of a removal. The snapshot
    // time becomes the time of anonymisation.
    expect(row().anonymized_at).toBe('2026-02-01T00:00:00.000Z');
    expect(receive(awa({ snapshotAt: '2026-04-01T00:00:00.000Z' }))).toBe(0);
  });

  it('belongs to one shop only', () => {
    receive(awa());
    // The customer is found by id alone, then refused because the row has another tenant. The late
    // snapshot shows that age is not the reason.
    expect(shop.engine.applyCustomerDirectory('other', [awa({ snapshotAt: '2027' })]).applied).toBe(0);
  });
});

it('a name corrected here is not undone by a page that left the cloud before', () => {
  const { db, engine, tenantId, device } = shop;
  receive(awa());
  db.run("UPDATE customer SET display_name = 'Awa Diop'");
  enqueueCustomerProfile(engine.db, tenantId, device.deviceId, AWA);
  const later = { displayName: 'Awa', snapshotAt: '2026-03-01T00:00:00.000Z' };
  // The pending profile event shields the name, but not the group, which is the one change
  // counted.
  expect(receive(awa({ ...later, groupId: GROUP_ID, groupSetAt: later.snapshotAt }))).toBe(1);
  expect(row()).toMatchObject({ display_name: 'Awa Diop', group_id: GROUP_ID });
  acceptEvents();
  // Once the event is accepted, nothing shields the name any more. The profile passed over before
  // did not move the stored snapshot time, so the same March entry still counts as newer.
  expect(receive(awa(later))).toBe(1);
});

describe('one malformed entry', () => {
  it.each([
    ['no object', null],
    ['an id that is none', { customerId: 'awa' }],
    ['no name', { displayName: undefined }],
    ['no creation time', { createdAt: undefined }],
    ['no snapshot time', { snapshotAt: null }],
    ['a number as phone', { phone: 612 }],
    ['no phone field', { phone: undefined }],
    ['no word on whether they may buy', { active: undefined }],
    ['an unreadable ceiling', { creditCeiling: '1 000' }],
    ['an unreadable group', { groupId: 'vip', groupSetAt: '2026-02-01' }],
  ])('with %s is skipped, and the feed goes on', (_case, change) => {
    // Eighteen digits are more than a number holds exactly, so the position must come through as
    // text or bigint to match below.
    const malformed = change && awa({ ...change, seq: '123456789012345678' });
    expect(receive(malformed, awa({ customerId: newId() }))).toBe(1);
    expect(shop.engine.listCustomers(shop.tenantId)).toHaveLength(1);
    // A skipped entry still moves the feed, or the same page would come again. Only the case
    // without an object has no position, which leaves the 7 of the good entry.
    expect(sequence()).toBe(change ? '123456789012345678' : '7');
  });

  it('cannot move the feed with a position that is none', () => {
    // None of the three later entries moves the position: 5 is behind 7, nineteen digits are one
    // too many, and 99 is a number instead of a string.
    receive(awa(), awa({ seq: '5' }), awa({ seq: '1234567890123456789' }), awa({ seq: 99 }));
    expect(sequence()).toBe('7');
  });
});

// The cloud writes two decimals even here. A half is rounded up, so 500.50 is stored as 501.
it.each([
  ['500.00', '500'],
  ['500.50', '501'],
])('where money has no decimals, a ceiling of %s becomes %s', (creditCeiling, stored) => {
  shop.engine.applyJoinLocale(shop.tenantId, 'Africa/Dakar', 'XOF', 'SN');
  receive(awa({ creditCeiling }));
  expect(shop.engine.listCustomers(shop.tenantId)[0]?.creditCeiling).toBe(stored);
});
