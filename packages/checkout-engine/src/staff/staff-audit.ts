import type { AuditEntry } from '../context-types.ts';

/** The audit entry of something done to a staff account: by whom, on which till, to whose account. */
export function staffEvent(
  till: { tenantId: string; deviceId: string },
  actorId: string,
  action: string,
  accountId: string,
  detail?: Record<string, unknown>,
): AuditEntry {
  return {
    tenantId: till.tenantId,
    deviceId: till.deviceId,
    staffId: actorId,
    action,
    subjectType: 'staff',
    subjectId: accountId,
    ...(detail && { detail }),
  };
}
