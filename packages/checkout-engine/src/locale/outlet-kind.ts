import { localOutletId } from '../lookups.ts';
import type { Db } from '../store/db.ts';
import { upsertRecord } from '../store/insert-record.ts';

/** A warehouse is a depot that only keeps stock: its till offers no checkout. */
export type OutletKind = 'store' | 'warehouse';

const SELECT_KIND = 'SELECT outlet_id, kind FROM outlet_kind WHERE tenant_id = ?';

export function getOutletKind(db: Db, tenantId: string): OutletKind {
  const row = db.get<{ outlet_id: string; kind: string }>(SELECT_KIND, tenantId);
  return row?.kind === 'warehouse' && row.outlet_id === localOutletId(db, tenantId) ? 'warehouse' : 'store';
}

/** Takes the kind that the cloud reports for this till's outlet, at once. `applied` says whether it changed. */
export function applyOutletKind(
  db: Db,
  tenantId: string,
  outletId: string,
  kind: string,
): { applied: boolean } {
  if (kind !== 'store' && kind !== 'warehouse') {
    throw new RangeError(`invalid outlet kind: ${JSON.stringify(kind)}`);
  }
  if (outletId !== localOutletId(db, tenantId)) return { applied: false };
  const before = getOutletKind(db, tenantId);
  upsertRecord(db, 'outlet_kind', 'tenantId', {
    tenantId,
    outletId,
    kind,
    updatedAt: new Date().toISOString(),
  });
  return { applied: kind !== before };
}
