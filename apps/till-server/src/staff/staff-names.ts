import type { Till } from '../http/route-context.ts';

/** Display names by staff id, of those who left too. */
export function staffNames({ engine, config }: Pick<Till, 'engine' | 'config'>): ReadonlyMap<string, string> {
  return new Map(engine.listStaff(config.tenantId).map((staff) => [staff.staffId, staff.displayName]));
}
