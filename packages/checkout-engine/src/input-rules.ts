import type { PermissionKey } from '@kavru/domain/staff/permissions';
import { isCalendarDate } from '@kavru/domain/time/local-time';
import type { Author, EngineContext, StaffRequest } from './context-types.ts';
import { TenantIsolationError } from './errors.ts';

// Rules for what a request brings that several areas share.

/** A request reaches only for what belongs to its tenant. `what` names the record, such as "product 42". */
export function assertSameTenant(recordTenantId: string, tenantId: string, what: string): void {
  if (recordTenantId !== tenantId) {
    throw new TenantIsolationError(`${what} belongs to a different tenant`);
  }
}

/** The author of a request that needs a permission; `action` completes the refusal's sentence. */
export function permittedAuthor(
  ctx: EngineContext,
  { tenantId, deviceId, sessionId }: StaffRequest,
  permission: PermissionKey,
  action: string,
): Author {
  const { staffId } = ctx.auth(sessionId, tenantId, deviceId);
  ctx.requirePermission(staffId, permission, action);
  return { tenantId, deviceId, staffId };
}

export function assertYmd(value: unknown, name: string): asserts value is string {
  if (typeof value === 'string' && isCalendarDate(value)) return;
  const shown = typeof value === 'string' ? value : JSON.stringify(value);
  throw new RangeError(`${name} must be a calendar date YYYY-MM-DD, got ${shown}`);
}

/** The beginning of a text. It never ends in half an emoji, which is no valid text for the cloud. */
export function cutText(text: string, limit: number): string {
  return text.slice(0, limit).replace(/[\uD800-\uDBFF]$/, '');
}

/** How many rows to list. What is no number counts as none asked for: SQLite would refuse it. */
export function listLimit(asked: number | undefined, usual: number, most: number): number {
  if (asked === undefined || Number.isNaN(asked)) return usual;
  return Math.floor(Math.min(Math.max(asked, 1), most));
}
