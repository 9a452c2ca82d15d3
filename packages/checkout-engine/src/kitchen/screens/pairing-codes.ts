/*
 * Issues, cancels and tracks the short codes with which a kitchen screen is paired. A code is live
 * until it is used, invalidated or expired, and the `IS_LIVE` condition decides this for both
 * lookup and invalidation. Issuing stores a hash for devices that send the code and a derived key
 * for those that prove they know it. The functions ending in `InTx` open no transaction: pairing
 * calls them within its own, so that the lookup, the failure count and a lock belong together.
 */
import { randomInt, scryptSync } from 'node:crypto';
import { newId, sha256Hex } from '@kavru/domain/ids-and-hashes';
import { b64 } from '@kavru/domain/shop-network/base64url';
import { KEY_BYTES } from '@kavru/domain/shop-network/channel-labels';
import {
  CODE_KEY_COST,
  CODE_LENGTH,
  codeKeyInputs,
  KDS_PAIRING_ALPHABET,
} from '@kavru/domain/shop-network/pairing-code';
import { CafeTillLimitError } from '../../cafe/till-errors.ts';
import { activeTillScreens, CAFE_TILL_MAX } from '../../cafe/till-role.ts';
import type { AuditEntry, EngineContext, TillRequest } from '../../context-types.ts';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import { requireKdsEnabled, screenManager } from '../routing/screen-settings.ts';
import { type ScreenKind, type ScreenShape, validateScreenShape } from '../routing/screen-shape.ts';
import { instantAt } from '../till-action.ts';
import { getLanIdentity } from './lan-identity.ts';
import type { TillAct } from './screen-record.ts';

/**
 * Five minutes. The comparison is strict, so a code is already dead at the very instant in
 * `expires_at`.
 */
const CODE_TTL_MS = 5 * 60_000;
const FAILED_IPS_KEPT = 5;
/**
 * 64 MiB. Node's scrypt throws when the cost parameters need more memory than `maxmem`, so raising
 * `CODE_KEY_COST` may mean raising this too.
 */
const CODE_KEY_MEMORY_MAX = 64 * 1024 * 1024;

type InvalidatedReason = 'replaced' | 'cancelled' | 'too_many_attempts';

/**
 * A row as stored, with column names unchanged. `stations_json` and `failed_ips_json` hold JSON
 * arrays of strings and have to be parsed by the reader.
 */
export interface CodeRow {
  code_id: string;
  code_hash: string;
  /** Old codes have none, and pair nothing by proof. */
  code_key: string | null;
  kind: ScreenKind;
  stations_json: string;
  label: string;
  issued_by_staff_id: string;
  issued_at: string;
  expires_at: string;
  failed_attempts: number;
  failed_ips_json: string;
  used_at: string | null;
  used_by_screen_id: string | null;
  invalidated_at: string | null;
  invalidated_reason: InvalidatedReason | null;
}

export type ManagerRequest = TillRequest & TillAct;

/**
 * Instants are compared as text here, so all of them must come from `instantAt` in one format that
 * sorts by time.
 */
const IS_LIVE = 'tenant_id = @tenantId AND used_at IS NULL AND invalidated_at IS NULL AND expires_at > @now';
/**
 * `rowid` settles the order of two codes issued at the same instant: the later insert wins.
 */
const LATEST_FIRST = 'ORDER BY issued_at DESC, rowid DESC LIMIT 1';
const SELECT_LIVE = `SELECT * FROM kds_pairing_code WHERE ${IS_LIVE} ${LATEST_FIRST}`;
const SELECT_LATEST = `SELECT * FROM kds_pairing_code WHERE tenant_id = ? ${LATEST_FIRST}`;
const INVALIDATE_LIVE = `UPDATE kds_pairing_code SET invalidated_at = @now, invalidated_reason = @reason WHERE ${IS_LIVE}`;
const INSERT_CODE = `INSERT INTO kds_pairing_code
    (code_id, tenant_id, code_hash, code_key, kind, stations_json, label, issued_by_staff_id, issued_at, expires_at)
  VALUES (@codeId, @tenantId, @hash, @key, @kind, @stations, @label, @staffId, @issuedAt, @expiresAt)`;
const COUNT_FAILURE =
  'UPDATE kds_pairing_code SET failed_attempts = ?, failed_ips_json = ? WHERE code_id = ?';

/** The key with which a device proves that it knows the code, without showing it to the network. */
export function kdsCodeKey(code: string, hub: string): Uint8Array {
  // `hub` is the fingerprint of the hub's LAN certificate when a code is issued, and a device has
  // to put in the same one to reach the same key. The call is synchronous and holds up the event
  // loop while it runs.
  return scryptSync(...codeKeyInputs(code, hub), KEY_BYTES, {
    ...CODE_KEY_COST,
    maxmem: CODE_KEY_MEMORY_MAX,
  });
}

/** A tenant has at most one. */
export function liveCode(db: Db, tenantId: string, now: string): CodeRow | undefined {
  return db.get<CodeRow>(SELECT_LIVE, { tenantId, now });
}

export function invalidateLiveCodeInTx(
  db: Db,
  tenantId: string,
  now: string,
  reason: InvalidatedReason,
): void {
  // Expired codes do not match, so they keep a null `invalidated_at`. With no live code this
  // changes nothing and raises no error.
  db.run(INVALIDATE_LIVE, { tenantId, now, reason });
}

/** The code is in this answer and nowhere else. */
export function issueKdsPairingCode(ctx: EngineContext, params: ManagerRequest & ScreenShape) {
  const { db } = ctx;
  const author = screenManager(ctx, params, 'pair a kitchen screen');
  const { tenantId, staffId } = author;
  const shape = validateScreenShape(db, tenantId, params);
  const { now = Date.now() } = params;
  const [issuedAt, expiresAt] = [instantAt(now), instantAt(now + CODE_TTL_MS)];

  return withTransaction(db, () => {
    requireKdsEnabled(db, tenantId, shape.kind);
    // The hub takes one of the places itself: with a maximum of 4, three active tills are the
    // limit. `joiningTill` checks again at pairing, because other tills may have joined in
    // between.
    if (shape.kind === 'till' && activeTillScreens(db, tenantId).length >= CAFE_TILL_MAX - 1) {
      throw new CafeTillLimitError();
    }
    // This has to come before the insert. Afterwards the new code would be live as well and would
    // be invalidated along with the old one.
    invalidateLiveCodeInTx(db, tenantId, issuedAt, 'replaced');
    const codeId = newId();
    const code = drawCode();
    // Calling `getLanIdentity` here may create the identity, so the first code a tenant issues can
    // also bring its certificate into being.
    const key = b64(kdsCodeKey(code, getLanIdentity(db, tenantId, now).fingerprint));
    const stations = JSON.stringify(shape.stations);
    db.run(INSERT_CODE, {
      ...shape,
      codeId,
      tenantId,
      hash: sha256Hex(code),
      key,
      stations,
      staffId,
      issuedAt,
      expiresAt,
    });
    // Goes to the audit log, so it holds the code's id and shape but neither the code nor its key.
    const detail = { codeId, ...shape, expiresAt };
    ctx.audit({ ...aboutCode(author, codeId), action: 'kds.pairing_code_issued', detail });
    return { codeId, code, expiresAt };
  });
}

function drawCode(): string {
  // `randomInt` excludes its upper bound, so the index stays within the alphabet and each
  // character is equally likely.
  const draw = () => KDS_PAIRING_ALPHABET[randomInt(KDS_PAIRING_ALPHABET.length)];
  return Array.from({ length: CODE_LENGTH }, draw).join('');
}

export function cancelKdsPairingCode(
  ctx: EngineContext,
  params: ManagerRequest,
): { cancelled: boolean; codeId: string | null } {
  const author = screenManager(ctx, params, 'cancel a kitchen screen pairing code');
  const now = instantAt(params.now);
  return withTransaction(ctx.db, () => {
    const codeId = liveCode(ctx.db, author.tenantId, now)?.code_id;
    // Nothing to cancel is an ordinary answer and leaves no audit event.
    if (!codeId) return { cancelled: false, codeId: null };
    invalidateLiveCodeInTx(ctx.db, author.tenantId, now, 'cancelled');
    ctx.audit({ ...aboutCode(author, codeId), action: 'kds.pairing_code_cancelled', detail: { codeId } });
    return { cancelled: true, codeId };
  });
}

/** The manager sees how often a code was missed, and from where. */
export function countFailureInTx(db: Db, code: CodeRow, ip: string | null | undefined) {
  // `code` must have been read in the same transaction: the new count is worked out from this row,
  // and a stale one would lose a failure.
  const earlier = JSON.parse(code.failed_ips_json) as string[];
  // The latest address goes last and appears once. From [a, b, c, d, e], a miss by b gives [a, c,
  // d, e, b] and a miss by f gives [b, c, d, e, f]. Without an address the list stays as it is,
  // but the count still rises.
  const ips = ip ? [...earlier.filter((other) => other !== ip), ip].slice(-FAILED_IPS_KEPT) : earlier;
  const failedAttempts = code.failed_attempts + 1;
  db.run(COUNT_FAILURE, failedAttempts, JSON.stringify(ips), code.code_id);
  return { codeId: code.code_id, failedAttempts, ips };
}

/** What has become of the code that was issued last. */
export function latestCodeState(db: Db, tenantId: string) {
  // Not limited to live codes, so a used, expired or cancelled one is reported too. Null means
  // that none was ever stored.
  const row = db.get<CodeRow>(SELECT_LATEST, tenantId);
  if (!row) return null;
  // Fields are picked one by one to leave out `code_hash` and `code_key`.
  return {
    codeId: row.code_id,
    kind: row.kind,
    stations: JSON.parse(row.stations_json) as string[],
    label: row.label,
    issuedAt: row.issued_at,
    expiresAt: row.expires_at,
    usedAt: row.used_at,
    usedByScreenId: row.used_by_screen_id,
    failedAttempts: row.failed_attempts,
    failedIps: JSON.parse(row.failed_ips_json) as string[],
    invalidatedAt: row.invalidated_at,
    invalidatedReason: row.invalidated_reason,
  };
}

/**
 * `staffId` falls back to null for events set off by a device, such as a lock after too many
 * failures.
 */
export function aboutCode(
  { tenantId, deviceId, staffId = null }: TillAct & { staffId?: string | null },
  codeId: string,
): Omit<AuditEntry, 'action'> {
  return { tenantId, deviceId, staffId, subjectType: 'kds_pairing_code', subjectId: codeId };
}
