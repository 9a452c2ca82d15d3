import type { Author, EngineContext, StaffRequest } from '../context-types.ts';
import { permittedAuthor } from '../input-rules.ts';
import type { Db } from '../store/db.ts';

/** A café function is used on a till that does not work as a café. */
export class CafePackDisabledError extends Error {
  constructor(message = 'the café pack is not enabled') {
    super(message);
  }
}

export interface CafeSetting {
  enabled: boolean;
}

const SELECT_SETTING = 'SELECT enabled FROM cafe_setting WHERE tenant_id = ?';

/** Whether this till works as a café. It does not until somebody switches the café pack on. */
export function cafeOn(db: Db, tenantId: string): boolean {
  return db.get<{ enabled: number }>(SELECT_SETTING, tenantId)?.enabled === 1;
}

export function getCafeSetting(db: Db, tenantId: string): CafeSetting {
  return { enabled: cafeOn(db, tenantId) };
}

export function assertCafeEnabled(db: Db, tenantId: string): void {
  if (!cafeOn(db, tenantId)) throw new CafePackDisabledError();
}

/** The gate before a change of the café's settings: session, permission, pack. */
export function cafeManager(ctx: EngineContext, p: StaffRequest, action: string): Author {
  const author = permittedAuthor(ctx, p, 'cafe.settings', action);
  assertCafeEnabled(ctx.db, p.tenantId);
  return author;
}
