import type { PermissionKey } from '@kavru/domain/staff/permissions';
import { HttpError } from './http-error.ts';
import type { Route, RouteModule } from './route.ts';
import type { Method, Till } from './route-context.ts';
import { routePermission } from './route-permissions.ts';

export interface RouteEntry extends Route {
  method: Method;
  /** Fits the path as it was sent, still encoded, so that a "%2F" inside an id divides nothing. */
  pattern: RegExp;
  /** Only of a "manager" route. */
  permission: PermissionKey | null;
}

/**
 * The routes of all modules, in the order of the modules. Fails for one that an earlier route would answer for: its
 * guard would never be asked, and the browser would expect the wrong answer.
 */
export function buildRoutes(modules: readonly RouteModule[], till: Till): RouteEntry[] {
  const routes: RouteEntry[] = [];
  for (const route of modules.flatMap((routesOf) => routesOf(till))) {
    const [method, path] = route.key.split(' ') as [Method, string];
    const earlier = routes.find((entry) => entry.method === method && entry.pattern.test(path));
    if (earlier) throw new Error(`route ${route.key} is hidden by ${earlier.key}`);
    routes.push({ ...route, method, pattern: patternOf(path), permission: routePermission(route) });
  }
  return routes;
}

function patternOf(path: string): RegExp {
  const segments = path
    .split('/')
    .map((segment) =>
      segment.startsWith(':') ? `(?<${segment.slice(1)}>[^/]+)` : segment.replaceAll('.', '\\.'),
    );
  return new RegExp(`^${segments.join('/')}$`);
}

export interface FoundRoute {
  route: RouteEntry;
  params: Record<string, string>;
}

/** The first registered route that fits, with its decoded parameters. */
export function findRoute(
  routes: readonly RouteEntry[],
  method: string | undefined,
  path: string,
): FoundRoute {
  for (const route of routes) {
    const match = route.method === method ? route.pattern.exec(path) : null;
    if (match) return { route, params: decodedParams(match.groups) };
  }
  throw new HttpError(404, 'not_found');
}

function decodedParams(encoded: Record<string, string> = {}): Record<string, string> {
  return Object.fromEntries(Object.entries(encoded).map(([name, value]) => [name, decodedPath(value)]));
}

export function decodedPath(encoded: string): string {
  try {
    return decodeURIComponent(encoded);
  } catch {
    throw new HttpError(400, 'bad_path');
  }
}
