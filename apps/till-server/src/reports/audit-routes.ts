import { numberOr } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { staffNames } from '../staff/staff-names.ts';

const USUAL_LIMIT = 200;

export const auditRoutes = (till: Till) => [
  route('GET /api/audit', 'manager', { query: { limit: numberOr(USUAL_LIMIT) } }, ({ query }) => {
    const names = staffNames(till);
    return till.engine
      .listAuditEvents(till.config.tenantId, query)
      .map((event) => ({ ...event, staffName: names.get(event.staffId ?? '') ?? null }));
  }),
];
