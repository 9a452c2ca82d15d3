import { timingSafeEqual } from 'node:crypto';
import { sha256Hex } from '@kavru/domain/ids-and-hashes';
import { asText, membersOf } from '@kavru/domain/json-values';
import type { EngineContext } from '../../context-types.ts';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import { instantAt } from '../till-action.ts';
import { KdsScreenNotFoundError, KdsTicketNotFoundError } from './errors.ts';
import {
  aboutScreen,
  findScreen,
  findUnrevokedScreen,
  isActive,
  isPendingAt,
  type KdsScreen,
  liveScreen,
  type ScreenRow,
  screenFromRow,
  type TillAct,
} from './screen-record.ts';

const TOKEN_FORM = /^kds1\.([^.]{1,64})\.([^.]{1,128})$/;
const DUMMY_DIGEST = sha256Hex('no such screen');
const CONFLICT_AUDIT_MS = 60 * 60_000;

/** The screen that a request has been found to come from. */
export interface ScreenRef {
  screenId: string;
  tenantId: string;
}

export function bearerToken(screenId: string, secret: string): string {
  return `kds1.${screenId}.${secret}`;
}

/** Takes as long when nothing is stored as when something is. */
export function digestsEqual(candidateHex: string, storedHex: string | undefined): boolean {
  const candidate = Buffer.from(candidateHex);
  const stored = Buffer.from(storedHex ?? '');
  const comparable = stored.length === candidate.length;
  return timingSafeEqual(candidate, comparable ? stored : Buffer.from(DUMMY_DIGEST)) && comparable;
}

/** The holder of a token, active or still waiting to be confirmed. It never says why there is none. */
export function authenticateKdsScreen(
  db: Db,
  params: { tenantId: string; token: unknown; now?: number | undefined },
): KdsScreen | null {
  try {
    const row = screenOfToken(db, params.tenantId, params.token);
    return row && (isActive(row) || isPendingAt(row, instantAt(params.now))) ? screenFromRow(row) : null;
  } catch {
    // A damaged row lets nobody in.
    return null;
  }
}

/** In whatever state, also revoked. */
export function screenOfToken(db: Db, tenantId: string, sent: unknown): ScreenRow | null {
  const token = typeof sent === 'string' ? sent : '';
  const [, screenId, secret = token] = TOKEN_FORM.exec(token) ?? [];
  const row = findScreen(db, tenantId, screenId);
  return digestsEqual(sha256Hex(secret), row?.credential_hash) && row ? row : null;
}

export function screenRefOf(screen: unknown): ScreenRef {
  const { screenId, tenantId } = membersOf(screen);
  if (typeof screenId === 'string' && typeof tenantId === 'string') return { screenId, tenantId };
  throw new KdsScreenNotFoundError(asText(screenId));
}

export type ActiveScreen = ReturnType<typeof activeScreenRow>;

/** Asked anew by every operation: the screen may have been revoked since it was let in. */
function activeScreenRow(db: Db, { screenId, tenantId }: ScreenRef) {
  const row = liveScreen(db, tenantId, screenId);
  if (!isActive(row)) throw new KdsScreenNotFoundError(screenId);
  const { kind, stations } = screenFromRow(row);
  return { screenId, tenantId, kind, stations, stationsRev: row.stations_rev };
}

export function kitchenScreenRow(db: Db, ref: ScreenRef): ActiveScreen {
  const screen = activeScreenRow(db, ref);
  if (screen.kind !== 'kitchen') throw new KdsTicketNotFoundError();
  return screen;
}

const MARK_CONFLICT = 'UPDATE kds_screen SET conflict_at = ? WHERE screen_id = ?';
const CONFLICT_AUDITED_AFTER = `SELECT 1 FROM audit_event
  WHERE action = 'kds.credential_conflict' AND subject_id = ? AND occurred_at > ? AND +tenant_id = ?`;

/** One screen's credential came from two addresses at once: somebody may have copied it. */
export function recordKdsCredentialConflict(
  ctx: EngineContext,
  params: TillAct & { screenId: string; ips: readonly string[] },
): void {
  const { db } = ctx;
  const { tenantId, screenId, ips, now = Date.now() } = params;
  const occurredAt = instantAt(now);
  withTransaction(db, () => {
    if (!findUnrevokedScreen(db, tenantId, screenId)) return;
    db.run(MARK_CONFLICT, occurredAt, screenId);
    if (db.get(CONFLICT_AUDITED_AFTER, screenId, instantAt(now - CONFLICT_AUDIT_MS), tenantId)) return;
    ctx.audit({
      ...aboutScreen(params, screenId),
      action: 'kds.credential_conflict',
      detail: { ips },
      occurredAt,
    });
  });
}
