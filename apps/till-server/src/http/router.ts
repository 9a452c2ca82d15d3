import type { PermissionKey } from '@kavru/domain/permissions';
import { HttpError } from './http-error.ts';
import type { Access, Method, Route, RouteContext, RouteModule, Till } from './route-context.ts';
import { routePermission } from './route-permissions.ts';

export interface RouteEntry {
  method: Method;
  /** Fits the path as it was sent, still encoded, so that a "%2F" inside an id divides nothing. */
  pattern: RegExp;
  access: Access;
  /** Only of a "manager" route. */
  permission: PermissionKey | null;
  handler(request: RouteContext): unknown;
}

/** Registers the routes of all modules, in the order of the modules. */
export function buildRoutes(modules: readonly RouteModule[], till: Till): RouteEntry[] {
  const routes: RouteEntry[] = [];
  const route: Route = (method, path, access, handler) => {
    routes.push({
      method,
      pattern: patternOf(path),
      access,
      permission: access === 'manager' ? routePermission(method, path) : null,
      // The gate gives each handler what its access kind and its path promise.
      handler: handler as RouteEntry['handler'],
    });
  };
  for (const register of modules) register(route, till);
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
