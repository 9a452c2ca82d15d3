import { PermissionDeniedError } from '@kavru/checkout-engine/errors';
import {
  AccountLockedError,
  InvalidMfaCodeError,
  InvalidPinFormatError,
  MfaEnrollmentRequiredError,
  MfaMandatoryError,
  MfaRequiredError,
  NoMfaEnrolledError,
  SessionInvalidError,
  StaffInactiveError,
  StepUpRequiredError,
  UnknownStaffError,
  WrongPinError,
} from '@kavru/checkout-engine/staff/errors';
import {
  CustomRoleNeedsCashierError,
  LastActiveOwnerError,
  SelfStaffChangeError,
  StaffOutletBeyondYoursError,
  StaffOutletNotAllowedError,
  StaffRoleBeyondYoursError,
  StaffSecretsElsewhereError,
  UnknownTillRoleError,
} from '@kavru/checkout-engine/staff/staff-limits';
import { type RefusalRow, row, rows } from '../http/refusal-rows.ts';

export const staffRefusals: readonly RefusalRow[] = [
  row(401, 'invalid_mfa_code', InvalidMfaCodeError, 'attemptsRemaining'),
  row(401, 'wrong_pin', WrongPinError, 'attemptsRemaining'),
  row(423, 'account_locked', AccountLockedError, 'lockedUntil'),
  ...rows(401, SessionInvalidError, MfaRequiredError, StepUpRequiredError),
  ...rows(
    403,
    MfaEnrollmentRequiredError,
    PermissionDeniedError,
    StaffInactiveError,
    StaffRoleBeyondYoursError,
    StaffOutletNotAllowedError,
    StaffOutletBeyondYoursError,
  ),
  ...rows(404, UnknownStaffError),
  ...rows(
    409,
    MfaMandatoryError,
    NoMfaEnrolledError,
    LastActiveOwnerError,
    SelfStaffChangeError,
    StaffSecretsElsewhereError,
  ),
  ...rows(422, InvalidPinFormatError, UnknownTillRoleError, CustomRoleNeedsCashierError),
];
