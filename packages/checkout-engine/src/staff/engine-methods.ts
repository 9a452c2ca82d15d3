/*
 * Gathers the staff functions into one table of engine methods. Functions that take a `Db` first,
 * such as `listStaff`, go through `withDb`; those that need an `EngineContext`, such as
 * `addStaff`, go through `withContext`. The rules themselves stay in the imported functions.
 */
import { type PermissionKey, sortPermissions } from '@kavru/domain/staff/permissions';
import type { CheckoutEngine } from '../checkout-engine.ts';
import { withContext, withDb } from '../contexts.ts';
import { addStaff, createStaffWithPin, listStaff, type NewStaff, registerStaff } from './accounts.ts';
import { hasPermission, listTillRoles, staffPermissions } from './permissions.ts';
import { changeOwnPin, resetStaffPin } from './pin-changes.ts';
import { countRemainingBackupCodes, disableMfa, enrollMfa, resetMfaForRecovery } from './second-factor.ts';
import { describeSession, endSession, startSession } from './sessions.ts';
import { getStaffRow } from './staff-row.ts';

/**
 * `registerStaff` is wrapped by hand so that its third parameter, `limits`, cannot be passed here:
 * accounts made this way get no custom role and work at every outlet.
 */
export const staffMethods = {
  // Accounts and PINs
  registerStaff: withDb((db, staff: NewStaff) => registerStaff(db, staff)),
  createStaffWithPin: withDb(createStaffWithPin),
  addStaff: withContext(addStaff),
  listStaff: withDb(listStaff),
  getStaffRow: withDb(getStaffRow),
  resetStaffPin: withContext(resetStaffPin),
  changeOwnPin: withContext(changeOwnPin),

  // Sign-in and sessions
  startSession: withContext(startSession),
  endSession: withDb(endSession),

  describeSession: withDb(describeSession),

  // Second factor
  enrollMfa: withContext(enrollMfa),
  disableMfa: withContext(disableMfa),
  resetMfaForRecovery: withContext(resetMfaForRecovery),
  countRemainingBackupCodes: withDb(countRemainingBackupCodes),

  // Roles and permissions
  hasPermission: withDb(hasPermission),

  // A method with its own `this`, since it reads `this.db`: it must be called on an engine, not
  // detached from one.
  staffPermissions(this: CheckoutEngine, staffId: string): PermissionKey[] {
    return sortPermissions(staffPermissions(this.db, staffId));
  },

  listTillRoles: withDb(listTillRoles),
};
