import { type PermissionKey, permissionDef } from '@kavru/domain/staff/permissions';
import type { Route, RouteKey } from './route.ts';

/** What a manager can confirm on the spot, at the till of somebody who may not do it. */
export const APPROVAL_PERMISSIONS = [
  'return.refund',
  'tip.cancel',
  'serial.imei_override',
  'loyalty.redeem',
  'loyalty.redeem_large',
] as const satisfies readonly PermissionKey[];

/**
 * The permission that each "manager" route asks for, routes written as they are registered. The whole back office of
 * the till is visible here.
 */
const ROUTES_BY_PERMISSION: Partial<Record<PermissionKey, readonly RouteKey[]>> = {
  'catalogue.taxes': ['POST /api/tax-categories/:taxCategoryId/mode-rates'],
  'promotion.manage': ['GET /api/promotions', 'POST /api/promotions', 'POST /api/promotions/:promotionId'],
  'loyalty.configure': ['POST /api/loyalty', 'POST /api/loyalty/redemption'],
  'stock.recall': ['GET /api/lots/recall'],
  'customer.group': ['POST /api/customers/:customerId/group'],
  'customer.privacy': [
    'GET /api/customers/:customerId/privacy',
    'GET /api/customers/:customerId/export',
    'POST /api/customers/:customerId/correct',
    'POST /api/customers/:customerId/consent',
    'POST /api/customers/:customerId/anonymize',
  ],
  'privacy.retention': [
    'GET /api/privacy/policy',
    'POST /api/privacy/policy',
    'GET /api/privacy/retention-flags',
    'POST /api/privacy/retention-review',
    'POST /api/privacy/retention-flags/:flagId/resolve',
  ],
  'report.daily': [
    'GET /api/reports/daily',
    'GET /api/reports/families',
    'GET /api/reports/mobile-money',
    'GET /api/reports/mobile-money.csv',
    'POST /api/reports/mobile-money/match',
  ],
  'report.margins': [
    'GET /api/margin-reports/margin',
    'GET /api/margin-reports/history',
    'GET /api/margin-reports/inventory',
    'GET /api/margin-reports/customers',
    'GET /api/margin-reports/discounts',
    'GET /api/margin-reports/csv/:file',
  ],
  'report.cafe': ['GET /api/reports/cafe', 'GET /api/reports/cafe/:file'],
  'report.restaurant': ['GET /api/reports/restaurant', 'GET /api/reports/restaurant/:file'],
  'audit.view': ['GET /api/audit'],
  'data.export': ['GET /api/exports', 'GET /api/exports/:file'],
  'expense.record': [
    'GET /api/expense-categories',
    'POST /api/expense-categories',
    'GET /api/expenses',
    'POST /api/expenses',
    'POST /api/expenses/:expenseId/void',
    'GET /api/expenses/:expenseId/receipt',
    'GET /api/expenses-export.csv',
  ],
  'money.accounts': [
    'GET /api/accounts',
    'POST /api/accounts',
    'POST /api/accounts/transfer',
    'GET /api/accounts/:accountId/movements',
    'POST /api/accounts/:accountId/movements',
  ],
  'report.pnl': ['GET /api/profit-and-loss'],
  'cafe.settings': [
    'POST /api/cafe',
    'POST /api/cafe/stations',
    'POST /api/cafe/stations/:stationId/archive',
    'POST /api/cafe/stations/:stationId/restore',
    'POST /api/cafe/modifier-groups',
    'POST /api/cafe/combos',
    'POST /api/cafe/products/:productId',
    'POST /api/cafe/categories/:categoryId/station',
    'GET /api/cafe/menu/export',
    'POST /api/cafe/menu/import',
  ],
  'cafe.recipes': [
    'GET /api/cafe/ingredients',
    'POST /api/cafe/ingredients',
    'POST /api/cafe/ingredients/:productId',
    'POST /api/cafe/ingredients/:productId/packs',
    'GET /api/cafe/recipes',
    'GET /api/cafe/recipes/:productId',
    'POST /api/cafe/recipes/:productId',
    'GET /api/cafe/options/:optionId/effects',
    'POST /api/cafe/options/:optionId/effects',
    'GET /api/cafe/waste',
    'GET /api/cafe/counts/sheet',
    'POST /api/cafe/counts',
    'GET /api/cafe/counts',
    'GET /api/cafe/variance',
    'GET /api/cafe/preparations',
    'POST /api/cafe/preparations/:productId',
    'GET /api/cafe/productions',
  ],
  'cafe.hub': ['POST /api/cafe/multi-till/join', 'POST /api/cafe/multi-till/leave'],
  'restaurant.settings': [
    'POST /api/restaurant',
    'POST /api/restaurant/areas',
    'POST /api/restaurant/areas/:areaId/archive',
    'POST /api/restaurant/tables',
    'POST /api/restaurant/tables/positions',
    'POST /api/restaurant/tables/:tableId/archive',
    'POST /api/restaurant/categories/:categoryId/course',
  ],
  'restaurant.any_check': ['POST /api/restaurant/checks/:orderId/server'],
  'restaurant.comp': [
    'POST /api/restaurant/checks/:orderId/comp',
    'POST /api/restaurant/checks/:orderId/uncomp',
  ],
  'staff.manage': ['GET /api/staff', 'POST /api/staff/:staffId', 'POST /api/staff/:staffId/pin'],
  'settings.locale': ['POST /api/settings/locale'],
  'settings.printer': [
    'GET /api/settings/printer',
    'POST /api/settings/printer',
    'GET /api/settings/kitchen',
    'POST /api/settings/kitchen',
    'POST /api/printer/test',
  ],
  'settings.tips': ['POST /api/settings/tips'],
  'screens.manage': [
    'GET /api/kds/status',
    'POST /api/kds/settings',
    'GET /api/kds/security',
    'POST /api/kds/security',
    'POST /api/kds/routes',
    'POST /api/kds/pairing-codes',
    'DELETE /api/kds/pairing-codes/live',
    'GET /api/kds/screens',
    'POST /api/kds/screens/:screenId/stations',
    'POST /api/kds/screens/:screenId/confirm',
    'POST /api/kds/screens/:screenId/refuse',
    'POST /api/kds/screens/:screenId/revoke',
    'GET /api/customer-display/lan',
    'POST /api/customer-display/lan',
    'POST /api/customer-display/pairing-codes',
    'DELETE /api/customer-display/pairing-codes/live',
    'POST /api/customer-display/screens/:screenId/confirm',
    'POST /api/customer-display/screens/:screenId/refuse',
    'POST /api/customer-display/screens/:screenId/revoke',
  ],
  'settings.backup': ['GET /api/backups', 'POST /api/backup'],
  'settings.diagnostics': [
    'GET /api/onboarding',
    'POST /api/onboarding/steps/:step',
    'POST /api/onboarding/dismiss',
    'POST /api/onboarding/reset',
    'GET /api/health',
    'POST /api/diagnostics',
    'GET /api/diagnostics/:id/download',
    'POST /api/diagnostics/:id/upload',
    'GET /api/first-day',
    'POST /api/first-day/no-printer',
  ],
  'data.migration': [
    'GET /api/migrations/fields',
    'GET /api/migrations',
    'GET /api/migrations/:batchId',
    'POST /api/migrations/preview',
    'POST /api/migrations/:batchId/post',
    'POST /api/migrations/:batchId/discard',
    'GET /api/migrations/:batchId/errors.csv',
    'GET /api/sales-imports/fields',
    'GET /api/sales-imports',
    'GET /api/sales-imports/:importId',
    'POST /api/sales-imports/preview',
    'POST /api/sales-imports/:importId/post',
    'POST /api/sales-imports/:importId/discard',
    'POST /api/sales-imports/:importId/delete',
    'GET /api/sales-imports/:importId/errors.csv',
  ],
  'shop.tills_view': ['GET /api/multi'],
  'shop.outlets': ['POST /api/multi/outlets', 'POST /api/multi/join-codes'],
  'shop.outlet_prices': ['GET /api/outlet-prices', 'POST /api/outlet-prices'],
  'owner.link': ['POST /api/owner/link-code', 'POST /api/owner/recovery-code'],
};

export const ROUTE_PERMISSIONS: ReadonlyMap<string, string> = new Map(
  Object.entries(ROUTES_BY_PERMISSION).flatMap(([permission, routes]) =>
    routes.map((route) => [route, permission] as const),
  ),
);

const PERMISSION_BY_ADDRESS = new Map(
  [...ROUTE_PERMISSIONS].map(([key, permission]) => [addressOf(key), permission]),
);

/** A route stays the same door whatever it calls its parameters. */
function addressOf(key: string): string {
  return key.replace(/:\w+/g, ':');
}

/**
 * What a route asks for beyond a session. The "manager" routes and the listed ones must be the same: the till does not
 * start with a door that nobody guards.
 */
export function routePermission({ key, access }: Pick<Route, 'key' | 'access'>): PermissionKey | null {
  const permission = permissionDef(PERMISSION_BY_ADDRESS.get(addressOf(key)) ?? '')?.key ?? null;
  if (access === 'manager' && permission === null) {
    throw new Error(`manager route ${key} has no permission in ROUTE_PERMISSIONS (route-permissions)`);
  }
  if (access !== 'manager' && permission !== null) {
    throw new Error(
      `route ${key} needs ${permission} by ROUTE_PERMISSIONS, but is registered as "${access}"`,
    );
  }
  return permission;
}
