/*
 * Turns a live pairing code into a pending kitchen screen. Both public functions go through
 * `redeem`, which opens one transaction, looks up the usable code and hands it to their `attempt`
 * callback. The callback checks what the device brought and then either calls `admit`, which
 * writes the screen and spends the code, or counts the failure and returns null. They differ in
 * the check: one compares a hash of the code itself, the other verifies a proof made with the key
 * derived from it.
 */
import { randomBytes, randomInt } from 'node:crypto';
import { newId, sha256Hex } from '@kavru/domain/ids-and-hashes';
import { b64, unb64 } from '@kavru/domain/shop-network/base64url';
import { KEY_BYTES } from '@kavru/domain/shop-network/channel-labels';
import { normaliseKdsCode } from '@kavru/domain/shop-network/pairing-code';
import type { EngineContext } from '../../context-types.ts';
import { type Device, deviceAtEpoch } from '../../devices/identity.ts';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import { kdsKindEnabled } from '../routing/screen-settings.ts';
import type { ScreenShape } from '../routing/screen-shape.ts';
import { instantAt } from '../till-action.ts';
import { KdsPairingCodeInvalidError, KdsPairingKindError } from './errors.ts';
import { joiningTill } from './paired-tills.ts';
import {
  aboutCode,
  type CodeRow,
  countFailureInTx,
  invalidateLiveCodeInTx,
  liveCode,
} from './pairing-codes.ts';
import { bearerToken, digestsEqual } from './screen-access.ts';
import {
  aboutScreen,
  type GatedTillAct,
  liveScreen,
  pairingDetail,
  type ScreenTransport,
} from './screen-record.ts';
import { isFingerprint, storedChannelKey } from './secure-channels.ts';

/**
 * Two minutes for the confirmation: a screen paired at 12:00:00 gets 12:02:00 as its
 * `pending_expires_at`.
 */
const PENDING_TTL_MS = 2 * 60_000;
const SECRET_BYTES = 32;
/**
 * The limit applies to typed codes only. With 99 failures on record, the next one makes 100 and
 * invalidates the code.
 */
const CODE_MAX_FAILURES = 100;
/**
 * Failed proofs are audited at this count but do not stop the code from working.
 */
const KDS_PAIRING_FAILURE_ALERT = 20;
/** Tried where there is no code, so that nobody can tell by the clock whether there is one. */
const DUMMY_CODE_KEY = new Uint8Array(KEY_BYTES);

interface PairingRequest extends GatedTillAct {
  ip?: string | null | undefined;
  /** Who a joining till says it is. */
  till?: unknown;
}

/**
 * `channelKey` is a function because it needs the screen's id, which is drawn only after the proof
 * has held.
 */
type SecurePairing = { verify(codeKey: Uint8Array): boolean } & (
  | { transport: 'sealed'; channelKey(codeKey: Uint8Array, screenId: string): Uint8Array }
  | { transport: 'mtls'; peerCertFp: string | null }
);

/** Device and till both show `verifyNumber`, and a manager who finds them equal confirms. */
export interface PairedScreen extends ScreenShape {
  screenId: string;
  /** Empty for a sealed tablet, which has its key. */
  token: string;
  verifyNumber: number;
  status: 'pending';
  /** Only for a till. */
  macKey?: string;
}

/**
 * What the way of pairing decides about the screen. A sealed one has a channel key, a till on mtls
 * has a certificate fingerprint, and one paired by plain code has neither, with a null transport.
 */
interface NewScreen {
  screenId: string;
  transport: ScreenTransport | null;
  channelKey: string | null;
  peerCertFp: string | null;
}

/** Pairs a device that shows the code itself. The shop's network is not offered this. */
export function pairKdsScreen(ctx: EngineContext, params: PairingRequest & { code: unknown }): PairedScreen {
  // The stored hash was made from the code exactly as drawn, so `normaliseKdsCode` has to bring
  // typed input to that same form.
  const candidate = sha256Hex(normaliseKdsCode(params.code));
  return redeem(ctx, params, (code, admit, now) => {
    const matches = digestsEqual(candidate, code?.code_hash);
    // Without a code there is no row to count a failure on.
    if (!code) return null;
    if (matches)
      return admit(code, { screenId: newId(), transport: null, channelKey: null, peerCertFp: null });

    const detail = countFailureInTx(ctx.db, code, params.ip);
    if (detail.failedAttempts >= CODE_MAX_FAILURES) {
      invalidateLiveCodeInTx(ctx.db, params.tenantId, now, 'too_many_attempts');
      ctx.audit({ ...aboutCode(params, code.code_id), action: 'kds.pairing_locked', detail });
    }
    return null;
  });
}

/** Pairs a device that proves to know the code. Wrong proofs never lock it: a stranger could keep every screen out. */
export function pairKdsScreenSecure(
  ctx: EngineContext,
  params: PairingRequest & { secure: SecurePairing },
): PairedScreen {
  const { secure } = params;
  return redeem(ctx, params, (code, admit) => {
    // These two checks throw before any failure is counted: a malformed request is not a wrong
    // guess.
    if (secure.transport !== 'sealed' && secure.transport !== 'mtls')
      throw new RangeError('unknown transport');
    if (secure.transport === 'mtls' && !isFingerprint(secure.peerCertFp)) {
      throw new RangeError('a till pairs with its certificate');
    }
    const codeKey = unb64(code?.code_key, KEY_BYTES);
    const proven = secure.verify(codeKey ?? DUMMY_CODE_KEY);
    if (!code) return null;
    // A row without a usable key is refused even if `verify` returned true, and it counts as a
    // failure like a wrong proof.
    if (!proven || !codeKey) {
      const detail = countFailureInTx(ctx.db, code, params.ip);
      // Equality, not "at least", so the audit gets one event per code: the 20th failure writes
      // it, the 21st only raises the counter.
      if (detail.failedAttempts === KDS_PAIRING_FAILURE_ALERT) {
        ctx.audit({ ...aboutCode(params, code.code_id), action: 'kds.pairing_failures', detail });
      }
      return null;
    }

    // A till code needs mtls and every other kind needs sealed. A till code over sealed gives true
    // !== false and throws. The check stands after the proof, so only a device that knows the code
    // learns its kind.
    if ((code.kind === 'till') !== (secure.transport === 'mtls')) throw new KdsPairingKindError(code.kind);
    const screenId = newId();
    return admit(code, {
      screenId,
      transport: secure.transport,
      channelKey:
        secure.transport === 'sealed' ? storedChannelKey(secure.channelKey(codeKey, screenId)) : null,
      peerCertFp: secure.transport === 'mtls' ? secure.peerCertFp : null,
    });
  });
}

type Admit = (code: CodeRow, screen: NewScreen) => PairedScreen;

/** An attempt that gives null is refused only after its transaction, so that the failure it counted stays. */
function redeem(
  ctx: EngineContext,
  request: PairingRequest,
  attempt: (code: CodeRow | undefined, admit: Admit, now: string) => PairedScreen | null,
): PairedScreen {
  const { db } = ctx;
  const { tenantId, now = Date.now() } = request;
  const hub = deviceAtEpoch(db, request.deviceId, tenantId, request.deviceEpoch);
  // Puts the resolved `now` back into the request, so that the code's expiry check and the
  // screen's timestamps use the same instant.
  const admit: Admit = (code, screen) => addPendingScreenInTx(ctx, hub, { ...request, now }, code, screen);
  const paired = withTransaction(db, () =>
    attempt(usableCode(db, tenantId, instantAt(now)), admit, instantAt(now)),
  );
  if (!paired) throw new KdsPairingCodeInvalidError();
  return paired;
}

/**
 * A code whose kind has since been switched off counts as no code at all, and the device gets the
 * same error as for a wrong one.
 */
function usableCode(db: Db, tenantId: string, now: string): CodeRow | undefined {
  const code = liveCode(db, tenantId, now);
  return code && kdsKindEnabled(db, tenantId, code.kind) ? code : undefined;
}

const INSERT_SCREEN = `INSERT INTO kds_screen
    (screen_id, tenant_id, kind, stations_json, label, pairing_code_id, paired_by_staff_id, credential_hash, status,
      verify_number, pair_ip, pending_expires_at, paired_at, transport, channel_key, peer_cert_fp, secured_at,
      secure_confirmed_at)
  SELECT @screenId, tenant_id, kind, stations_json, label, code_id, issued_by_staff_id, @credentialHash, 'pending',
      @verifyNumber, @ip, @expiresAt, @pairedAt, @transport, @channelKey, @peerCertFp, @securedAt, @securedAt
    FROM kds_pairing_code WHERE code_id = @codeId`;
const SET_TILL = `UPDATE kds_screen
  SET till_device_id = ?, till_register_id = ?, till_outlet_id = ?, till_name = ?, till_mac_key = ? WHERE screen_id = ?`;
/**
 * A set `used_at` takes the code out of the live ones. It is written in the transaction that
 * inserts the screen, which makes a code good for one screen.
 */
const USE_CODE = 'UPDATE kds_pairing_code SET used_at = ?, used_by_screen_id = ? WHERE code_id = ?';

function addPendingScreenInTx(
  ctx: EngineContext,
  hub: Device,
  request: PairingRequest & { now: number },
  code: CodeRow,
  screen: NewScreen,
): PairedScreen {
  const { db } = ctx;
  const { screenId, transport } = screen;
  // `joiningTill` throws if this till may not join. That happens before the first write, so the
  // code is not spent.
  const till = code.kind === 'till' ? { ...joiningTill(db, hub, request.till), macKey: drawSecret() } : null;
  const secret = drawSecret();
  // The upper bound is exclusive: 10 to 99, two digits in every case.
  const verifyNumber = randomInt(10, 100);
  const pairedAt = instantAt(request.now);
  db.run(INSERT_SCREEN, {
    ...screen,
    codeId: code.code_id,
    credentialHash: sha256Hex(secret),
    verifyNumber,
    ip: request.ip ?? null,
    pairedAt,
    expiresAt: instantAt(request.now + PENDING_TTL_MS),
    securedAt: transport && pairedAt,
  });
  // The row must exist by now, as this is an update of what was just inserted.
  if (till)
    db.run(SET_TILL, till.deviceId, till.registerId, till.outletId, till.storeName, till.macKey, screenId);
  db.run(USE_CODE, pairedAt, screenId, code.code_id);

  // Read back from the table after the updates, so the answer and the audit event show what was
  // stored.
  const detail = {
    ...pairingDetail(liveScreen(db, request.tenantId, screenId)),
    ...(transport && { transport }),
  };
  // A pairing device has no staff member of its own, so the event names the one who issued the
  // code.
  const subject = aboutScreen({ ...request, staffId: code.issued_by_staff_id }, screenId);
  ctx.audit({ ...subject, action: 'kds.screen_pairing_requested', detail });
  const { kind, stations, label } = detail;
  const token = transport === 'sealed' ? '' : bearerToken(screenId, secret);
  return {
    screenId,
    token,
    kind,
    stations,
    label,
    verifyNumber,
    status: 'pending',
    ...(till && { macKey: till.macKey }),
  };
}

function drawSecret(): string {
  return b64(randomBytes(SECRET_BYTES));
}
