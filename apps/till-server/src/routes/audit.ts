import type { RouteModule } from '../http/route-context.ts';
import { staffNames } from '../printing/documents.ts';

const USUAL_LIMIT = '200';

export const auditRoutes: RouteModule = (route, till) => {
  route('GET', '/api/audit', 'manager', ({ query }) => {
    const limit = Number(query.get('limit') ?? USUAL_LIMIT);
    const names = staffNames(till);
    return till.engine
      .listAuditEvents(till.config.tenantId, { limit })
      .map((event) => ({ ...event, staffName: names.get(event.staffId ?? '') ?? null }));
  });
};
