import { openTestShop } from '@kavru/tests/support/shop';
import { openTill } from '@kavru/tests/support/till';
import { expect, it } from 'vitest';
import { ROUTE_MODULES } from '../route-modules.ts';
import { type Route, route } from './route.ts';
import type { Till } from './route-context.ts';
import { routePermission } from './route-permissions.ts';

const nothing = (): void => {};

it.each<[string, Route[], string]>([
  [
    'a manager route that nobody guards',
    [route('GET /api/unlisted', 'manager', nothing)],
    'manager route GET /api/unlisted has no permission in ROUTE_PERMISSIONS (route-permissions)',
  ],
  [
    'a listed route that any session may call',
    [route('GET /api/reports/daily', 'auth', nothing)],
    'route GET /api/reports/daily needs report.daily by ROUTE_PERMISSIONS, but is registered as "auth"',
  ],
  [
    'a listed route that anybody may call',
    [route('POST /api/staff/:otherName/pin', 'public', nothing)],
    'is registered as "public"',
  ],
  [
    'a guarded route behind an open one',
    [route('GET /api/reports/:name', 'auth', nothing), route('GET /api/reports/daily', 'manager', nothing)],
    'route GET /api/reports/daily is hidden by GET /api/reports/:name',
  ],
  [
    'one route twice',
    [route('GET /api/things/:id', 'auth', nothing), route('GET /api/things/:thingId', 'auth', nothing)],
    'is hidden by',
  ],
])('does not start with %s', async (_name, routes, message) => {
  await expect(openTill(openTestShop(), [() => routes])).rejects.toThrow(message);
});

it('refuses a cashier without the right at every guarded route of the till', async () => {
  const shop = openTestShop();
  const routes: Route[] = [];
  const allRoutes = (running: Till): Route[] => {
    for (const routesOf of ROUTE_MODULES) routes.push(...routesOf(running));
    return routes;
  };
  const till = await openTill(shop, [], { routes: [allRoutes] });
  const guarded = routes.filter((entry) => routePermission(entry) !== null);
  expect(guarded.map(({ key }) => key)).toContain('GET /api/reports/daily');

  for (const entry of guarded) {
    const { status, body } = await till.call(shop.cashier, entry.key.replace(/:\w+/g, 'any'));
    // The gate's own words: a refusal of the engine would mean that the handler ran.
    const message = `requires permission ${routePermission(entry)}`;
    expect.soft([status, body], entry.key).toEqual([403, { error: 'permission_denied', message }]);
  }
});
