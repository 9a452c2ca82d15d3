import type { PermissionKey } from './permissions.ts';

/** What an approver must hold, all of it, when the approval is granted and again when it is used. */
export const MANAGER_APPROVAL_PERMISSIONS = {
  imei_override: ['serial.imei_override'],
  loyalty_redeem: ['loyalty.redeem', 'loyalty.redeem_large'],
} as const satisfies Record<string, readonly PermissionKey[]>;
