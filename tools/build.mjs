// Builds what runs: the engine with its development stand-ins, and the two browser applications.
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import './build-engine.mjs';

const at = (path) => fileURLToPath(new URL(`../${path}`, import.meta.url));

for (const application of ['till', 'kds']) {
  await build({
    root: at('till-web'),
    configFile: at('till-web/vite.config.ts'),
    mode: application,
    logLevel: 'warn',
  });
}
