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
export function getCafeSetting(db: Db, tenantId: string): CafeSetting {
  return { enabled: db.get<{ enabled: number }>(SELECT_SETTING, tenantId)?.enabled === 1 };
}
