import { isUuid } from '@kavru/domain/ids-and-hashes';
import { isRecord } from '@kavru/domain/json-values';
import { storedAmount } from '@kavru/domain/money';
import { markProfileSent } from '../customers/cloud-events.ts';
import { findCustomerRow, insertCustomer } from '../customers/customer-records.ts';
import { SET_GROUP } from '../customers/price-groups.ts';
import { customerPseudonym, isAnonymised } from '../customers/pseudonym.ts';
import type { Db } from '../store/db.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { TELLS_OF_CUSTOMER } from '../store/speed-indexes.ts';
import { withTransaction } from '../store/transaction.ts';
import { isCloudMoney, isFeedPosition } from './cloud-values.ts';
import { ensureState, multiTillState } from './till-count.ts';

/** A customer as the cloud's directory has them, in the form in which they are stored. */
interface DirectoryEntry {
  customerId: string;
  displayName: string;
  phone: string | null;
  creditCeiling: string | null;
  active: 0 | 1;
  createdAt: string;
  snapshotAt: string;
  /** Who decided last about the group wins, whatever the age of the rest. */
  group: { groupId: string | null; groupSetAt: string } | null;
}

const SET_SEQUENCE = 'UPDATE multi_till_state SET directory_seq = ?, updated_at = ? WHERE tenant_id = ?';

/**
 * Takes over a page of the tenant's customers and gives how many changes it made. What this till cannot use is
 * passed over, and still counts as read: one malformed entry must not bring the same page for ever.
 */
export function applyCustomerDirectory(
  db: Db,
  tenantId: string,
  customers: readonly unknown[],
): { applied: number } {
  return withTransaction(db, () => {
    const scale = moneyScaleIn(db, tenantId);
    let sequence = BigInt(multiTillState(db, tenantId).directorySeq);
    let applied = 0;
    for (const customer of customers) {
      const reached = sequenceOf(customer);
      if (reached > sequence) sequence = reached;
      const entry = readEntry(customer, scale);
      if (entry) applied += applyEntry(db, tenantId, entry);
    }
    ensureState(db, tenantId);
    db.run(SET_SEQUENCE, sequence.toString(), new Date().toISOString(), tenantId);
    return { applied };
  });
}

function sequenceOf(customer: unknown): bigint {
  return isRecord(customer) && isFeedPosition(customer.seq) ? BigInt(customer.seq) : 0n;
}

/** Null for an entry that cannot be stored as it came. */
function readEntry(customer: unknown, scale: number): DirectoryEntry | null {
  if (!isRecord(customer)) return null;
  const { customerId, displayName, phone, active, createdAt, snapshotAt, groupId, groupSetAt } = customer;
  if (!isUuid(customerId) || typeof displayName !== 'string') return null;
  if (phone !== null && typeof phone !== 'string') return null;
  if (typeof createdAt !== 'string' || typeof snapshotAt !== 'string') return null;
  // Silence about it must not keep anybody from buying.
  if (active === undefined || active === null) return null;
  const creditCeiling = readCeiling(customer.creditCeiling ?? null, scale);
  if (creditCeiling === undefined) return null;
  if (groupId !== undefined && groupId !== null && !isUuid(groupId)) return null;
  const decided =
    groupId !== undefined && typeof groupSetAt === 'string' && !Number.isNaN(Date.parse(groupSetAt));
  return {
    customerId,
    displayName,
    phone,
    creditCeiling,
    active: active ? 1 : 0,
    createdAt,
    snapshotAt,
    group: decided ? { groupId: groupId?.toLowerCase() ?? null, groupSetAt } : null,
  };
}

/** Undefined for what is no amount. The cloud writes two decimals also where the currency has none: they are rounded. */
function readCeiling(ceiling: unknown, scale: number): string | null | undefined {
  if (ceiling === null) return null;
  if (!isCloudMoney(ceiling)) return undefined;
  const [, fraction = ''] = ceiling.split('.');
  if (fraction.length <= scale) return ceiling;
  return storedAmount(ceiling, scale).toString();
}

const SET_PROFILE = `UPDATE customer SET display_name = @displayName, phone = @phone,
  credit_ceiling = @creditCeiling, active = @active, dir_snapshot_at = @snapshotAt
  WHERE customer_id = @customerId`;
const SET_ANONYMISED = 'UPDATE customer SET anonymized_at = ? WHERE customer_id = ?';

/** Gives the number of changes: group and profile are decided apart. */
function applyEntry(db: Db, tenantId: string, entry: DirectoryEntry): number {
  const { customerId, snapshotAt, createdAt, group, ...profile } = entry;
  const stored = findCustomerRow(db, customerId);
  const isRemoval = profile.displayName === customerPseudonym(customerId);
  if (!stored) {
    const { groupId, groupSetAt } = group ?? { groupId: null, groupSetAt: null };
    insertCustomer(db, { customerId, tenantId, ...profile, createdAt, snapshotAt, groupId, groupSetAt });
    markProfileSent(db, customerId, snapshotAt);
    // This till holds nothing else of theirs that would have to go.
    if (isRemoval) db.run(SET_ANONYMISED, snapshotAt, customerId);
    return 1;
  }
  if (stored.tenant_id !== tenantId || isAnonymised(stored)) return 0;

  let applied = 0;
  if (group && isLater(group.groupSetAt, stored.group_set_at)) {
    db.run(SET_GROUP, group.groupId, group.groupSetAt, customerId);
    applied += 1;
  }
  const isNewer = stored.dir_snapshot_at === null || stored.dir_snapshot_at < snapshotAt;
  if (isRemoval || (isNewer && !hasUnsentProfile(db, customerId))) {
    db.run(SET_PROFILE, { customerId, ...profile, snapshotAt });
    applied += 1;
  }
  return applied;
}

const UNSENT_PROFILE = `SELECT 1 FROM outbox
  WHERE aggregate_id = ? AND ${TELLS_OF_CUSTOMER} AND event_type = 'customer.upserted' AND status = 'pending'`;

/** What was changed here and the cloud has not heard yet is newer than anything it can say. */
function hasUnsentProfile(db: Db, customerId: string): boolean {
  return db.get(UNSENT_PROFILE, customerId) !== undefined;
}

function isLater(instant: string, than: string | null): boolean {
  return than === null || Date.parse(instant) > Date.parse(than);
}
