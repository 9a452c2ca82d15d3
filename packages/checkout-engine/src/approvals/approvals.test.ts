/*
 * Drives manager approvals through a shop opened afresh for each test, from the request at the
 * till to the use of the approval by a document. Grants go through the shop's engine, while
 * checking and using call the approval functions directly on its database. The tests share `shop`,
 * `cashier`, `manager` and `request`, which `beforeEach` sets again, so a test may replace
 * `request` freely. The clock stands still unless a test moves it, which makes expiry exact.
 * Refusals are judged by the error and often by the audit trail too, since a denial must outlive
 * the throw.
 */
import { insertRow } from '@kavru/tests/support/rows';
import {
  enrolledManager,
  type ManagerAtTill,
  openTestShop,
  type TestShop,
  type TestStaff,
} from '@kavru/tests/support/shop';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { engineContext } from '../contexts.ts';
import { PermissionDeniedError, TenantIsolationError } from '../errors.ts';
import { SaleNotFoundError } from '../sales/errors.ts';
import { MfaEnrollmentRequiredError, WrongPinError } from '../staff/errors.ts';
import { withTransaction } from '../store/transaction.ts';
import { consumeApproval, resolveReturnAuthority } from './approvals.ts';
import { ApprovalInvalidError, ApprovalRequiredError } from './errors.ts';
import type { ReturnToApprove } from './fingerprints.ts';
import { checkImeiOverride, recordImeiOverride } from './imei-override.ts';

/**
 * The expected times below are counted from here: an approval expires at 10:05, and one used at
 * once bears 10:00.
 */
const TEN = Date.parse('2026-03-02T10:00:00.000Z');

let shop: TestShop;
let cashier: TestStaff;
let manager: () => ManagerAtTill;
/**
 * Read by `approve` and `authority` when they are called, so replacing it changes what both send
 * from then on.
 */
let request: ReturnToApprove;

beforeEach(() => {
  // Only `Date` is faked, so real timers still run. It comes before the shop opens, so that any
  // time read during setup is `TEN` too.
  vi.useFakeTimers({ toFake: ['Date'], now: TEN });
  shop = openTestShop();
  cashier = shop.cashier;
  manager = enrolledManager(shop.engine, shop.owner);
  const { tenantId, db } = shop;
  // Approving looks the sale up, and without this row it would end in `SaleNotFoundError`.
  insertRow(db, 'sale', { sale_id: 'sale', tenant_id: tenantId });
  request = {
    scope: { tenantId },
    deviceId: cashier.deviceId,
    originalSaleId: 'sale',
    returnId: 'return',
    reason: 'Défaut',
    lines: [{ originalLineId: 'line', quantity: '1' }],
  };
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * `by` replaces single parts of the manager's proof: with only a `staffId`, the manager's own PIN
 * goes along with somebody else's id. The id is taken out because the call wants it as
 * `approverStaffId`; under its own name it would overwrite the cashier's.
 */
const approve = (by: Partial<ManagerAtTill> = {}) => {
  const { staffId, ...credentials } = { ...manager(), ...by };
  return shop.engine.approveReturnRequest({
    ...cashier,
    kind: 'return',
    request,
    approverStaffId: staffId,
    ...credentials,
  });
};
/**
 * The engine lists the newest event first; reversing gives the order in which things happened.
 */
const trail = () =>
  shop.engine
    .listAuditEvents(shop.tenantId)
    .filter(({ action }) => action.includes('approval'))
    .map(({ action, staffId, detail }) => ({ action, staffId, detail }))
    .reverse();

describe('asking a manager', () => {
  it('gives an approval for five minutes and records who gave it to whom', () => {
    const grant = approve();
    expect(grant).toMatchObject({
      approvedByStaffId: shop.owner.staffId,
      expiresAt: '2026-03-02T10:05:00.000Z',
    });
    const { approvalId } = grant;
    expect(trail()).toEqual([
      {
        action: 'return.approval_requested',
        staffId: cashier.staffId,
        detail: { kind: 'return', approver: shop.owner.staffId, originalSaleId: 'sale' },
      },
      {
        action: 'return.approval_granted',
        staffId: shop.owner.staffId,
        detail: { kind: 'return', requestedBy: cashier.staffId, approvalId },
      },
    ]);
  });

  // The approvers are functions because this table is built before `beforeEach` has opened a shop,
  // and before `person` below is assigned. The last two rows send the manager's PIN with another
  // id, and must pass the credential check to reach their own refusal.
  it.each<[string, () => Partial<ManagerAtTill>, string, new (...args: never[]) => Error]>([
    ['oneself', () => ({ staffId: cashier.staffId }), 'self_approval', PermissionDeniedError],
    ['with a wrong PIN', () => ({ pin: '0000' }), 'WrongPinError', WrongPinError],
    ['another cashier', () => person('cashier'), 'approver_not_manager', PermissionDeniedError],
    [
      'one without second factor',
      () => person('admin'),
      'approver_mfa_not_enrolled',
      MfaEnrollmentRequiredError,
    ],
  ])('is refused and stays in the trail: %s', (_case, by, why, error) => {
    // Made outside the `expect`, so that an error while adding staff cannot pass for the refusal.
    const approver = by();
    expect(() => approve(approver)).toThrow(error);
    // The denial is booked on the cashier who asked, not on the approver. For a wrong PIN, `why`
    // is the class name of the error.
    expect(trail()).toMatchObject([
      { action: 'return.approval_requested' },
      { action: 'return.approval_denied', staffId: cashier.staffId, detail: { kind: 'return', why } },
    ]);
    expect(shop.db.get('SELECT 1 FROM return_approval')).toBeUndefined();
  });

  const person = (role: 'admin' | 'cashier') => ({ staffId: shop.addStaff(role).staffId });

  // The missing sale is noticed after the request is recorded, the foreign till before: the trail
  // still has one entry. The second request also names the missing sale, so the till is checked
  // first.
  it('is pointless for a sale that is not there, and for another till', () => {
    request = { ...request, originalSaleId: 'elsewhere' };
    expect(() => approve()).toThrow(SaleNotFoundError);
    expect(trail()).toMatchObject([{ action: 'return.approval_requested' }]);
    request = { ...request, deviceId: 'other' };
    expect(() => approve()).toThrow(TenantIsolationError);
    expect(trail()).toHaveLength(1);
  });
});

describe('posting a return', () => {
  // The role stays 'cashier' even for the owner, because the permission is looked up by `staffId`.
  const authority = (
    approvalId: string | null,
    change: Partial<ReturnToApprove> = {},
    as = cashier,
    documentId = 'return',
  ) =>
    resolveReturnAuthority(shop.engine.db, {
      kind: 'return',
      request: { ...request, approvalId, ...change },
      documentId,
      staffId: as.staffId,
      role: 'cashier',
    });
  const use = (approvalId: string, documentId = 'return') =>
    withTransaction(shop.db, () => consumeApproval(shop.engine.db, approvalId, documentId));
  const refused = (why: ApprovalInvalidError['why']) => new ApprovalInvalidError(why);

  it('is up to who may refund, and to a cashier only with an approval', () => {
    expect(authority(null, {}, shop.owner)).toMatchObject({
      postingStaffId: shop.owner.staffId,
      requestedBy: null,
    });
    expect(() => authority(null)).toThrow(
      new ApprovalRequiredError("role 'cashier' needs a manager's approval to process a return"),
    );
    const { approvalId } = approve();
    expect(authority(approvalId)).toEqual({
      postingStaffId: shop.owner.staffId,
      postingRole: 'owner',
      requestedBy: cashier.staffId,
      approvalId,
    });
  });

  // An approval from another till reads as 'unknown', just like an id that does not exist.
  it('needs an approval of this person for this request', () => {
    const { approvalId } = approve();
    expect(() => authority('nonsense')).toThrow(refused('unknown'));
    expect(() => authority(approvalId, { deviceId: 'other' })).toThrow(refused('unknown'));
    expect(() => authority(approvalId, {}, shop.addStaff('cashier'))).toThrow(refused('not_yours'));
    const lines = [{ originalLineId: 'line', quantity: '2' }];
    expect(() => authority(approvalId, { lines })).toThrow(refused('request_changed'));
  });

  it('uses an approval once, within five minutes; only its own retry passes later', () => {
    const late = approve().approvalId;
    const { approvalId } = approve();
    use(approvalId);
    // Exactly the moment of expiry, which already counts as expired. The used approval still
    // passes for 'return', since expiry is checked only while it is unused.
    vi.setSystemTime(TEN + 5 * 60_000);
    expect(() => authority(late)).toThrow(refused('expired'));
    expect(authority(approvalId).approvalId).toBe(approvalId);
    expect(() => authority(approvalId, {}, cashier, 'another return')).toThrow(refused('used'));

    // Using it again does not throw, but `COALESCE` keeps the first time and document.
    use(approvalId, 'another return');
    const first = { used_at: '2026-03-02T10:00:00.000Z', used_for_id: 'return' };
    const stored = shop.db.get(
      'SELECT used_at, used_for_id FROM return_approval WHERE approval_id = ?',
      approvalId,
    );
    expect(stored).toEqual(first);
  });

  // The approver's permission is read again at posting, so a valid, unexpired approval falls with
  // the account.
  it('fails when the manager has left in the meantime', () => {
    const { approvalId } = approve();
    shop.db.run('UPDATE staff SET active = 0 WHERE staff_id = ?', shop.owner.staffId);
    expect(() => authority(approvalId)).toThrow(refused('approver_inactive'));
  });
});

describe('accepting an IMEI whose check digit fails', () => {
  // The first fourteen digits call for check digit 0, so both 1 and 2 fail.
  const failing = [
    { productId: 'phone', serial: '351204770021461' },
    { productId: 'phone', serial: '351204770021462' },
  ];
  const check = (override: { reason: unknown; approvalId?: string } | null, as = cashier, units = failing) =>
    checkImeiOverride(shop.engine.db, { ...as, failing: units, override });
  const approvedFor = (serials: typeof failing) => {
    const { staffId, ...credentials } = manager();
    const subject = { reason: 'Lu sur la boîte', serials };
    const asked = { ...cashier, kind: 'imei_override' as const, subject, approverStaffId: staffId };
    return shop.engine.approveManagerAction({ ...asked, ...credentials }).approvalId;
  };

  it('needs a reason, and nothing at all when no IMEI fails', () => {
    expect(check(null, cashier, [])).toBeNull();
    expect(() => check(null)).toThrow('IMEI 351204770021461, 351204770021462 fails its check digit');
    expect(() => check({ reason: '  ' }, shop.owner)).toThrow('needs a written reason');
    expect(() => check({ reason: 'x'.repeat(201) }, shop.owner)).toThrow(
      'the reason has at most 200 characters',
    );
    // 202 characters with the spaces, 200 without: the length counts after trimming.
    expect(check({ reason: ` ${'x'.repeat(200)} ` }, shop.owner)).toMatchObject({ approvalId: null });
  });

  it("uses up a manager's approval for exactly these units", () => {
    expect(() => check({ reason: 'Lu sur la boîte' })).toThrow(ApprovalRequiredError);
    // Reversed to show that the order of units does not matter. The copy keeps `reverse` from
    // reordering the shared `failing`.
    const approvalId = approvedFor([...failing].reverse());
    const override = { reason: 'Lu sur la boîte', approvalId };
    // Fewer units than approved are a changed request too.
    expect(() => check(override, cashier, failing.slice(1))).toThrow(
      new ApprovalInvalidError('request_changed'),
    );

    // Checking spends nothing; `recordImeiOverride` does, so the same check fails afterwards.
    const plan = check(override);
    const receipt = { ...cashier, operation: 'stock_receipt' as const, documentId: 'movement' };
    withTransaction(shop.db, () => recordImeiOverride(engineContext(shop.engine), plan, receipt));
    expect(shop.engine.listAuditEvents(shop.tenantId)[0]).toMatchObject({
      action: 'serial.imei_override',
      staffId: cashier.staffId,
      subjectId: 'movement',
      detail: {
        serials: failing,
        reason: 'Lu sur la boîte',
        approvedByStaffId: shop.owner.staffId,
        approvalId,
      },
    });
    expect(() => check(override)).toThrow(new ApprovalInvalidError('used'));
  });
});
