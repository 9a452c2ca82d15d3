// Brings what a fresh clone lacks: the packages, and for the tests a Chromium. Says in one line what it can't bring.
import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const run = (command, ...args) => execFileSync(command, args, { cwd: root, stdio: 'inherit' });

const [major, minor] = process.versions.node.split('.').map(Number);
if (major < 20 || (major === 20 && minor < 19))
  fail(`Node.js 20.19 or newer is needed, this is ${process.version}.`);

if (!existsSync(join(root, 'node_modules/.package-lock.json'))) run('npm', 'ci', '--no-audit', '--no-fund');
if (process.argv.includes('--browser')) ensureChromium();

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
  run('apt-get', 'update', '-qq');
  run('apt-get', 'install', '-y', '-qq', 'chromium');
}

function onPath(name) {
  return (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(join(folder, name)));
}

function fail(message) {
  console.error(message);
  process.exit(1);
}
