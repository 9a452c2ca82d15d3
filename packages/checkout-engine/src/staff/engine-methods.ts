import { type PermissionKey, sortPermissions } from '@kavru/domain/staff/permissions';
import type { CheckoutEngine } from '../checkout-engine.ts';
import { reads, writes } from '../contexts.ts';
import { addStaff, createStaffWithPin, listStaff, type NewStaff, registerStaff } from './accounts.ts';
import { hasPermission, listTillRoles, staffPermissions } from './permissions.ts';
import { changeOwnPin, resetStaffPin } from './pin-changes.ts';
import { countRemainingBackupCodes, disableMfa, enrollMfa, resetMfaForRecovery } from './second-factor.ts';
import { describeSession, endSession, startSession } from './sessions.ts';
import { getStaffRow } from './staff-row.ts';

export const staffMethods = {
  // Accounts and PINs
  registerStaff: reads((db, staff: NewStaff) => registerStaff(db, staff)),
  createStaffWithPin: reads(createStaffWithPin),
  addStaff: writes(addStaff),
  listStaff: reads(listStaff),
  getStaffRow: reads(getStaffRow),
  resetStaffPin: writes(resetStaffPin),
  changeOwnPin: writes(changeOwnPin),

  // Sign-in and sessions
  startSession: writes(startSession),
  endSession: reads(endSession),

  describeSession: reads(describeSession),

  // Second factor
  enrollMfa: writes(enrollMfa),
  disableMfa: writes(disableMfa),
  resetMfaForRecovery: writes(resetMfaForRecovery),
  countRemainingBackupCodes: reads(countRemainingBackupCodes),

  // Roles and permissions
  hasPermission: reads(hasPermission),

  staffPermissions(this: CheckoutEngine, staffId: string): PermissionKey[] {
    return sortPermissions(staffPermissions(this.db, staffId));
  },

  listTillRoles: reads(listTillRoles),
};
