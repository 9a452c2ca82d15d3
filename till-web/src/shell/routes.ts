import type { PermissionKey } from '@kavru/domain/permissions';
import type { ComponentType } from 'react';
import type { SessionSummary } from '../api/records/session.ts';
import { hasMobileMoney } from '../rules/mobile-money.ts';
import { Counter } from '../selling/counter.tsx';
import { type LazyPage, lazyPage, type PageModule } from './lazy-page.tsx';
import { sessionHasAny } from './session.ts';

export interface RouteEntry {
  page: ComponentType | LazyPage;
  /** Whether this till has the page. One it lacks is not offered in the menu. */
  built: boolean;
  /** Opens only for whoever holds one of these permissions. */
  perm?: readonly PermissionKey[];
  /** These open only with the café pack, with table service, or where people pay by telephone. */
  cafe?: true;
  restaurant?: true;
  mobileMoney?: true;
  /** The page fills the main area and scrolls by itself. */
  flush?: true;
  /** A warehouse has no use for it. */
  hideWarehouse?: true;
}

/** A page is the file named here, with the page as its default export. Each is a chunk of its own. */
const PAGE_FILES = import.meta.glob<PageModule>([
  '../*/*-page.tsx',
  '../reports/*/*-page.tsx',
  '!../shell/*',
]);

const missingPage = lazyPage(() => import('./missing-page.tsx'));

function page(file: string): Pick<RouteEntry, 'page' | 'built'> {
  const load = PAGE_FILES[`../${file}-page.tsx`];
  return load ? { page: lazyPage(load), built: true } : { page: missingPage, built: false };
}

export const ROUTES: ReadonlyMap<string, RouteEntry> = new Map<string, RouteEntry>([
  // Selling must start at once and stays in the main code.
  ['/', { page: Counter, built: true, flush: true, hideWarehouse: true }],
  ['/salle', { ...page('restaurant/floor'), restaurant: true }],
  ['/ventes', page('sales/sales')],
  ['/documents', page('documents/documents')],
  ['/session', page('shift/shift')],
  ['/tableau-de-bord', { ...page('dashboard/dashboard'), perm: ['report.daily'] }],
  [
    '/catalogue',
    { ...page('catalogue/catalogue'), perm: ['catalogue.edit', 'catalogue.taxes', 'catalogue.import'] },
  ],
  ['/stock', page('stock/stock')],
  ['/numeros-serie', page('serials/serial-lookup')],
  ['/clients', page('customers/customers')],
  ['/fournisseurs', page('purchasing/suppliers')],
  ['/achats', page('purchasing/purchasing')],
  ['/transferts', page('transfers/transfers')],
  ['/recettes', { ...page('recipes/recipes'), perm: ['cafe.recipes'], cafe: true }],
  ['/equipe', { ...page('team/team'), perm: ['staff.manage'] }],
  ['/caisses', { ...page('registers/registers'), perm: ['shop.tills_view'] }],
  ['/rapports', { ...page('reports/daily-report'), perm: ['report.daily'] }],
  ['/rapports/mobile-money', { ...page('reports/mobile-money'), perm: ['report.daily'], mobileMoney: true }],
  ['/rapports-cafe', { ...page('reports/cafe/cafe-reports'), perm: ['report.cafe'], cafe: true }],
  ['/marges', { ...page('reports/margins/margins'), perm: ['report.margins'] }],
  ['/depenses', { ...page('expenses/expenses'), perm: ['expense.record', 'money.accounts', 'report.pnl'] }],
  ['/journal', { ...page('audit/audit'), perm: ['audit.view'] }],
  ['/promotions', { ...page('promotions/promotions'), perm: ['promotion.manage', 'loyalty.configure'] }],
  [
    '/impression',
    { ...page('printing/printing'), perm: ['settings.printer', 'screens.manage', 'settings.tips'] },
  ],
  ['/donnees', { ...page('data/data'), perm: ['data.export', 'settings.backup'] }],
  ['/migration', { ...page('migration/migration'), perm: ['data.migration'] }],
  ['/etat', { ...page('health/health'), perm: ['settings.diagnostics'] }],
  ['/demarrage', { ...page('setup/setup-wizard'), perm: ['settings.diagnostics'] }],
  ['/mise-en-route', { ...page('setup/first-day'), perm: ['settings.diagnostics'] }],
  ['/aide', page('help/help')],
]);

export interface ShownRoute {
  entry: RouteEntry;
  /** What the frame marks in the menu. */
  route: string;
}

/**
 * The page for an address. What the session may not open, or nobody knows, shows the till's first page; the address
 * stays as it was typed.
 */
export function resolveRoute(me: SessionSummary, address: string): ShownRoute {
  const warehouse = me.outlet?.kind === 'warehouse';
  const home = warehouse ? '/stock' : '/';
  const first = ROUTES.get(home)!;
  const route = withoutAlias(address);
  const entry = ROUTES.get(route);
  if (!entry) return { entry: first, route };
  return mayOpen(me, entry) ? { entry, route } : { entry: first, route: home };
}

/** Pages that read the rest of the address themselves. */
function withoutAlias(address: string): string {
  if (address.startsWith('/aide/')) return '/aide';
  return address === '/documents/parametres' ? '/documents' : address;
}

export function mayOpen(me: SessionSummary, entry: RouteEntry): boolean {
  return (
    (!entry.perm || sessionHasAny(me, entry.perm)) &&
    packsAllow(me, entry) &&
    !(entry.hideWarehouse && me.outlet?.kind === 'warehouse')
  );
}

function packsAllow(me: SessionSummary, entry: RouteEntry): boolean {
  return (
    (!entry.cafe || me.cafe.enabled) &&
    (!entry.restaurant || Boolean(me.restaurant?.enabled)) &&
    (!entry.mobileMoney || hasMobileMoney(me))
  );
}

/** Fetches the code of every page that the shop's packs allow, so that it opens without waiting. */
export function preloadPages(me: SessionSummary): void {
  for (const entry of ROUTES.values()) {
    if (packsAllow(me, entry) && 'preload' in entry.page) void entry.page.preload();
  }
}
