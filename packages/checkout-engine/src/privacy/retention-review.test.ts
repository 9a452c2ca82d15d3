/*
 * Runs the retention review of a test shop at chosen instants and checks what it flags, whom it
 * anonymises and what it leaves alone. Rows go straight into the database with dates of their own,
 * then the review runs either as the till's daily run or under a staff session. The daily run
 * takes an identity only once an open flag has said the same for 30 days, so tests of removal run
 * it repeatedly. What one review writes decides what the next one does, so the order of calls
 * matters.
 */
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { getCustomerRow } from '../customers/customer-records.ts';
import { PermissionDeniedError } from '../errors.ts';
import type { SqlValue } from '../store/db.ts';
import { PrivacyPolicyInvalidError, type SetPrivacyPolicy } from './policy.ts';

/**
 * A leap day: five years earlier there is no 29 February, so the limit for inactive customers
 * falls on 2023-03-01T12:00:00.000Z.
 */
const NOW = '2028-02-29T12:00:00.000Z';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
  enrolledAt('2014-01-01T00:00:00.000Z');
});

/**
 * Nobody counts as inactive unless the till was enrolled before the limit, so the 2014 date set
 * before each test lets old customers be found.
 */
const enrolledAt = (at: string) => shop.db.run('UPDATE device_identity SET enrolled_at = ?', at);
/**
 * The id serves as the name too, so a name that differs from it shows that the identity was
 * removed.
 */
const customer = (customerId: string, createdAt: string) =>
  insertRow(shop.db, 'customer', {
    customer_id: customerId,
    tenant_id: shop.tenantId,
    display_name: customerId,
    active: 1,
    created_at: createdAt,
  });
/**
 * Each entry is for 10.00, so a credit_sale alone leaves a debt and one repayment brings the
 * balance back to zero.
 */
const entry = (customerId: string, kind: string, occurredAt: string) =>
  insertRow(shop.db, 'customer_ledger_entry', {
    tenant_id: shop.tenantId,
    customer_id: customerId,
    kind,
    amount: '10.00',
    occurred_at: occurredAt,
  });
const sale = (businessDate: string) =>
  insertRow(shop.db, 'sale', {
    tenant_id: shop.tenantId,
    checkout_id: businessDate,
    business_date: businessDate,
  });
const setPolicy = (policy: Omit<SetPrivacyPolicy, keyof typeof shop.owner>) =>
  shop.engine.setPrivacyPolicy({ ...shop.owner, ...policy });
/**
 * Without a session this is the daily run, which must wait out the notice; with one it is a
 * person's review, which may act at once.
 */
const review = (sessionId?: string, now = NOW) =>
  shop.engine.runRetentionReview({
    tenantId: shop.tenantId,
    deviceId: shop.device.deviceId,
    sessionId,
    now,
  });
/**
 * Noon is the hour of NOW, so whole days between reviews meet the 30-day limit exactly.
 */
const dailyReview = (day: string) => review(undefined, `${day}T12:00:00.000Z`);
const flags = (opts?: { includeResolved: boolean }) =>
  shop.engine.listRetentionFlags(shop.tenantId, opts).map(({ kind, subjectId }) => `${kind} ${subjectId}`);

/** Four customers, of whom "gone" and "owes" did nothing for more than five years. */
const customersOfEveryKind = () => {
  // Twelve hours before the limit, so inactive. "new" is created at the very limit and is not,
  // because the comparison is strict.
  customer('gone', '2023-02-28T23:59:59.999Z');
  customer('new', '2023-03-01T12:00:00.000Z');
  customer('owes', '2015-01-01T00:00:00.000Z');
  entry('owes', 'credit_sale', '2016-01-01T00:00:00.000Z');
  customer('pays', '2015-01-01T00:00:00.000Z');
  entry('pays', 'credit_sale', '2016-01-01T00:00:00.000Z');
  entry('pays', 'repayment', '2024-02-29T00:00:00.000Z');
};

describe('the review', () => {
  it('points out who and what has passed its time, once, and deletes nothing', () => {
    customersOfEveryKind();
    // Ten years before 2028 gives '2018', compared as text: both dates in 2017 sort before it and
    // '2018-01-01' after it, hence one flag with two sales.
    for (const day of ['2017-12-31', '2017-01-01', '2018-01-01']) sale(day);
    expect(review()).toEqual({ flagged: 3, anonymized: 0, reviewedCustomers: 4 });
    expect(shop.engine.listRetentionFlags(shop.tenantId)).toMatchObject([
      {
        kind: 'evidence_past_retention',
        subjectId: '2017',
        customerName: null,
        detail: { sales: 2, keptUntilReviewed: true },
      },
      {
        kind: 'inactive_customer_with_balance',
        subjectId: 'owes',
        detail: { lastActivity: '2016-01-01T00:00:00.000Z', balance: '10.00' },
      },
      {
        kind: 'inactive_customer',
        subjectId: 'gone',
        customerName: 'gone',
        flaggedAt: NOW,
        resolvedAt: null,
      },
    ]);
    // Findings and instant are the same as before, so the upsert changes no row and nothing counts
    // as raised.
    expect(review(shop.owner.sessionId).flagged).toBe(0);
    expect(shop.engine.listAuditEvents(shop.tenantId)).toMatchObject([
      { action: 'privacy.retention_review', staffId: shop.owner.staffId },
      { action: 'privacy.retention_review', staffId: null },
    ]);
    expect(() => review(shop.cashier.sessionId)).toThrow(PermissionDeniedError);
  });

  it('removes the identity of who owes nothing, when the owner wants that', () => {
    customersOfEveryKind();
    review();
    const recordedBy = { granted: 1, purpose: 'contact_phone', recorded_by_staff_id: 'x' };
    insertRow(shop.db, 'customer_consent', {
      ...recordedBy,
      tenant_id: shop.tenantId,
      customer_id: 'gone',
    });
    setPolicy({ autoAnonymizeInactive: true });
    // The notice reaches back to noon on 28 February, a day before "gone" was flagged, so nobody
    // is due. The one flag raised is for "new", which the limit of 2023-03-29 has now passed.
    expect(dailyReview('2028-03-29')).toEqual({ flagged: 1, anonymized: 0, reviewedCustomers: 4 });
    // Exactly 30 days after the flag, which is enough. "gone" is still among the four, as the
    // customers are read before any is anonymised.
    expect(dailyReview('2028-03-30')).toEqual({ flagged: 0, anonymized: 1, reviewedCustomers: 4 });
    expect(getCustomerRow(shop.engine.db, 'gone', shop.tenantId).display_name).toMatch(/^Client #/);
    expect(shop.engine.listCustomerConsents(shop.tenantId, 'gone')[1]).toMatchObject({
      method: 'anonymization',
      recordedByStaffId: 'system',
    });
    // The flag of "gone" went with the identity: an anonymised customer is not among the findings,
    // and open flags without a finding are taken back.
    expect(flags()).toEqual(['inactive_customer new', 'inactive_customer_with_balance owes']);
    // A person need not wait for the notice: "new" was flagged only a day earlier.
    expect(review(shop.owner.sessionId, '2028-03-30T12:00:00.000Z')).toMatchObject({ anonymized: 1 });
    expect(review().reviewedCustomers).toBe(2);
  });

  it('never does so by itself where the customer may owe money at another till', () => {
    customersOfEveryKind();
    setPolicy({ autoAnonymizeInactive: true });
    shop.engine.setTenantDeviceCount(shop.tenantId, 2);
    // The policy asks for removal, but a second till bars it, so "gone" is merely flagged beside
    // "owes".
    expect(review()).toMatchObject({ flagged: 2, anonymized: 0 });
    expect(flags()).toContain('inactive_customer gone');
    expect(getCustomerRow(shop.engine.db, 'gone', shop.tenantId).display_name).toBe('gone');
  });

  it('nor before the whole period has passed since that till was given up', () => {
    customer('gone', '2015-01-01T00:00:00.000Z');
    setPolicy({ autoAnonymizeInactive: true, inactiveCustomerYears: 1 });
    shop.engine.setTenantDeviceCount(shop.tenantId, 2);
    review();
    // The review gives its audit event no instant, so the test dates it. The first review beside
    // another till is put at NOW; the second is moved to 2040 and must be ignored as coming from
    // the future.
    shop.db.run('UPDATE audit_event SET occurred_at = ?', NOW);
    review();
    shop.db.run(
      "UPDATE audit_event SET occurred_at = '2040-01-01T00:00:00.000Z' WHERE occurred_at <> ?",
      NOW,
    );
    shop.engine.setTenantDeviceCount(shop.tenantId, 1);
    // One year back is 2028-02-27, before the last review beside another till at NOW. The flag is
    // old enough by then, so that review alone holds the removal back, for a person as well.
    expect(dailyReview('2029-02-27').anonymized).toBe(0);
    expect(review(shop.owner.sessionId, '2029-02-27T12:00:00.000Z').anonymized).toBe(0);
    expect(dailyReview('2029-03-02').anonymized).toBe(1);
  });

  it('takes nobody for inactive whom it cannot have seen for so long', () => {
    // This is the very limit at NOW, so the till was not there before it and not even "owes" is
    // flagged. By 2 March the limit has passed both this instant and the creation of "new", which
    // makes three.
    enrolledAt('2023-03-01T12:00:00.000Z');
    customersOfEveryKind();
    expect(review(shop.owner.sessionId)).toMatchObject({ flagged: 0, reviewedCustomers: 4 });
    expect(dailyReview('2028-03-02').flagged).toBe(3);
  });

  // Created in 2015, the customer would be flagged without the trace, so each row proves that its
  // table and date column count as activity.
  it.each<[string, string, Record<string, SqlValue>]>([
    ['points', 'loyalty_ledger', { customer_id: 'loyal', kind: 'earn', points: 1, occurred_at: NOW }],
    ['their own prices', 'sale', { price_customer_id: 'loyal', posted_at: NOW, business_date: '2028-02-29' }],
    ['an invoice', 'sales_document', { customer_id: 'loyal', issued_at: NOW }],
    ['a parked basket', 'sale_draft', { customer_id: 'loyal', status: 'parked', updated_at: NOW }],
    [
      'a new number',
      'outbox',
      { aggregate_id: 'loyal', event_type: 'customer.upserted', status: 'accepted', created_at: NOW },
    ],
  ])('knows by %s that a customer who pays on the spot still comes', (_, table, trace) => {
    customer('loyal', '2015-01-01T00:00:00.000Z');
    insertRow(shop.db, table, { tenant_id: shop.tenantId, ...trace });
    expect(review().flagged).toBe(0);
  });
});

describe('a clock that is years ahead', () => {
  beforeEach(() => {
    customer('loyal', '2026-01-01T00:00:00.000Z');
    customer('gone', '2015-01-01T00:00:00.000Z');
    setPolicy({ autoAnonymizeInactive: true });
  });

  it('costs nobody their identity, however often it comes back, and leaves no false flag', () => {
    expect(dailyReview('2040-01-01')).toMatchObject({ flagged: 2, anonymized: 0 });
    // "loyal" is active by this clock and loses the flag. The flag of "gone" is dated in the
    // future, so it gets today's date and counts as raised again.
    expect(dailyReview('2028-03-01')).toMatchObject({ flagged: 1, anonymized: 0 });
    expect(flags()).toEqual(['inactive_customer gone']);
    // "gone" has been flagged since 2028 and is due. "loyal" starts a new notice: had the flag of
    // 2040-01-01 survived, its 60 days would have cost them their name.
    expect(dailyReview('2040-03-01')).toMatchObject({ flagged: 1, anonymized: 1 });
    expect(getCustomerRow(shop.engine.db, 'loyal', shop.tenantId).display_name).toBe('loyal');
  });

  it('does not keep those for ever who are really gone', () => {
    dailyReview('2040-01-01');
    dailyReview('2028-03-01');
    // The flag was dated back to 1 March, so its 30 days end here; with its date of 2040 it would
    // not be due for years.
    expect(dailyReview('2028-03-31').anonymized).toBe(1);
  });
});

it('a clock that is behind the till itself takes no flag back', () => {
  customer('gone', '2015-01-01T00:00:00.000Z');
  review();
  // A clock from before the enrolment of 2014 finds nobody inactive. The flags are then not
  // touched at all, since an empty list of findings would delete them.
  expect(dailyReview('2012-01-01').flagged).toBe(0);
  expect(flags()).toEqual(['inactive_customer gone']);
});

it('whom a person has kept keeps their name in every review, until they have come again', () => {
  customer('kept', '2015-01-01T00:00:00.000Z');
  setPolicy({ autoAnonymizeInactive: true, inactiveCustomerYears: 1 });
  dailyReview('2026-01-01');
  const [flag] = shop.engine.listRetentionFlags(shop.tenantId);
  shop.engine.resolveRetentionFlag({
    ...shop.owner,
    flagId: flag!.flagId,
    resolution: 'She comes every week',
  });
  // Resolving stamps the real time, which need not fit the dates of this test, so the decision is
  // moved to the day after the flag.
  shop.db.run("UPDATE retention_flag SET resolved_at = '2026-01-02T00:00:00.000Z'");
  // The decision is later than the last activity of 2015, so the flag stays closed. The daily run
  // needs an open flag, and a person's review passes over whoever was kept.
  expect(dailyReview('2026-06-01')).toMatchObject({ flagged: 0, anonymized: 0 });
  expect(review(shop.owner.sessionId, '2026-06-01T12:00:00.000Z')).toMatchObject({
    flagged: 0,
    anonymized: 0,
  });

  insertRow(shop.db, 'sales_document', {
    tenant_id: shop.tenantId,
    customer_id: 'kept',
    issued_at: '2026-07-01T00:00:00.000Z',
  });
  // The invoice of July 2026 is later than the decision, so the flag opens again and a fresh
  // notice of 30 days begins.
  expect(dailyReview('2028-01-01')).toMatchObject({ flagged: 1, anonymized: 0 });
  expect(dailyReview('2028-01-31')).toMatchObject({ flagged: 0, anonymized: 1 });
});

it('announces anew whom it had announced before they came back', () => {
  customer('back', '2015-01-01T00:00:00.000Z');
  setPolicy({ autoAnonymizeInactive: true, inactiveCustomerYears: 1 });
  dailyReview('2026-01-01');
  entry('back', 'credit_sale', '2026-02-01T00:00:00.000Z');
  entry('back', 'repayment', '2026-02-01T00:00:00.000Z');
  // The open flag of 2026 still names the activity of 2015. As its detail differs from the
  // finding, its age does not count: it is rewritten with today's date, and removal waits until 31
  // January.
  expect(dailyReview('2028-01-01')).toMatchObject({ flagged: 1, anonymized: 0 });
  expect(dailyReview('2028-01-31')).toMatchObject({ flagged: 0, anonymized: 1 });
});

it('closes a flag with a note, once', () => {
  customer('gone', '2015-01-01T00:00:00.000Z');
  review();
  const flagId = shop.engine.listRetentionFlags(shop.tenantId)[0]?.flagId ?? '';
  const resolve = (resolution: string) =>
    shop.engine.resolveRetentionFlag({ ...shop.owner, flagId, resolution });
  // The note is trimmed before it is checked, so blanks alone are refused and the flag stays open
  // for the next call.
  expect(() => resolve(' ')).toThrow('a resolution note is required');
  resolve(` ${'é'.repeat(300)}`);
  expect(() => resolve('again')).toThrow(`no open retention flag ${flagId}`);
  expect(flags()).toEqual([]);
  const [flag] = shop.engine.listRetentionFlags(shop.tenantId, { includeResolved: true });
  // The leading space is trimmed before the cut, so all 200 characters kept are letters.
  expect(flag?.resolution).toBe('é'.repeat(200));
  setPolicy({ autoAnonymizeInactive: true });
  // A closed flag is neither raised again nor counted as notice, so the customer keeps their name
  // although the policy now allows removal.
  expect(dailyReview('2028-04-01')).toMatchObject({ flagged: 0, anonymized: 0 });
});

describe('the policy', () => {
  // The period must be a whole number within its range, so 2.5 fails like 0. Evidence years are
  // refused on both sides, 9 and 51, with one message.
  it.each([
    [{ inactiveCustomerYears: 0 }, 'inactive-customer period must be 1 to 30 years'],
    [{ inactiveCustomerYears: 2.5 }, 'inactive-customer period must be 1 to 30 years'],
    [{ evidenceRetentionYears: 9 }, 'evidence retention must be at least 10 years'],
    [{ evidenceRetentionYears: 51 }, 'evidence retention must be at least 10 years'],
  ])('refuses %j', (policy, message) => {
    expect(() => setPolicy(policy)).toThrow(new PrivacyPolicyInvalidError(message));
  });

  it('belongs to the owner, and keeps what a change leaves out', () => {
    const admin = shop.addStaff('admin');
    expect(() => shop.engine.setPrivacyPolicy({ ...admin, inactiveCustomerYears: 3 })).toThrow(
      PermissionDeniedError,
    );
    // 30 is the highest period accepted. The second call names only the switch, so the 30 must
    // come from what was stored.
    expect(setPolicy({ inactiveCustomerYears: 30 }).autoAnonymizeInactive).toBe(false);
    expect(setPolicy({ autoAnonymizeInactive: true })).toMatchObject({
      inactiveCustomerYears: 30,
      evidenceRetentionYears: 10,
      autoAnonymizeInactive: true,
    });
  });
});
