import { type PermissionKey, sortPermissions } from '@kavru/domain/permissions';
import type { CheckoutEngine } from '../checkout-engine.ts';
import type { Actor } from '../context-types.ts';
import {
  type AddStaff,
  addStaff,
  createStaffWithPin,
  listStaff,
  type NewStaff,
  type NewStaffWithPin,
  registerStaff,
  type StaffListEntry,
} from './accounts.ts';
import {
  type CredentialFailure,
  recordCredentialFailure,
  type StaffCredentials,
  tryConsumeBackupCode,
  verifyStaffCredentials,
} from './credentials.ts';
import {
  hasPermission,
  listTillRoles,
  requirePermission,
  staffPermissions,
  type TillRole,
} from './permissions.ts';
import { type ChangeOwnPin, changeOwnPin, type ResetStaffPin, resetStaffPin } from './pin-changes.ts';
import {
  countRemainingBackupCodes,
  type DisableMfa,
  disableMfa,
  type EnrollMfa,
  enrollMfa,
  type MfaEnrollment,
  type ResetMfa,
  resetMfaForRecovery,
} from './second-factor.ts';
import {
  describeSession,
  endSession,
  resolveSessionWithRole,
  type SessionDescription,
  type StaffSession,
  startSession,
} from './sessions.ts';
import { getStaffRow, type StaffRow } from './staff-row.ts';

export const staffMethods = {
  // Accounts and PINs

  registerStaff(this: CheckoutEngine, staff: NewStaff): void {
    registerStaff(this.db, staff);
  },

  createStaffWithPin(this: CheckoutEngine, params: NewStaffWithPin): void {
    createStaffWithPin(this.db, params);
  },

  addStaff(this: CheckoutEngine, params: AddStaff): { staffId: string } {
    return addStaff(this.multiTillCtx(), params);
  },

  listStaff(this: CheckoutEngine, tenantId: string): StaffListEntry[] {
    return listStaff(this.db, tenantId);
  },

  getStaffRow(this: CheckoutEngine, staffId: string, tenantId: string): StaffRow {
    return getStaffRow(this.db, staffId, tenantId);
  },

  resetStaffPin(this: CheckoutEngine, params: ResetStaffPin): void {
    resetStaffPin(this.multiTillCtx(), params);
  },

  changeOwnPin(this: CheckoutEngine, params: ChangeOwnPin): void {
    changeOwnPin(this.multiTillCtx(), params);
  },

  // Sign-in and sessions

  verifyStaffCredentials(this: CheckoutEngine, params: StaffCredentials): StaffRow {
    return verifyStaffCredentials(this.multiTillCtx(), params);
  },

  recordCredentialFailure(
    this: CheckoutEngine,
    row: StaffRow,
    staffId: string,
    now: number,
  ): CredentialFailure {
    return recordCredentialFailure(this.db, row, staffId, now);
  },

  tryConsumeBackupCode(this: CheckoutEngine, staffId: string, candidate: string): string | null {
    return tryConsumeBackupCode(this.db, staffId, candidate);
  },

  startSession(this: CheckoutEngine, params: StaffCredentials): StaffSession {
    return startSession(this.multiTillCtx(), params);
  },

  endSession(this: CheckoutEngine, sessionId: string): void {
    endSession(this.db, sessionId);
  },

  resolveSessionWithRole(
    this: CheckoutEngine,
    sessionId: string,
    tenantId: string,
    deviceId: string,
    opts: { allowMfaPending?: boolean } = {},
  ): Actor {
    return resolveSessionWithRole(this.db, sessionId, tenantId, deviceId, opts);
  },

  resolveSession(this: CheckoutEngine, sessionId: string, tenantId: string, deviceId: string): string {
    return resolveSessionWithRole(this.db, sessionId, tenantId, deviceId).staffId;
  },

  describeSession(
    this: CheckoutEngine,
    sessionId: string,
    tenantId: string,
    deviceId: string,
  ): SessionDescription | null {
    return describeSession(this.db, sessionId, tenantId, deviceId);
  },

  // Second factor

  enrollMfa(this: CheckoutEngine, params: EnrollMfa): MfaEnrollment {
    return enrollMfa(this.multiTillCtx(), params);
  },

  disableMfa(this: CheckoutEngine, params: DisableMfa): void {
    disableMfa(this.multiTillCtx(), params);
  },

  resetMfaForRecovery(this: CheckoutEngine, params: ResetMfa): void {
    resetMfaForRecovery(this.multiTillCtx(), params);
  },

  countRemainingBackupCodes(this: CheckoutEngine, staffId: string, tenantId: string): number {
    return countRemainingBackupCodes(this.db, staffId, tenantId);
  },

  // Roles and permissions

  requirePermission(this: CheckoutEngine, staffId: string, permission: string, action: string): void {
    requirePermission(this.db, staffId, permission, action);
  },

  hasPermission(this: CheckoutEngine, staffId: string, permission: string): boolean {
    return hasPermission(this.db, staffId, permission);
  },

  staffPermissions(this: CheckoutEngine, staffId: string): PermissionKey[] {
    return sortPermissions(staffPermissions(this.db, staffId));
  },

  listTillRoles(this: CheckoutEngine, tenantId: string): TillRole[] {
    return listTillRoles(this.db, tenantId);
  },
};
