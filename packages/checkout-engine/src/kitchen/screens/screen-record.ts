import { asText } from '@kavru/domain/json-values';
import type { AuditEntry } from '../../context-types.ts';
import type { Db } from '../../store/db.ts';
import type { ScreenKind } from '../routing/screen-shape.ts';
import { KdsScreenNotFoundError } from './errors.ts';

// Whatever pairs with the till is called a screen: kitchen screens, ready boards, customers' tablets, other tills.

/** Tablets seal their requests, tills speak mutual TLS. An old device has neither, only its token. */
export type ScreenTransport = 'sealed' | 'mtls';

export interface ScreenRow {
  screen_id: string;
  tenant_id: string;
  kind: ScreenKind;
  stations_json: string;
  stations_rev: number | null;
  label: string;
  credential_hash: string;
  status: 'pending' | 'active';
  verify_number: number | null;
  pair_ip: string | null;
  pending_expires_at: string | null;
  confirmed_at: string | null;
  confirmed_by_staff_id: string | null;
  paired_at: string;
  paired_by_staff_id: string;
  last_seen_at: string | null;
  last_ip: string | null;
  conflict_at: string | null;
  revoked_at: string | null;
  idle_days: number;
  idle_date: string | null;
  till_device_id: string | null;
  till_register_id: string | null;
  till_prefix: string | null;
  till_name: string | null;
  till_mac_key: string | null;
  transport: ScreenTransport | null;
  channel_key: string | null;
  peer_cert_fp: string | null;
  secure_confirmed_at: string | null;
}

/** This till, when it acts by itself or for a device. */
export interface TillAct {
  tenantId: string;
  deviceId: string;
  now?: number | undefined;
}

/** An act for which a till that was revoked or restored from a copy is refused. */
export interface GatedTillAct extends TillAct {
  deviceEpoch: string;
}

/** All that may leave the engine of a screen: none of its secrets. */
export type KdsScreen = ReturnType<typeof screenFromRow>;

export function screenFromRow(row: ScreenRow) {
  const pending = row.status === 'pending';
  return {
    screenId: row.screen_id,
    tenantId: row.tenant_id,
    kind: row.kind,
    stations: JSON.parse(row.stations_json) as string[],
    label: row.label,
    status: row.status,
    verifyNumber: pending ? row.verify_number : null,
    pairIp: pending ? row.pair_ip : null,
    pendingExpiresAt: pending ? row.pending_expires_at : null,
    pairedAt: row.paired_at,
    pairedByStaffId: row.paired_by_staff_id,
    confirmedAt: row.confirmed_at,
    confirmedByStaffId: row.confirmed_by_staff_id,
    lastSeenAt: row.last_seen_at,
    lastIp: row.last_ip,
    conflictAt: row.conflict_at,
    ...(row.kind === 'till' && {
      till: {
        deviceId: row.till_device_id,
        registerId: row.till_register_id,
        prefix: row.till_prefix,
        name: row.till_name,
      },
    }),
    ...(row.transport !== null && { transport: row.transport }),
    ...(row.transport !== null && row.secure_confirmed_at === null && { upgradePending: true as const }),
  };
}

const SELECT_SCREEN = 'SELECT * FROM kds_screen WHERE screen_id = ? AND tenant_id = ?';
const SELECT_UNREVOKED =
  'SELECT * FROM kds_screen WHERE tenant_id = ? AND revoked_at IS NULL ORDER BY paired_at, rowid';

/** In whatever state, also revoked. */
export function findScreen(db: Db, tenantId: string, screenId: unknown): ScreenRow | undefined {
  return typeof screenId === 'string' ? db.get<ScreenRow>(SELECT_SCREEN, screenId, tenantId) : undefined;
}

export function findUnrevokedScreen(db: Db, tenantId: string, screenId: unknown): ScreenRow | undefined {
  const row = findScreen(db, tenantId, screenId);
  return row?.revoked_at === null ? row : undefined;
}

/** In whatever state, also revoked. */
export function liveScreen(db: Db, tenantId: string, screenId: unknown): ScreenRow {
  const row = findScreen(db, tenantId, screenId);
  if (!row) throw new KdsScreenNotFoundError(asText(screenId));
  return row;
}

/** In the order in which they paired. */
export function unrevokedScreens(db: Db, tenantId: string): ScreenRow[] {
  return db.all<ScreenRow>(SELECT_UNREVOKED, tenantId);
}

export function isActive(row: ScreenRow): boolean {
  return row.status === 'active' && row.revoked_at === null;
}

/** Whether a manager can still confirm it. */
export function isPendingAt(row: ScreenRow, now: string): boolean {
  if (row.status !== 'pending' || row.revoked_at !== null) return false;
  return row.pending_expires_at === null || row.pending_expires_at > now;
}

/** Whether the device may still get in by its token alone. */
export function isLegacy(row: ScreenRow): boolean {
  return row.transport === null || row.secure_confirmed_at === null;
}

/** The part of an audit event that says who did something to which screen. */
export function aboutScreen(
  { tenantId, deviceId, staffId = null }: TillAct & { staffId?: string | null },
  screenId: string,
): Omit<AuditEntry, 'action'> {
  return { tenantId, deviceId, staffId, subjectType: 'kds_screen', subjectId: screenId };
}

/** What the audit log says of a device that pairs. */
export function pairingDetail(row: ScreenRow) {
  const { kind, stations, label, till } = screenFromRow(row);
  return {
    kind,
    stations,
    label,
    ip: row.pair_ip,
    ...(till && { till: { deviceId: till.deviceId, registerId: till.registerId } }),
  };
}
