/*
 * Moves devices from a bare token to a secure transport and hands out the keys of sealed channels.
 * An upgrade has two steps: secureKdsScreen stores the key or certificate as unconfirmed, and
 * confirmKdsChannel marks it once the device has used it. Until the second step the device still
 * counts as legacy. The step that confirms a channel, also reached by giving a tablet a new key,
 * calls autoRequireSecure, as the device may have been the last old one.
 */
import { b64, unb64 } from '@kavru/domain/shop-network/base64url';
import { KEY_BYTES } from '@kavru/domain/shop-network/channel-labels';
import type { EngineContext } from '../../context-types.ts';
import { deviceAtEpoch } from '../../devices/identity.ts';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import { instantAt } from '../till-action.ts';
import { KdsScreenNotFoundError, KdsSecureRefusedError, type SecureRefusal } from './errors.ts';
import { autoRequireSecure, getKdsSecurity } from './require-secure.ts';
import {
  aboutScreen,
  findScreen,
  findUnrevokedScreen,
  type GatedTillAct,
  isActive,
  isPendingAt,
  type KdsScreen,
  liveScreen,
  type ScreenRow,
  type ScreenTransport,
  screenFromRow,
  type TillAct,
} from './screen-record.ts';

interface ScreenLookup {
  tenantId: string;
  screenId: unknown;
  now?: number | undefined;
}

interface ChannelChange extends GatedTillAct {
  screenId: string;
  ip?: string | null | undefined;
}

/**
 * Ties each transport to its own credential. The fingerprint may be null here and is refused at
 * run time.
 */
type Upgrade =
  { transport: 'sealed'; channelKey: Uint8Array } | { transport: 'mtls'; peerCertFp: string | null };

/**
 * Writes both credential columns, one of them null, and clears the confirmation, so a repeated
 * upgrade has to be confirmed like the first.
 */
const SECURE = `UPDATE kds_screen SET transport = ?, channel_key = ?, peer_cert_fp = ?, secured_at = ?,
  secure_confirmed_at = NULL WHERE screen_id = ?`;
const CONFIRM_CHANNEL = 'UPDATE kds_screen SET secure_confirmed_at = ? WHERE screen_id = ?';
const REKEY = 'UPDATE kds_screen SET channel_key = ? WHERE screen_id = ?';

/**
 * Looks at the form alone: exactly 43 letters, digits, underscores or hyphens.
 */
export function isFingerprint(value: unknown): value is string {
  return typeof value === 'string' && /^[\w-]{43}$/.test(value);
}

/**
 * The length is checked before encoding, so a key of 31 bytes or a key given as text throws and is
 * not stored.
 */
export function storedChannelKey(key: Uint8Array): string {
  if (key instanceof Uint8Array && key.length === KEY_BYTES) return b64(key);
  throw new RangeError('a sealed screen needs a 32-byte key');
}

/**
 * Null for a missing row, an old device and a till: only sealed rows have a channel key.
 */
function channelKeyOf(row: ScreenRow | undefined): Uint8Array | null {
  return row?.transport === 'sealed' ? unb64(row.channel_key, KEY_BYTES) : null;
}

/** Also of a tablet that waits to be confirmed: it asks through its channel whether it has been. */
export function kdsChannelOf(
  db: Db,
  { tenantId, screenId, now }: ScreenLookup,
): { screen: KdsScreen; key: Uint8Array } | null {
  const row = findScreen(db, tenantId, screenId);
  // An unknown, revoked or expired screen gives the same null, as does one without a sealed
  // channel below.
  if (!row || !(isActive(row) || isPendingAt(row, instantAt(now)))) return null;
  const key = channelKeyOf(row);
  return key && { screen: screenFromRow(row), key };
}

/** A tablet believes that it was revoked only when that is proved with its last key. */
export function kdsRevokedChannelKey(db: Db, { tenantId, screenId }: ScreenLookup): Uint8Array | null {
  const row = findScreen(db, tenantId, screenId);
  return row?.revoked_at ? channelKeyOf(row) : null;
}

/** Gives an old device a secure transport. Until it has used it, it may ask again: the answer may have been lost. */
export function secureKdsScreen(ctx: EngineContext, params: ChannelChange & Upgrade): KdsScreen {
  const { db } = ctx;
  const { tenantId, screenId, transport, ip = null } = params;
  deviceAtEpoch(db, params.deviceId, tenantId, params.deviceEpoch);
  const key = params.transport === 'sealed' ? storedChannelKey(params.channelKey) : null;
  const pin = params.transport === 'mtls' ? params.peerCertFp : null;
  // One of key and pin is null by now. A null key means mutual TLS, and then the pin must have the
  // form of a fingerprint.
  if (key === null && !isFingerprint(pin)) throw new RangeError('a till needs its certificate');

  return withTransaction(db, () => {
    // Judged inside the transaction, on the same state of the row that the update then changes.
    const refusal = upgradeRefusal(db, liveScreen(db, tenantId, screenId), transport, pin);
    if (refusal) throw new KdsSecureRefusedError(refusal);
    db.run(SECURE, transport, key, pin, instantAt(params.now), screenId);
    ctx.audit({ ...aboutScreen(params, screenId), action: 'kds.screen_secured', detail: { transport, ip } });
    return screenFromRow(liveScreen(db, tenantId, screenId));
  });
}

function upgradeRefusal(
  db: Db,
  row: ScreenRow,
  transport: ScreenTransport,
  pin: string | null,
): SecureRefusal | null {
  if (!isActive(row)) return 'not_active';
  // Both sides must agree: a till with mtls or anything else with sealed passes. A kitchen screen
  // with mtls gives false against true and is refused.
  if ((row.kind === 'till') !== (transport === 'mtls')) return 'kind';
  // For a sealed tablet both fingerprints are null and so equal, which lets a repeat bring a new
  // key. A till has to repeat with the same certificate.
  const repeats = row.transport === transport && row.secure_confirmed_at === null && row.peer_cert_fp === pin;
  if (row.transport !== null && !repeats) return 'already_secure';
  // Reached by first upgrades and repeats alike, so a repeat is also refused once secure transport
  // is required.
  return getKdsSecurity(db, row.tenant_id).requireSecure ? 'require_secure' : null;
}

/** The device has used its secure transport for the first time. */
export function confirmKdsChannel(ctx: EngineContext, params: TillAct & { screenId: string }): void {
  withTransaction(ctx.db, () => {
    const row = findUnrevokedScreen(ctx.db, params.tenantId, params.screenId);
    // An unknown or revoked screen is passed over without an error.
    if (row) confirmChannelInTx(ctx, params, row);
  });
}

function confirmChannelInTx(ctx: EngineContext, till: TillAct, row: ScreenRow): void {
  // Only the first use counts; later calls keep the stored time and write nothing.
  if (row.transport === null || row.secure_confirmed_at !== null) return;
  const now = instantAt(till.now);
  ctx.db.run(CONFIRM_CHANNEL, now, row.screen_id);
  // Comes after the update, when this device is no longer legacy.
  autoRequireSecure(ctx, till, now);
}

/** A tablet has followed the till to another address, where its browser has none of what it stored. */
export function rekeyKdsScreen(
  ctx: EngineContext,
  params: ChannelChange & { channelKey: Uint8Array },
): KdsScreen {
  const { db } = ctx;
  const { tenantId, screenId, ip = null } = params;
  deviceAtEpoch(db, params.deviceId, tenantId, params.deviceEpoch);
  const key = storedChannelKey(params.channelKey);
  return withTransaction(db, () => {
    const row = liveScreen(db, tenantId, screenId);
    // A tablet that still waits for its manager, or has only a token, cannot change keys.
    if (!isActive(row) || row.transport !== 'sealed') throw new KdsScreenNotFoundError(screenId);
    db.run(REKEY, key, screenId);
    // The row was read before the new key was stored, which does no harm: this step looks only at
    // the transport and the confirmation. Proof of an unfinished upgrade is thereby complete, and
    // the result read below has no upgradePending.
    confirmChannelInTx(ctx, params, row);
    ctx.audit({ ...aboutScreen(params, screenId), action: 'kds.screen_moved', detail: { ip } });
    return screenFromRow(liveScreen(db, tenantId, screenId));
  });
}
