import { thrownBy } from '@kavru/tests/support/refusals';
import { openTestShop, TEST_PIN, type TestShop } from '@kavru/tests/support/shop';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { TenantIsolationError } from '../errors.ts';
import {
  AccountLockedError,
  InvalidMfaCodeError,
  MfaEnrollmentRequiredError,
  MfaRequiredError,
  SessionInvalidError,
  StaffInactiveError,
  UnknownStaffError,
  WrongPinError,
} from './errors.ts';
import { base32Decode, hotp } from './one-time-codes.ts';
import { resolveSessionWithRole } from './sessions.ts';
import { StaffOutletNotAllowedError } from './staff-limits.ts';

const MINUTE = 60_000;
const START = Date.parse('2026-03-02T09:00:00.000Z');

let shop: TestShop;
let cashier: { staffId: string; tenantId: string; deviceId: string };

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: START });
  shop = openTestShop();
  const { staffId, tenantId, deviceId } = shop.cashier;
  cashier = { staffId, tenantId, deviceId };
});
afterEach(() => {
  vi.useRealTimers();
});

const signIn = (pin = TEST_PIN, totpCode?: string) => shop.engine.startSession({ ...cashier, pin, totpCode });
const wait = (ms: number) => vi.setSystemTime(Date.now() + ms);
const account = () => shop.engine.getStaffRow(cashier.staffId, cashier.tenantId);

describe('a wrong PIN', () => {
  it('locks the account at the fifth failure, and again at once when guessing goes on', () => {
    const remaining = [1, 2, 3, 4].map(() => thrownBy(() => signIn('0000')));
    expect(remaining).toEqual([4, 3, 2, 1].map((left) => new WrongPinError(left)));
    const lockedUntil = new Date(START + 5 * MINUTE).toISOString();
    expect(thrownBy(() => signIn('0000'))).toEqual(new AccountLockedError(lockedUntil));

    wait(4 * MINUTE);
    const before = account();
    expect(thrownBy(() => signIn())).toEqual(new AccountLockedError(lockedUntil));
    expect(account()).toEqual(before);

    wait(3 * MINUTE);
    expect(thrownBy(() => signIn('0000'))).toBeInstanceOf(AccountLockedError);
    wait(5 * MINUTE);
    signIn();
    expect(thrownBy(() => signIn('0000'))).toEqual(new WrongPinError(4));
  });

  it('does not lock for longer when the clock was wrong and is put right', () => {
    wait(365 * 24 * 60 * MINUTE);
    for (let i = 0; i < 5; i++) thrownBy(() => signIn('0000'));
    vi.setSystemTime(START);
    signIn();
  });

  it('does not add up with one from long ago', () => {
    for (let i = 0; i < 6; i++) {
      expect(thrownBy(() => signIn('0000'))).toEqual(new WrongPinError(4));
      wait(16 * MINUTE);
    }
  });

  it('does not make the account a change for the cloud', () => {
    const { staff_rev } = account();
    thrownBy(() => signIn('0000'));
    signIn();
    expect(account().staff_rev).toBe(staff_rev);
  });
});

describe('a second factor', () => {
  const code = (secret: string, steps = 0) =>
    hotp(base32Decode(secret), Math.floor(Date.now() / 30_000) + steps);
  const enrol = () => shop.engine.enrollMfa(shop.cashier);

  it('is asked for without counting against the account', () => {
    enrol();
    thrownBy(() => signIn('0000'));
    expect(thrownBy(() => signIn())).toBeInstanceOf(MfaRequiredError);
    expect(account().failed_pin_attempts).toBe(1);
  });

  it('accepts each code once and none that is older', () => {
    const { secret } = enrol();
    signIn(TEST_PIN, code(secret));
    expect(thrownBy(() => signIn(TEST_PIN, code(secret)))).toBeInstanceOf(InvalidMfaCodeError);
    signIn(TEST_PIN, code(secret, 1));
    wait(20_000);
    expect(thrownBy(() => signIn(TEST_PIN, code(secret)))).toBeInstanceOf(InvalidMfaCodeError);
    wait(MINUTE);
    signIn(TEST_PIN, code(secret));
  });

  it('can be a backup code, once', () => {
    const backupCode = enrol().backupCodes[3] ?? '';
    const { engine, tenantId } = shop;
    signIn(TEST_PIN, backupCode);
    expect(engine.countRemainingBackupCodes(cashier.staffId, tenantId)).toBe(9);
    expect(engine.listAuditEvents(tenantId, {})[0]).toMatchObject({ action: 'mfa.backup_code_used' });
    expect(thrownBy(() => signIn(TEST_PIN, backupCode))).toEqual(
      new InvalidMfaCodeError(`incorrect TOTP code for staff ${cashier.staffId}`, 4),
    );
  });

  it('locks the account like a wrong PIN does', () => {
    enrol();
    for (let i = 0; i < 4; i++) thrownBy(() => signIn(TEST_PIN, 'no code'));
    expect(thrownBy(() => signIn(TEST_PIN, 'no code'))).toBeInstanceOf(AccountLockedError);
  });
});

describe('signing in is refused', () => {
  it.each<[string, () => void, unknown]>([
    ['to an unknown account', () => (cashier.staffId = 'nobody'), UnknownStaffError],
    ['to another tenant', () => (cashier.tenantId = 'other'), TenantIsolationError],
    ['to an inactive account', () => setStaff('active = 0'), StaffInactiveError],
    ['at another outlet', () => setStaff(`outlet_ids = '["elsewhere"]'`), StaffOutletNotAllowedError],
    ['where no outlet is left', () => setStaff(`outlet_ids = '[]'`), StaffOutletNotAllowedError],
    ['without the PIN on this till', () => setStaff(`pin_hash = '', pin_salt = ''`), WrongPinError],
  ])('%s', (_case, arrange, error) => {
    arrange();
    expect(thrownBy(() => signIn())).toBeInstanceOf(error);
  });

  const setStaff = (change: string) =>
    shop.db.run(`UPDATE staff SET ${change} WHERE staff_id = ?`, cashier.staffId);
});

describe('a session', () => {
  const resolve = (sessionId: string, deviceId = cashier.deviceId) =>
    thrownBy(() => resolveSessionWithRole(shop.engine.db, sessionId, cashier.tenantId, deviceId));
  const describeIt = (sessionId: string) =>
    shop.engine.describeSession(sessionId, cashier.tenantId, cashier.deviceId);

  it('ends after twelve hours, to the millisecond', () => {
    const { sessionId } = signIn();
    wait(12 * 60 * MINUTE - 1);
    expect(resolve(sessionId)).toBeUndefined();
    wait(1);
    expect(resolve(sessionId)).toBeInstanceOf(SessionInvalidError);
    expect(describeIt(sessionId)).toBeNull();
  });

  it('of another device is refused as such, even when it was ended', () => {
    const { sessionId } = signIn();
    shop.engine.endSession(sessionId);
    expect(resolve(sessionId)).toBeInstanceOf(SessionInvalidError);
    expect(resolve(sessionId, shop.addDevice().deviceId)).toBeInstanceOf(TenantIsolationError);
    expect(resolve('unknown')).toBeInstanceOf(SessionInvalidError);
  });

  it('of an owner without a second factor allows nothing but the enrolment', () => {
    cashier.staffId = shop.owner.staffId;
    const { sessionId, mfaPending } = signIn();
    expect(mfaPending).toBe(true);
    expect(resolve(sessionId)).toBeInstanceOf(MfaEnrollmentRequiredError);
    expect(describeIt(sessionId)).toMatchObject({ role: 'owner', mfaPending: true, mfaEnrolled: false });
  });

  it('of somebody who was deactivated describes nobody', () => {
    const { sessionId } = signIn();
    expect(describeIt(sessionId)).toMatchObject({ displayName: 'Test cashier', mfaPending: false });
    shop.db.run('UPDATE staff SET active = 0 WHERE staff_id = ?', cashier.staffId);
    expect(describeIt(sessionId)).toBeNull();
  });
});
