/*
 * Exercises staff accounts through the engine of a fresh test shop: adding people, resetting a
 * colleague's PIN, changing one's own, and what the audit trail keeps of it. Changes of a PIN are
 * proved by their effect, by signing in and by resolving older sessions; a bare `signIn` is a
 * check too, as it throws when refused. Wrong PINs add up on the account of whoever had to give
 * one, and the fifth locks it.
 */
import { openTestShop, TEST_PIN, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { InvalidPinFormatError, StepUpRequiredError, WrongPinError } from './errors.ts';
import { resolveSessionWithRole } from './sessions.ts';
import { SelfStaffChangeError, StaffSecretsElsewhereError } from './staff-limits.ts';

const NEW_PIN = '90817263';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

const newcomer = { displayName: 'Awa', role: 'cashier', pin: NEW_PIN } as const;
/**
 * Takes the tenant and the device from the owner; staff and PIN are those of whoever signs in.
 */
const signIn = (staffId: string, pin: string) => shop.engine.startSession({ ...shop.owner, staffId, pin });
const auditOf = (action: string) =>
  shop.engine.listAuditEvents(shop.tenantId, {}).filter((event) => event.action === action);

describe('adding to the team', () => {
  it('gives a working account that says nothing of its PIN', () => {
    const { staffId } = shop.engine.addStaff({ ...shop.owner, ...newcomer });
    expect(signIn(staffId, NEW_PIN).mfaPending).toBe(false);
    // `toEqual` allows no further property with a value, so a hash or salt of the PIN in the list
    // would fail here.
    expect(shop.engine.listStaff(shop.tenantId)[0]).toEqual({
      staffId,
      displayName: 'Awa',
      role: 'cashier',
      active: true,
      mfaEnrolled: false,
      outletIds: null,
    });
    expect(auditOf('staff.added')).toMatchObject([
      { staffId: shop.owner.staffId, subjectId: staffId, detail: { displayName: 'Awa', role: 'cashier' } },
    ]);
  });

  // Too short, too long, a letter, white space at either end, digits of another script: nothing is
  // trimmed or converted to make a PIN fit.
  it.each(['123', '123456789', '12a4', ' 1234', '1234\n', '١٢٣٤'])('refuses the PIN %j', (pin) => {
    expect(() => shop.engine.addStaff({ ...shop.owner, ...newcomer, pin })).toThrow(InvalidPinFormatError);
    expect(shop.engine.listStaff(shop.tenantId)).toHaveLength(2);
  });

  it('leaves the making of owners to owners', () => {
    expect(() => shop.engine.addStaff({ ...shop.addStaff('admin'), ...newcomer, role: 'owner' })).toThrow(
      "role 'admin' is not permitted to create an owner account (requires permission staff.owner)",
    );
  });

  it('keeps a newcomer to the outlets of the manager', () => {
    const admin = shop.addStaff('admin');
    const outletIds = [shop.device.outletId, 'second'];
    shop.db.run(
      'UPDATE staff SET outlet_ids = ? WHERE staff_id = ?',
      JSON.stringify(outletIds),
      admin.staffId,
    );
    // No outlets are asked for, and the newcomer gets the admin's list; one added by the owner, as
    // above, has null instead.
    const { staffId } = shop.engine.addStaff({ ...admin, ...newcomer });
    expect(shop.engine.listStaff(shop.tenantId)).toContainEqual(
      expect.objectContaining({ staffId, outletIds }),
    );
  });
});

describe('resetting a PIN', () => {
  it('lets a locked-out cashier in at once and ends the old sessions', () => {
    const { engine, owner, cashier } = shop;
    // The fifth wrong PIN locks the account, so the sign-in below works only if the reset lifts
    // the lock too.
    for (let i = 0; i < 5; i++) expect(() => signIn(cashier.staffId, '0000')).toThrow();
    engine.resetStaffPin({ ...shop.addStaff('admin'), staffId: cashier.staffId, newPin: NEW_PIN });
    signIn(cashier.staffId, NEW_PIN);
    expect(() =>
      resolveSessionWithRole(engine.db, cashier.sessionId, owner.tenantId, owner.deviceId),
    ).toThrow('revoked');
    expect(auditOf('staff.pin_reset')[0]?.detail).toEqual({
      targetRole: 'cashier',
      stepUp: false,
      lockoutCleared: true,
      targetActive: true,
    });
  });

  it('of a colleague with more rights needs proof of who asks, and wrong proof counts', () => {
    const { engine, owner } = shop;
    const reset = { ...owner, staffId: shop.addStaff('admin').staffId, newPin: NEW_PIN };
    expect(() => engine.resetStaffPin(reset)).toThrow(StepUpRequiredError);
    expect(() => engine.resetStaffPin({ ...reset, actorPin: '0000' })).toThrow(new WrongPinError(4));
    // One, not two: the request without any PIN was no guess. The count stands although the call
    // threw, and it is on the owner, who asked, not on the admin whose PIN was to change.
    expect(engine.getStaffRow(owner.staffId, owner.tenantId).failed_pin_attempts).toBe(1);
    expect(auditOf('staff.pin_reset_denied')[0]?.detail).toEqual({ why: 'WrongPinError' });
    engine.resetStaffPin({ ...reset, actorPin: TEST_PIN });
    signIn(reset.staffId, NEW_PIN);
  });

  it('of an owner is left to owners', () => {
    // Even with the right PIN an admin is refused here: it proves who asks and adds no rights.
    const admin = { ...shop.addStaff('admin'), actorPin: TEST_PIN };
    expect(() =>
      shop.engine.resetStaffPin({ ...admin, staffId: shop.owner.staffId, newPin: NEW_PIN }),
    ).toThrow("role 'admin' is not permitted to reset an owner's PIN");
    // The old PIN still works, so the refused reset changed nothing.
    signIn(shop.owner.staffId, TEST_PIN);
  });

  it('is refused for oneself and for accounts of another outlet', () => {
    const { engine, db, owner, cashier } = shop;
    const reset = (staffId: string) => engine.resetStaffPin({ ...owner, staffId, newPin: NEW_PIN });
    expect(() => reset(owner.staffId)).toThrow(SelfStaffChangeError);
    db.run("UPDATE staff SET pin_hash = '', pin_salt = '' WHERE staff_id = ?", cashier.staffId);
    expect(() => reset(cashier.staffId)).toThrow(StaffSecretsElsewhereError);
    expect(engine.listStaff(shop.tenantId)[0]).toMatchObject({ secretsWithheld: true });
  });
});

describe('changing the own PIN', () => {
  it('keeps this session and ends the others', () => {
    const { engine, cashier } = shop;
    const other = signIn(cashier.staffId, TEST_PIN);
    engine.changeOwnPin({ ...cashier, currentPin: TEST_PIN, newPin: NEW_PIN });
    const resolve = (sessionId: string) =>
      resolveSessionWithRole(engine.db, sessionId, cashier.tenantId, cashier.deviceId).staffId;
    expect(resolve(cashier.sessionId)).toBe(cashier.staffId);
    expect(() => resolve(other.sessionId)).toThrow('revoked');
    signIn(cashier.staffId, NEW_PIN);
  });

  it('counts wrong guesses together with those at sign-in', () => {
    const { engine, cashier } = shop;
    const guess = () => engine.changeOwnPin({ ...cashier, currentPin: '0000', newPin: NEW_PIN });
    // Three at the sign-in and one below make four of five, so one is left. The next guess is the
    // fifth and locks the account; the last finds it locked.
    for (let i = 0; i < 3; i++) expect(() => signIn(cashier.staffId, '0000')).toThrow(WrongPinError);
    expect(guess).toThrow(new WrongPinError(1));
    expect(guess).toThrow('account locked until');
    expect(guess).toThrow('account locked until');
    const reasons = auditOf('staff.pin_change_denied').map((event) => event.detail);
    // Three refusals leave two events, newest first: the lock is written down once.
    expect(reasons).toEqual([{ why: 'locked' }, { why: 'wrong_pin' }]);
  });
});

describe('a power cut in the middle of a change', () => {
  // Compares whole rows, so that even a raised counter or a revoked session would show.
  const everything = () =>
    ['staff', 'mfa_backup_code', 'staff_session', 'audit_event'].map((table) =>
      shop.db.all(`SELECT * FROM ${table}`),
    );

  // Each change is wrapped in a function because `shop` is set by `beforeEach`, long after this
  // table was built.
  it.each<[string, () => unknown]>([
    ['addStaff', () => shop.engine.addStaff({ ...shop.owner, ...newcomer })],
    ['enrollMfa', () => shop.engine.enrollMfa(shop.owner)],
    ['disableMfa', () => shop.engine.disableMfa(shop.cashier)],
    [
      'resetMfaForRecovery',
      () => shop.engine.resetMfaForRecovery({ ...shop.owner, targetStaffId: shop.cashier.staffId }),
    ],
    [
      'resetStaffPin',
      () => shop.engine.resetStaffPin({ ...shop.owner, staffId: shop.cashier.staffId, newPin: NEW_PIN }),
    ],
    [
      'changeOwnPin',
      () => shop.engine.changeOwnPin({ ...shop.cashier, currentPin: TEST_PIN, newPin: NEW_PIN }),
    ],
    [
      'updateStaff',
      () => shop.engine.updateStaff({ ...shop.owner, staffId: shop.cashier.staffId, active: false }),
    ],
  ])('leaves nothing half done by %s', (_name, change) => {
    // Gives disabling and recovery something to remove. It writes an audit event itself and must
    // therefore come before the trigger.
    shop.engine.enrollMfa(shop.cashier);
    const before = everything();
    // Fails a change at its audit event, when other rows may already be written. ABORT undoes only
    // the statement that failed; the earlier ones vanish only if the change runs in one
    // transaction that is rolled back.
    shop.db.exec(`CREATE TEMP TRIGGER power_cut BEFORE INSERT ON audit_event
      BEGIN SELECT RAISE(ABORT, 'power cut'); END`);
    expect(change).toThrow('power cut');
    expect(everything()).toEqual(before);
  });
});

it('neither PINs nor codes nor secrets are written into the audit trail', () => {
  const { engine, owner, cashier } = shop;
  const { secret, backupCodes } = engine.enrollMfa(cashier);
  engine.resetStaffPin({ ...owner, staffId: cashier.staffId, newPin: NEW_PIN });
  // A backup code goes into the field of the TOTP code. One is accepted here and a wrong one
  // refused below, since either outcome could carry the code into the trail.
  engine.startSession({ ...cashier, pin: NEW_PIN, totpCode: backupCodes[0] });
  expect(() => engine.startSession({ ...cashier, pin: NEW_PIN, totpCode: 'guess-71' })).toThrow();
  engine.resetMfaForRecovery({ ...owner, targetStaffId: cashier.staffId });
  // Searched as one string, so a secret is found in whatever field or depth it lies.
  const trail = JSON.stringify(engine.listAuditEvents(shop.tenantId, {}));
  for (const hidden of [NEW_PIN, secret, 'guess-71', ...backupCodes]) expect(trail).not.toContain(hidden);
});
