/*
 * Follows a second factor through enrolment, replacement, removal and reset by a colleague, with a
 * new shop for each test. The outcome often hangs on the session: one opened by PIN alone on a
 * privileged account stays pending until it enrols, and may do so only while the account has no
 * secret.
 */
import { openTestShop, TEST_PIN, type TestShop, type TestStaff } from '@kavru/tests/support/shop';
import { beforeEach, expect, it } from 'vitest';
import { PermissionDeniedError } from '../errors.ts';
import { MfaMandatoryError, MfaRequiredError, NoMfaEnrolledError } from './errors.ts';
import { resolveSessionWithRole } from './sessions.ts';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

/** A sign-in with the PIN alone, as a privileged account without a second factor does it. */
const signIn = (person: TestStaff): TestStaff => ({
  ...person,
  sessionId: shop.engine.startSession({ ...person, pin: TEST_PIN }).sessionId,
});
const secretOf = (person: TestStaff) => shop.engine.getStaffRow(person.staffId, person.tenantId).totp_secret;
/**
 * Gives undefined for a session that cannot be used, so an expected false also proves that the
 * session still works.
 */
const isPending = ({ sessionId, tenantId, deviceId }: TestStaff) =>
  shop.engine.describeSession(sessionId, tenantId, deviceId)?.mfaPending;

it('an owner enrols on the first day and works on in the same session', () => {
  const owner = signIn(shop.owner);
  const { secret, otpauthUrl, backupCodes } = shop.engine.enrollMfa({ ...owner, storeName: ' Le Coin ' });
  expect(secretOf(owner)).toBe(secret);
  // The store name is trimmed before it joins the label, so ' Le Coin ' becomes 'Test owner · Le
  // Coin', here percent-encoded.
  expect(otpauthUrl).toContain('Kavru%3ATest%20owner%20%C2%B7%20Le%20Coin?secret=');
  expect(backupCodes).toHaveLength(10);
  expect(isPending(owner)).toBe(false);
});

it('who only knows the PIN cannot replace an authenticator that is enrolled', () => {
  // Both sessions must open before the enrolment, while the PIN alone is still enough.
  const thief = signIn(shop.owner);
  const owner = signIn(shop.owner);
  const { secret } = shop.engine.enrollMfa(owner);
  expect(() => shop.engine.enrollMfa(thief)).toThrow(
    new MfaRequiredError(`staff ${owner.staffId} has MFA enrolled; a TOTP code is required`),
  );
  expect(secretOf(owner)).toBe(secret);
  expect(shop.engine.countRemainingBackupCodes(owner.staffId, owner.tenantId)).toBe(10);
  // Enrolment clears the pending mark of the enrolling session only.
  expect(isPending(thief)).toBe(true);
});

it('a full session enrols again, and the earlier codes stop working', () => {
  const first = shop.engine.enrollMfa(shop.owner);
  // Allowed because the first enrolment left this session no longer pending.
  const second = shop.engine.enrollMfa(shop.owner);
  const signInWith = (totpCode = '') => shop.engine.startSession({ ...shop.owner, pin: TEST_PIN, totpCode });
  // Backup codes go in through the totpCode field; the second enrolment deleted the first set.
  expect(() => signInWith(first.backupCodes[0])).toThrow('incorrect TOTP code');
  expect(signInWith(second.backupCodes[0]).mfaPending).toBe(false);
  expect(secretOf(shop.owner)).toBe(second.secret);
});

it('only a plain cashier may do without a second factor', () => {
  const { engine, owner, cashier } = shop;
  engine.enrollMfa(cashier);
  engine.disableMfa(cashier);
  // The secret is gone again, yet nothing is pending, since a plain cashier is not privileged.
  expect(engine.startSession({ ...cashier, pin: TEST_PIN }).mfaPending).toBe(false);
  engine.enrollMfa(owner);
  expect(() => engine.disableMfa(owner)).toThrow(MfaMandatoryError);
  // The account is compared with the session's own before the role is looked at, hence a different
  // error from the line above.
  expect(() => engine.disableMfa({ ...owner, staffId: cashier.staffId })).toThrow(PermissionDeniedError);
  expect(() => engine.enrollMfa({ ...owner, staffId: cashier.staffId })).toThrow(PermissionDeniedError);
});

it('a manager helps a colleague who lost the authenticator, but not themselves', () => {
  const { engine, owner, cashier } = shop;
  const admin = shop.addStaff('admin');
  const reset = (actor: TestStaff, targetStaffId: string) =>
    engine.resetMfaForRecovery({ ...actor, targetStaffId });
  // This error comes after the limits on the actor, so it also shows that an admin may act on an
  // owner.
  expect(() => reset(admin, owner.staffId)).toThrow(NoMfaEnrolledError);
  engine.enrollMfa(owner);
  expect(() => reset(owner, owner.staffId)).toThrow(PermissionDeniedError);
  expect(() => reset(cashier, owner.staffId)).toThrow(
    "role 'cashier' is not permitted to reset another staff member's MFA (requires permission staff.manage)",
  );
  reset(admin, owner.staffId);
  expect(() => resolveSessionWithRole(engine.db, owner.sessionId, owner.tenantId, owner.deviceId)).toThrow(
    'revoked',
  );
  expect(engine.countRemainingBackupCodes(owner.staffId, owner.tenantId)).toBe(0);
  // With the secret removed, the PIN alone opens a pending session again, as on the first day.
  expect(isPending(signIn(owner))).toBe(true);
});
