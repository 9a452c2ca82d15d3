import type { Db } from '../store/db.ts';
import { getCafeLink } from './hub-link.ts';
import { cafeTillRole } from './till-role.ts';

export const HUB_PREFIX = 'T1';

/** What sets this till's new order numbers apart where several tills share a kitchen. */
export function currentOrderPrefix(db: Db, tenantId: string): string | null {
  const role = cafeTillRole(db, tenantId);
  if (role === 'hub') return HUB_PREFIX;
  return role === 'secondary' ? (getCafeLink(db, tenantId)?.prefix ?? null) : null;
}

const PREFIX_OF_PAIRED_TILL = `SELECT till_prefix FROM kds_screen
  WHERE tenant_id = ? AND kind = 'till' AND till_device_id = ? AND revoked_at IS NULL
  ORDER BY paired_at DESC, rowid DESC LIMIT 1`;

/** The prefix of the till that holds an order; this till's own when no other is named. */
export function holderPrefix(
  db: Db,
  tenantId: string,
  holderDeviceId: string | null | undefined,
): string | null {
  if (!holderDeviceId) return currentOrderPrefix(db, tenantId);
  const paired = db.get<{ till_prefix: string | null }>(PREFIX_OF_PAIRED_TILL, tenantId, holderDeviceId);
  if (paired?.till_prefix) return paired.till_prefix;
  const link = getCafeLink(db, tenantId);
  if (link?.hubDeviceId === holderDeviceId) return HUB_PREFIX;
  return link?.hubState?.tills?.find((till) => till.deviceId === holderDeviceId)?.prefix ?? null;
}
