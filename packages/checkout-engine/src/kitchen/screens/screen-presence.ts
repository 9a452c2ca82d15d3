import type { EngineContext } from '../../context-types.ts';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import { instantAt } from '../till-action.ts';
import type { ScreenRef } from './screen-access.ts';
import { findUnrevokedScreen, type ScreenRow, type TillAct, unrevokedScreens } from './screen-record.ts';
import { revokeAllThat } from './screen-registry.ts';

const TOUCH_PERSIST_MS = 15_000;
const KDS_IDLE_DAYS = 30;

const TOUCH = 'UPDATE kds_screen SET last_seen_at = ?, last_ip = ?, idle_days = 0 WHERE screen_id = ?';
const SET_IDLE = 'UPDATE kds_screen SET idle_days = ?, idle_date = ? WHERE screen_id = ?';

/** Notes that a screen was heard, though not at each of its polls. True when it wrote. */
export function touchKdsScreen(
  db: Db,
  params: ScreenRef & { ip: string | null; now?: number | undefined },
): boolean {
  const { tenantId, screenId, ip, now = Date.now() } = params;
  const row = findUnrevokedScreen(db, tenantId, screenId);
  if (!row) return false;
  const seenLately = row.last_seen_at !== null && now - Date.parse(row.last_seen_at) <= TOUCH_PERSIST_MS;
  if (seenLately && row.idle_days === 0 && row.last_ip === ip) return false;
  db.run(TOUCH, instantAt(now), ip, screenId);
  return true;
}

export interface ActivityDay {
  tenantId: string;
  /** The business date. */
  date: string;
  /** The screens that were heard on it. */
  contacted: Iterable<string>;
  /** Whether the till has run long enough to hold silence against a screen. */
  count: boolean;
}

/** Only days on which the till ran are counted: a shop that closes for the summer keeps its screens. */
export function noteKdsActivityDay(
  db: Db,
  { tenantId, date, contacted, count }: ActivityDay,
): { counted: string[] } {
  const heard = new Set(contacted);
  const startsAnew = (row: ScreenRow) => heard.has(row.screen_id) || row.idle_date === null;
  const screens = unrevokedScreens(db, tenantId);
  const reset = screens.filter((row) => startsAnew(row) && (row.idle_days !== 0 || row.idle_date !== date));
  const silent = screens.filter((row) => count && !startsAnew(row) && row.idle_date !== date);
  if (reset.length + silent.length > 0) {
    withTransaction(db, () => {
      for (const row of reset) db.run(SET_IDLE, 0, date, row.screen_id);
      for (const row of silent) db.run(SET_IDLE, row.idle_days + 1, date, row.screen_id);
    });
  }
  return { counted: silent.map((row) => row.screen_id) };
}

export function autoRevokeIdleKdsScreens(ctx: EngineContext, params: TillAct): string[] {
  return revokeAllThat(ctx, params, 'idle', (row) => row.idle_days >= KDS_IDLE_DAYS);
}
