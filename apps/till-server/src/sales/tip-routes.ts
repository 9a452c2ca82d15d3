import { requiredFlag } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';

export const tipRoutes = ({ engine, config }: Till) => [
  route('GET /api/settings/tips', 'auth', () => engine.getTipSetting(config.tenantId)),

  route('POST /api/settings/tips', 'manager', { body: { enabled: requiredFlag } }, ({ actor, body }) =>
    engine.setTipSetting({ ...actor, ...body }),
  ),
];
