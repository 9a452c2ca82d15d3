import { Fixed } from '@kavru/decimal/fixed';
import { BOOK_NAME_MAX, BOOK_TEXT_MAX } from '@kavru/domain/input-limits';
import type { PermissionKey } from '@kavru/domain/staff/permissions';
import { isCalendarDate } from '@kavru/domain/time/local-time';
import type { Author, EngineContext, StaffRequest } from '../context-types.ts';
import { getDevice } from '../devices/identity.ts';
import { permittedAuthor } from '../input-rules.ts';

// Who may write into the shop's accounts and expenses, and how what they type is read. The values come unchecked.

/** Who makes an entry. An unknown device is refused before the session. */
export function bookkeeperOf(
  ctx: EngineContext,
  request: StaffRequest,
  permission: PermissionKey,
  action: string,
): Author {
  getDevice(ctx.db, request.deviceId, request.tenantId);
  return permittedAuthor(ctx, request, permission, action);
}

const AMOUNT = /^[0-9]{1,9}(\.[0-9]{1,2})?$/;

export function positiveAmount(value: unknown, what: string, scale: number): Fixed {
  if (typeof value !== 'string' || !AMOUNT.test(value.trim())) {
    throw new RangeError(`${what} must be a positive amount in MAD (e.g. 120.50)`);
  }
  const amount = Fixed.fromString(value.trim(), scale);
  if (amount.isZero()) throw new RangeError(`${what} must be more than zero`);
  return amount;
}

/** On one line, with single blanks; null when nothing is left. */
export function entryText(value: unknown, what: string, max = BOOK_TEXT_MAX): string | null {
  if (value === undefined || value === null) return null;
  if (typeof value !== 'string') throw new RangeError(`${what} must be text`);
  const text = value.trim().replace(/\s+/g, ' ');
  if (text.length > max) throw new RangeError(`${what} must be ${max} characters at most`);
  return text || null;
}

export function requiredName(value: unknown, what: string): string {
  const name = entryText(value, what, BOOK_NAME_MAX);
  if (name === null) throw new RangeError(`${what} is required`);
  return name;
}

export function entryDate(value: unknown, what: string): string {
  if (typeof value === 'string' && isCalendarDate(value)) return value;
  throw new RangeError(`${what} must be a date (YYYY-MM-DD)`);
}

/** Undefined leaves the record as it is. */
export function activeFlag(value: unknown): boolean | undefined {
  if (value === undefined || typeof value === 'boolean') return value;
  throw new RangeError('active must be true or false');
}
