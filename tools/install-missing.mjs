// Brings what a fresh clone lacks: the packages, and for the tests a Chromium. Says in one line what it can't bring.
import { execSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

const [major, minor] = process.versions.node.split('.').map(Number);
if (major < 20 || (major === 20 && minor < 19))
  fail(`Node.js 20.19 or newer is needed, this is ${process.version}.`);

if (!hasPackages()) {
  console.log('Installing the packages. It takes some minutes where SQLite has to be compiled.');
  run(
    'npm install --no-save --no-audit --no-fund',
    'The packages could not be installed. Compiling SQLite takes python3, make and g++.',
  );
}
if (process.argv.includes('--browser')) ensureChromium();

/** npm keeps a list of what it installed. A package that came with a later commit is missing in it. */
function hasPackages() {
  const installed = packagesIn('node_modules/.package-lock.json');
  return Object.entries(packagesIn('package-lock.json'))
    .filter(([path, { optional }]) => path !== '' && !optional)
    .every(([path, { version }]) => installed[path] && installed[path].version === version);
}

function packagesIn(lockFile) {
  const path = join(root, lockFile);
  return existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')).packages : {};
}

function ensureChromium() {
  if (process.env.CHROMIUM) {
    if (!existsSync(process.env.CHROMIUM))
      fail(`CHROMIUM names ${process.env.CHROMIUM}, which is not there.`);
    return;
  }
  if (onPath('chromium')) return;
  const debianAsRoot = process.getuid?.() === 0 && onPath('apt-get');
  if (!debianAsRoot)
    fail('Install Chromium so that `chromium` is on the PATH, or name it in the setting CHROMIUM.');
  run('apt-get update -qq && apt-get install -y -qq chromium', 'Chromium could not be installed.');
}

function onPath(name) {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(join(folder, name)));
}

function run(command, failure) {
  try {
    execSync(command, { cwd: root, stdio: 'inherit' });
  } catch {
    fail(failure);
  }
}

function fail(message) {
  console.error(message);
  process.exit(1);
}
