export class UnknownStaffError extends Error {}
export class StaffInactiveError extends Error {}

/** Too many wrong credentials. */
export class AccountLockedError extends Error {
  readonly lockedUntil: string;

  constructor(lockedUntil: string) {
    super(`account locked until ${lockedUntil}`);
    this.lockedUntil = lockedUntil;
  }
}

export class WrongPinError extends Error {
  readonly attemptsRemaining: number;

  constructor(attemptsRemaining: number) {
    super(`incorrect PIN (${attemptsRemaining} attempt(s) remaining before lockout)`);
    this.attemptsRemaining = attemptsRemaining;
  }
}

/** The session is unknown, revoked or expired. */
export class SessionInvalidError extends Error {}
/** A new PIN is not 4 to 8 digits. */
export class InvalidPinFormatError extends RangeError {}
/** Resetting a privileged account's PIN needs the actor's own PIN and authenticator code. */
export class StepUpRequiredError extends Error {}
/** The account has a second factor and no code was given. */
export class MfaRequiredError extends Error {}

/** The code is neither a fresh authenticator code nor an unused backup code. */
export class InvalidMfaCodeError extends Error {
  readonly attemptsRemaining: number;

  constructor(message: string, attemptsRemaining: number) {
    super(message);
    this.attemptsRemaining = attemptsRemaining;
  }
}

/** The session's privileged account must enrol its second factor before anything else. */
export class MfaEnrollmentRequiredError extends Error {}
/** A privileged account cannot switch its second factor off. */
export class MfaMandatoryError extends Error {}
/** There is no second factor to reset. */
export class NoMfaEnrolledError extends Error {}
