// Bundles the engine with its development stand-ins into engine/dist, or into the folder that is given.
// A test may name a script of its own after the folder: that alone is bundled then, as main.js.
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';

const at = (path) => fileURLToPath(new URL(`../${path}`, import.meta.url));

const engineEntries = {
  main: 'engine/src/main.ts',
  'dev/run-till': 'engine/dev/run-till.ts',
  'dev/bench': 'bench/bench.ts',
};
const entries = process.argv[3] ? { main: process.argv[3] } : engineEntries;

await build({
  entryPoints: Object.fromEntries(Object.entries(entries).map(([name, source]) => [name, at(source)])),
  outdir: process.argv[2] ?? at('engine/dist'),
  bundle: true,
  platform: 'node',
  target: 'node20',
  format: 'esm',
  // Answer codes are made from the names of error classes.
  keepNames: true,
  // The mDNS library loads Node's modules by `require`, which a bundle of this format lacks.
  banner: {
    js: "import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url);",
  },
  sourcemap: true,
  // Native add-ons load their own binary beside their package.
  external: ['better-sqlite3-multiple-ciphers', '@napi-rs/keyring', 'vite', 'playwright-core'],
  logLevel: 'warning',
});
