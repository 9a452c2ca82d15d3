// Finds what knip cannot see, because it is a member or a text and no export: a method of the engine that nothing
// outside its package calls, a line of the browser's API objects that no screen calls, a route that no line names.
//
//   node tools/check-callers.mjs
//
// Calls are told by name, so an engine is held in something whose name ends in "engine".
import { readdirSync, readFileSync } from 'node:fs';
import { sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import { parseSync } from 'vite';

const ROOT = fileURLToPath(new URL('../', import.meta.url));

/** What the till offers although nothing here asks for it. */
const OFFERED = new Set([
  // For support, and for a country's fiscal service that answers later.
  'engine.revokeDevice',
  'engine.disableMfa',
  'engine.recordFiscalResult',
  // One at a time, where the till itself reads many at once.
  'engine.customerAging',
  'engine.getCafeProductSettings',
  'engine.getProductBin',
  'engine.ingredientUnitCost',
  'engine.isOptionSoldOut',
  'engine.isProductSoldOut',
  'engine.kitchenStatusOf',
  'engine.resolveCafeStation',
  // The pages have these from the session or from another answer.
  'GET /api/cafe',
  'GET /api/restaurant',
  'GET /api/exports',
  'GET /api/migrations/:batchId',
  'GET /api/sales-imports/:importId',
  // No page shows a sale's lots, or reprints a single ticket of an order.
  'GET /api/sales/:saleId/lots',
  'POST /api/cafe/tickets/:ticketId/reprint',
]);

const isShipped = ({ file }) => !/\.test\.|\/testing\//.test(file);
const engine = sourcesIn('packages/checkout-engine/src').filter(({ file }) => file.endsWith('methods.ts'));
const aroundEngine = ['apps', 'engine', 'tests', 'bench'].flatMap(sourcesIn);
const server = sourcesIn('apps/till-server/src').filter(isShipped);
const browser = sourcesIn('till-web/src').filter(isShipped);

const uncalled = [...uncalledMethods(), ...uncalledApiLines(), ...uncalledRoutes()];
const faults = [
  ...uncalled.filter((name) => !OFFERED.has(name)).map((name) => `${name} has no caller`),
  ...[...OFFERED]
    .filter((name) => !uncalled.includes(name))
    .map((name) => `${name} needs no exception any more`),
];
if (faults.length > 0) {
  console.error(`${faults.join('\n')}\nSee tools/check-callers.mjs.`);
  process.exitCode = 1;
}

function uncalledMethods() {
  const called = new Set(matchesIn(aroundEngine, /[eE]ngine[\s!?]*\.(\w+)/g));
  return engine
    .flatMap((source) => membersOf(source, /Methods$/))
    .filter(({ member }) => !called.has(member))
    .map(({ member }) => `engine.${member}`);
}

/** An API object may be handed on or chosen among several, so it is enough that a user of its file names the line. */
function uncalledApiLines() {
  return browser
    .filter(({ file }) => file.endsWith('-api.ts'))
    .flatMap((source) => {
      const imported = `${source.file.slice(source.file.lastIndexOf('/'))}'`;
      const users = browser.filter((other) => other === source || other.text.includes(imported));
      const called = new Set(matchesIn(users, /(?:[aA]pi\w*|\))\s*\.(\w+)/g));
      return membersOf(source, /Api$/).filter(({ member }) => !called.has(member));
    })
    .map(({ object, member }) => `${object}.${member}`);
}

function uncalledRoutes() {
  const called = new Set(matchesIn(browser, /\(\s*'([A-Z]+ \/[^']+)'/g));
  return matchesIn(server, /\broute\(\s*'([A-Z]+ \/[^']+)'/g).filter((key) => !called.has(key));
}

function sourcesIn(folder) {
  return readdirSync(ROOT + folder, { recursive: true })
    .map((file) => `${folder}/${file.replaceAll(sep, '/')}`)
    .filter((file) => /\.tsx?$/.test(file) && !/\/(node_modules|dist)\//.test(file))
    .map((file) => ({ file, text: readFileSync(ROOT + file, 'utf8') }));
}

function matchesIn(sources, pattern) {
  return sources.flatMap(({ text }) => [...text.matchAll(pattern)].map(([, found]) => found));
}

/** The members of the objects that a file exports under such a name. */
function membersOf({ file, text }, objectName) {
  return parseSync(file, text)
    .program.body.flatMap((statement) => statement.declaration?.declarations ?? [])
    .filter(({ id }) => objectName.test(id.name))
    .flatMap(({ id, init }) =>
      (init.properties ?? [])
        .filter(({ key }) => key)
        .map(({ key }) => ({ object: id.name, member: key.name })),
    );
}
