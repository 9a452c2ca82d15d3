// Builds the two browser applications into till-web/dist, or into the folder that is given.
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';

const at = (path) => fileURLToPath(new URL(`../${path}`, import.meta.url));
const target = process.argv[2] ?? at('till-web/dist');

for (const application of ['till', 'kds']) {
  await build({
    root: at('till-web'),
    configFile: at('till-web/vite.config.ts'),
    mode: application,
    logLevel: 'warn',
    build: { outDir: join(target, application) },
  });
}
