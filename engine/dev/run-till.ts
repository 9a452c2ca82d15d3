import { spawn } from 'node:child_process';
import { randomBytes, randomInt } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { writePrivateFile } from '@kavru/checkout-engine/store/private-file';
import type { EngineState } from '../src/engine-state.ts';
import { startDevelopmentCloud } from './development-cloud.ts';

// Opens a demonstration shop with nothing but this repository: `npm start`, or for a second one beside it
// `npm start -- --folder /tmp/other-shop --port 4400`. Deleting the folder starts a new shop.

const CLOUD_PORT = 4316;
const ENGINE_START_MS = 30_000;
const TILL_START_MS = 120_000;
const LOOK_AGAIN_MS = 100;

/** Seen from the bundle in engine/dist/dev. */
const at = (path: string): string => fileURLToPath(new URL(path, import.meta.url));

const { values } = parseArgs({
  options: {
    folder: { type: 'string', default: at('../../../.dev') },
    port: { type: 'string', default: '4317' },
  },
});
const folder = resolve(values.folder);
const dataDir = join(folder, 'data');
const pinPath = join(folder, 'owner-pin');
const configPath = join(folder, 'engine-config.json');
const token = randomBytes(32).toString('hex');

mkdirSync(dataDir, { recursive: true, mode: 0o700 });
const cloud = await startDevelopmentCloud(folder, CLOUD_PORT);
const config = {
  token,
  brand: 'kavru',
  dataDir,
  tillPort: Number(values.port),
  cloudUrl: cloud.url,
  webDir: at('../../../till-web/dist/till'),
  kdsDir: at('../../../till-web/dist/kds'),
};
writePrivateFile(configPath, JSON.stringify(config, null, 2));

const engine = spawn(process.execPath, [at('../main.js'), configPath], {
  stdio: 'inherit',
  env: { ...process.env, KAVRU_MDNS: '0' },
});
let isStopping = false;
engine.on('exit', (code) => process.exit(code ?? (isStopping ? 0 : 1)));
for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.on(signal, () => {
    isStopping = true;
    engine.kill(signal);
  });
}

try {
  const tillUrl = await openTill();
  console.log(`\nThe till is open: ${tillUrl}/#/`);
  if (existsSync(pinPath)) console.log(`The owner's first PIN: ${readFileSync(pinPath, 'utf8')}`);
  console.log(
    'The first sign-in sets up an authenticator app; later ones ask for its code or for a backup code.\n',
  );
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  engine.removeAllListeners('exit');
  engine.kill();
  process.exit(1);
}

/** Gives the till's address. On a new device it makes the shop first. */
async function openTill(): Promise<string> {
  const { ctlPort } = await until('the engine', ENGINE_START_MS, () => ownState());
  const first = await ask(ctlPort, 'GET', '/status');
  if (first.state === 'setup') {
    const pin = String(randomInt(1_000_000)).padStart(6, '0');
    // Before the shop exists: without its PIN nobody would ever get in.
    writePrivateFile(pinPath, pin);
    const shop = await ask(ctlPort, 'POST', '/activate', { code: cloud.activationCode, pin });
    if (shop.state !== 'running') throw new Error(`The shop could not be made: ${shop.error}`);
  }
  return until('the till', TILL_START_MS, async () => {
    const { state, tillUrl, error } = await ask(ctlPort, 'GET', '/status');
    if (state === 'failed') throw new Error(`The till did not open: ${error}`);
    return state === 'running' ? tillUrl : null;
  });
}

/** The file of an earlier run has another process in it. */
function ownState(): EngineState | null {
  const path = join(dataDir, 'engine-state.json');
  const state = existsSync(path) ? (JSON.parse(readFileSync(path, 'utf8')) as EngineState) : null;
  return state?.pid === engine.pid ? state : null;
}

async function ask(port: number, method: string, path: string, body?: object): Promise<EngineState> {
  const response = await fetch(`http://127.0.0.1:${port}${path}`, {
    method,
    headers: { authorization: `Bearer ${token}` },
    body: body ? JSON.stringify(body) : null,
    signal: AbortSignal.timeout(TILL_START_MS),
  });
  return (await response.json()) as EngineState;
}

async function until<Result>(
  what: string,
  timeoutMs: number,
  look: () => Result | null | Promise<Result | null>,
): Promise<Result> {
  for (const deadline = Date.now() + timeoutMs; Date.now() < deadline; await pause(LOOK_AGAIN_MS)) {
    const found = await look();
    if (found !== null) return found;
  }
  throw new Error(`${what} did not start within ${timeoutMs / 1000} seconds`);
}
