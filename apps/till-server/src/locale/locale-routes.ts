/*
 * Serves the shop's locale settings to signed-in staff and lets a manager change them. Both calls
 * answer with the same view.
 */
import { optionalText } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { localeWithPack } from './locale-view.ts';

export const localeRoutes = ({ engine, config: { tenantId } }: Till) => [
  route('GET /api/settings/locale', 'auth', () => localeWithPack(engine, tenantId)),

  route(
    'POST /api/settings/locale',
    'manager',
    { body: { timeZone: optionalText, currency: optionalText } },
    ({ actor, body }) => {
      // Saved before the view is built, so the answer already holds the new settings.
      engine.setLocaleSettings({ ...actor, ...body });
      return localeWithPack(engine, tenantId);
    },
  ),
];
