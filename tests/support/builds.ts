import { spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, renameSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { inject } from 'vitest';

// The tests' own builds: those of the working tree may be old, or be replaced at any moment. Each is made once a run,
// by the first test file that asks for it. A run that needs none builds nothing.

const BUILD_TIMEOUT_MS = 300_000;
const LOOK_AGAIN_MS = 50;

const at = (path: string): string => fileURLToPath(new URL(`../../${path}`, import.meta.url));

/** The folders of the two browser applications. */
export function builtWeb(): { webDir: string; kdsDir: string } {
  const web = builtOnce('web', (folder) => [at('tools/build-web.mjs'), folder]);
  return { webDir: join(web, 'till'), kdsDir: join(web, 'kds') };
}

/** The folder of the engine's bundle; or, with a script named from the repository's root, of that as main.js. */
export function builtEngine(script = ''): string {
  return builtOnce(`bundle-${script.replace(/\W/g, '-') || 'all'}`, (folder) => {
    symlinkSync(at('node_modules'), join(folder, 'node_modules'));
    return [at('tools/build-engine.mjs'), folder, script];
  });
}

function builtOnce(name: string, commandFor: (folder: string) => string[]): string {
  const folder = join(inject('runFolder'), name);
  /** Appears when the build has ended: empty, or with what went wrong. */
  const outcome = `${folder}.outcome`;
  if (claim(folder)) {
    const { status, stderr } = spawnSync(process.execPath, commandFor(folder), {
      // Under the tests' own setting this would be the slow application that developers use.
      env: { ...process.env, NODE_ENV: 'production' },
      timeout: BUILD_TIMEOUT_MS,
    });
    writeFileSync(`${outcome}.new`, status === 0 ? '' : `${name} cannot be built:\n${stderr}`);
    renameSync(`${outcome}.new`, outcome);
  }
  waitForFile(outcome);
  const failure = readFileSync(outcome, 'utf8');
  if (failure) throw new Error(failure);
  return folder;
}

/** Test files are processes of their own, and only one of them can make the folder. */
function claim(folder: string): boolean {
  try {
    mkdirSync(folder);
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
    throw error;
  }
}

function waitForFile(path: string): void {
  const deadline = performance.now() + BUILD_TIMEOUT_MS;
  while (!existsSync(path)) {
    if (performance.now() > deadline) throw new Error(`another test file never wrote ${path}`);
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, LOOK_AGAIN_MS);
  }
}
