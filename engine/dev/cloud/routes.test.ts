/*
 * Reads the TypeScript sources under apps, packages and engine, picks out the /v1 paths written
 * there as string literals, and compares them in both directions with the keys of the two route
 * tables.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, it } from 'vitest';
import { openRoutes } from './admission.ts';
import { TILL_ROUTES } from './routes.ts';

const ROOT = fileURLToPath(new URL('../../../', import.meta.url));
const ANSWERED = [...Object.keys(openRoutes), ...Object.keys(TILL_ROUTES)];

function sourcesOfTheTill(): string[] {
  const packages = ['apps', 'packages'].flatMap((group) =>
    readdirSync(ROOT + group).map((name) => join(group, name)),
  );
  return [...packages, 'engine'].flatMap((name) => {
    const folder = join(ROOT, name, 'src');
    return readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter((file) => /(?<!\.test)\.ts$/.test(file))
      .map((file) => readFileSync(join(folder, file), 'utf8'));
  });
}

/** "GET /v1/outlets" where the method stands before the path, and else the path alone. */
function callsIn(source: string): string[] {
  // The path ends at a quote or a question mark, and each placeholder becomes ":id", so
  // '/v1/transfers/${x}/claim?y' gives "/v1/transfers/:id/claim".
  return [...source.matchAll(/(?:'([A-Z]+)',\s*)?['`](\/v1\/[^'`?]+)/g)].map(([, method, path = '']) =>
    [method, path.replace(/\$\{[^}]*\}/g, ':id')].join(' ').trim(),
  );
}

it('the stand-in answers every route that the till calls, and no other', () => {
  const called = sourcesOfTheTill().flatMap(callsIn);
  // A call found without its method fits a route of any method on exactly that path, as the space
  // before it rules out a mere tail.
  const fits = (route: string, call: string) => route === call || route.endsWith(` ${call}`);
  expect(called.filter((call) => !ANSWERED.some((route) => fits(route, call)))).toEqual([]);
  expect(ANSWERED.filter((route) => !called.some((call) => fits(route, call)))).toEqual([]);
});
