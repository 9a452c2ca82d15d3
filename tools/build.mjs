// Builds what runs: the engine with its development stand-ins, and the two browser applications.
import { existsSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { build as bundle } from 'esbuild';
import { build as buildWeb } from 'vite';

const at = (path) => fileURLToPath(new URL(`../${path}`, import.meta.url));

const entries = {
  main: 'engine/src/main.ts',
  'dev/run-till': 'engine/dev/run-till.ts',
  'dev/development-cloud': 'engine/dev/development-cloud.ts',
  'dev/bench': 'bench/bench.ts',
};

await bundle({
  entryPoints: Object.fromEntries(
    Object.entries(entries)
      .filter(([, source]) => existsSync(at(source)))
      .map(([name, source]) => [name, at(source)]),
  ),
  outdir: at('engine/dist'),
  bundle: true,
  platform: 'node',
  target: 'node20',
  format: 'esm',
  // Answer codes are made from the names of error classes.
  keepNames: true,
  sourcemap: true,
  // Native add-ons load their own binary beside their package.
  external: ['better-sqlite3-multiple-ciphers', '@napi-rs/keyring', 'vite', 'playwright-core'],
  logLevel: 'warning',
});

for (const application of ['till', 'kds']) {
  await buildWeb({
    root: at('till-web'),
    configFile: at('till-web/vite.config.ts'),
    mode: application,
    logLevel: 'warn',
  });
}
