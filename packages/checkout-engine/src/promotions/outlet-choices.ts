import { isRecord, stringOrNull } from '@kavru/domain/json-values';
import { isSameOutlet } from '@kavru/domain/outlet-ids';
import { localOutletId } from '../lookups.ts';
import { transferSyncState } from '../shared-tills/transfer-sync-state.ts';
import type { Db } from '../store/db.ts';

/** An outlet that a promotion may be limited to. */
interface OutletChoice {
  outletId: string;
  name: string | null;
  /** The outlet this till stands in. */
  current: boolean;
}

export interface OutletChoices {
  currentOutletId: string | null;
  outlets: OutletChoice[];
}

/** This till's own outlet, then the tenant's others as far as the till has heard of them. */
export function promotionOutletChoices(db: Db, tenantId: string): OutletChoices {
  const currentOutletId = localOutletId(db, tenantId);
  const known = knownOutlets(db, tenantId);
  const sameAs = (id: string) => (outlet: { outletId: string }) => isSameOutlet(outlet.outletId, id);

  const outlets: OutletChoice[] = [];
  if (currentOutletId !== null) {
    const name = known.find(sameAs(currentOutletId))?.name ?? null;
    outlets.push({ outletId: currentOutletId, name, current: true });
  }
  for (const outlet of known) {
    if (!outlets.some(sameAs(outlet.outletId))) outlets.push({ ...outlet, current: false });
  }
  return { currentOutletId, outlets };
}

/** Kept as the cloud sent them, so their form is checked here. */
function knownOutlets(db: Db, tenantId: string): Omit<OutletChoice, 'current'>[] {
  const { destinations } = transferSyncState(db, tenantId);
  if (!isRecord(destinations) || !Array.isArray(destinations.outlets)) return [];
  return destinations.outlets.flatMap((outlet: unknown) => {
    if (!isRecord(outlet) || typeof outlet.outletId !== 'string') return [];
    return [{ outletId: outlet.outletId, name: stringOrNull(outlet.name) }];
  });
}
