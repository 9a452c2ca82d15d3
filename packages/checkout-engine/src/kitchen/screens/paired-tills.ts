import { newId } from '@kavru/domain/ids-and-hashes';
import { isFilledText, isRecord } from '@kavru/domain/json-values';
import { CafeTillLimitError, CafeTillRefusedError } from '../../cafe/till-errors.ts';
import { activeTillScreens, CAFE_TILL_MAX } from '../../cafe/till-role.ts';
import type { Device } from '../../devices/identity.ts';
import type { Db } from '../../store/db.ts';
import { instantAt } from '../till-action.ts';
import { screenOfToken } from './screen-access.ts';
import { findUnrevokedScreen, type ScreenRow } from './screen-record.ts';

const TILL_ID_MAX = 100;
export const TILL_NAME_MAX = 60;
/** So long an order's number may still be called out, and its prefix is given to no other till. */
const PREFIX_HORIZON_MS = 24 * 3_600_000;
/** The hub itself is "T1". */
const SECONDARY_PREFIXES = Array.from({ length: CAFE_TILL_MAX - 1 }, (_, index) => `T${index + 2}`);

export interface TillIdentity {
  tenantId: string;
  deviceId: string;
  registerId: string;
  outletId: string;
  storeName: string | null;
}

function isTillId(value: unknown): value is string {
  return isFilledText(value) && value.length <= TILL_ID_MAX;
}

function tillIdentityOf(value: unknown): TillIdentity | null {
  if (!isRecord(value)) return null;
  const { tenantId, deviceId, registerId, outletId, storeName } = value;
  if (!isTillId(tenantId) || !isTillId(deviceId) || !isTillId(registerId) || !isTillId(outletId)) return null;
  const name = typeof storeName === 'string' ? [...storeName.trim()].slice(0, TILL_NAME_MAX).join('') : '';
  return { tenantId, deviceId, registerId, outletId, storeName: name || null };
}

/** Who the till says it is, if it may join this hub. A till that pairs again does not count against itself. */
export function joiningTill(db: Db, hub: Device, announced: unknown): TillIdentity {
  const till = tillIdentityOf(announced);
  if (!till) throw new CafeTillRefusedError('identity');
  if (till.tenantId !== hub.tenantId) throw new CafeTillRefusedError('tenant');
  if (till.outletId !== hub.outletId) throw new CafeTillRefusedError('outlet');
  const others = activeTillScreens(db, hub.tenantId).filter(({ deviceId }) => deviceId !== till.deviceId);
  if (
    till.deviceId === hub.deviceId ||
    [hub, ...others].some(({ registerId }) => registerId === till.registerId)
  ) {
    throw new CafeTillRefusedError('register');
  }
  if (others.length >= CAFE_TILL_MAX - 1) throw new CafeTillRefusedError('limit');
  return till;
}

const RECENT_TILLS = `SELECT till_device_id AS deviceId, till_prefix AS prefix, revoked_at AS revokedAt FROM kds_screen
  WHERE tenant_id = ? AND kind = 'till' AND till_prefix IS NOT NULL AND (revoked_at IS NULL OR revoked_at > ?)
  ORDER BY paired_at DESC, rowid DESC`;
const RECENT_ORDER_PREFIXES =
  'SELECT DISTINCT order_prefix AS prefix FROM cafe_order WHERE tenant_id = ? AND created_at > ?';
const SET_PREFIX = 'UPDATE kds_screen SET till_prefix = ? WHERE screen_id = ?';
const BECOME_HUB = 'INSERT OR IGNORE INTO cafe_hub (tenant_id, epoch, created_at) VALUES (?, ?, ?)';

/** Inside the confirmation of a till. One that comes back within a day gets its old prefix again. */
export function assignTillPrefix(db: Db, till: ScreenRow, now: number): string {
  const horizon = instantAt(now - PREFIX_HORIZON_MS);
  const tills = db.all<{ deviceId: string; prefix: string; revokedAt: string | null }>(
    RECENT_TILLS,
    till.tenant_id,
    horizon,
  );
  const orders = db.all<{ prefix: string | null }>(RECENT_ORDER_PREFIXES, till.tenant_id, horizon);
  const taken = new Set([...tills, ...orders].map(({ prefix }) => prefix));
  const own = tills.find(({ deviceId }) => deviceId === till.till_device_id)?.prefix;
  const ownIsLive = tills.some(({ prefix, revokedAt }) => prefix === own && revokedAt === null);

  const prefix = own && !ownIsLive ? own : SECONDARY_PREFIXES.find((candidate) => !taken.has(candidate));
  if (!prefix) throw new CafeTillLimitError();
  db.run(SET_PREFIX, prefix, till.screen_id);
  db.run(BECOME_HUB, till.tenant_id, newId(), instantAt(now));
  return prefix;
}

/** The key with which the hub vouches for its answers to this till. */
export function cafeTillMacKey(db: Db, tenantId: string, screenId: string): string | null {
  const row = findUnrevokedScreen(db, tenantId, screenId);
  return row?.kind === 'till' ? row.till_mac_key : null;
}

/** The fingerprint of the certificate that this till must show. */
export function kdsTillPeer(db: Db, tenantId: string, screenId: string): string | null {
  const row = findUnrevokedScreen(db, tenantId, screenId);
  return row?.kind === 'till' && row.transport === 'mtls' ? row.peer_cert_fp : null;
}

const ORDERS_AT_THE_END = `SELECT told.value ->> 'orderId' AS orderId
  FROM audit_event AS ended, json_each(ended.detail, '$.openOrders') AS told
  WHERE ended.action = 'kds.screen_revoked' AND ended.subject_id = ?`;

/**
 * The open orders that a till had, as its hub last knew it, when it was unpaired. The hub has forgotten them since, so
 * they are that till's, also those that were on their way from it or to it. Nobody else is told: null is no "none".
 */
export function ordersOfUnpairedTill(
  db: Db,
  { tenantId, token, peerFp }: { tenantId: string; token: string; peerFp: string | null },
): string[] | null {
  const row = peerFp === null ? null : screenOfToken(db, tenantId, token);
  if (row?.kind !== 'till' || row.revoked_at === null || row.peer_cert_fp !== peerFp) return null;
  return db.all<{ orderId: string }>(ORDERS_AT_THE_END, row.screen_id).map(({ orderId }) => orderId);
}
