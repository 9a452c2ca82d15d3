import { readAside } from './second-connection.ts';

export interface IntegrityCheck {
  ok: boolean;
  /** "ok", or what is wrong. */
  detail: string;
}

/** Whether the file of an open database is sound. */
export async function integrityCheck(dbPath: string): Promise<IntegrityCheck> {
  const found = await readAside<{ integrity_check: string }>(dbPath, 'PRAGMA integrity_check');
  const detail =
    'rows' in found ? found.rows.map((row) => row.integrity_check).join('; ') : found.failure.message;
  return { ok: detail === 'ok', detail };
}
