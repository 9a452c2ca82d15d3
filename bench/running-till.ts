import { spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { type IncomingMessage, request } from 'node:http';
import { dirname, join } from 'node:path';
import { createInterface } from 'node:readline';
import { COOKIE } from '@kavru/till-server/http/session-cookie';
import { ENGINE, KITCHEN_WEB, WEB } from './built.ts';
import { type BenchShop, configOf, temporaryFolder } from './shop.ts';

interface Answer {
  bytes: number;
  /** The rest is not kept: a browser would read it in a process of its own. */
  beginning: string;
}

/** A GET, or with a body a POST. Resolves when the whole answer has come, and fails on a refusal. */
export type Ask = (path: string, body?: object) => Promise<Answer>;

/** The built engine in a process of its own, as a host starts it, and the owner at its till. */
export interface RunningTill {
  url: string;
  ask: Ask;
  /** The most that the process has held so far, in bytes. */
  peakMemory(): Promise<number>;
  stop(): Promise<void>;
}

/** Loaded into the engine's process, which also ends with the benchmark. Linux's `maxRSS` would count the parent's. */
const TELLS_ITS_MEMORY = `data:text/javascript,${encodeURIComponent(`
  import { readFileSync } from 'node:fs';
  const peakKb = () => process.platform === 'linux'
    ? /VmHWM:[^0-9]*([0-9]+)/.exec(readFileSync('/proc/self/status', 'utf8'))[1]
    : process.resourceUsage().maxRSS;
  process.on('message', () => process.send(peakKb() * 1024));
  process.on('disconnect', () => process.kill(process.pid, 'SIGKILL'));`)}`;

export async function startTill(shop: BenchShop): Promise<RunningTill> {
  const engine = spawn(process.execPath, ['--import', TELLS_ITS_MEMORY, ENGINE, writeHostConfig(shop)], {
    stdio: ['ignore', 'pipe', 'inherit', 'ipc'],
    env: { ...process.env, KAVRU_MDNS: '0' },
  });
  const ended = once(engine, 'exit');
  for await (const line of createInterface(engine.stdout!)) {
    if (line.includes('failed')) throw new Error(line);
    const url = /till serving (\S+)/.exec(line)?.[1];
    if (!url) continue;
    return {
      url,
      ask: askAt(url, shop),
      async peakMemory() {
        engine.send('?');
        return (await once(engine, 'message'))[0];
      },
      async stop() {
        engine.kill('SIGKILL');
        await ended;
      },
    };
  }
  throw new Error(`the engine ended before it served ${dirname(shop.path)}`);
}

/** No cloud answers there: the till works as on a day without the internet. */
const NO_CLOUD = 'http://127.0.0.1:1';

function writeHostConfig(shop: BenchShop): string {
  const dataDir = temporaryFolder();
  mkdirSync(join(dataDir, 'device'));
  writeFileSync(join(dataDir, 'device', 'device.json'), JSON.stringify(configOf(shop)));
  const path = join(dataDir, 'engine-config.json');
  const token = randomBytes(32).toString('hex');
  const served = { tillPort: 0, webDir: WEB, kdsDir: KITCHEN_WEB };
  writeFileSync(path, JSON.stringify({ token, brand: 'kavru', dataDir, cloudUrl: NO_CLOUD, ...served }));
  return path;
}

export function askAt(url: string, { sessionId }: BenchShop): Ask {
  const headers = { cookie: `${COOKIE}=${sessionId}`, 'content-type': 'application/json' };
  const send = async (path: string, body?: object): Promise<IncomingMessage> => {
    const sent = request(url + path, { method: body ? 'POST' : 'GET', headers });
    try {
      return (await once(sent.end(JSON.stringify(body)), 'response'))[0];
    } catch (error) {
      // As a browser does: a till that stood still for seconds closes its idle connections before it reads them.
      if (sent.reusedSocket) return send(path, body);
      throw error;
    }
  };
  return async (path, body) => {
    const response = await send(path, body);
    const answer = { bytes: 0, beginning: '' };
    response.on('data', (part: Buffer) => {
      answer.beginning ||= part.toString('utf8', 0, 300);
      answer.bytes += part.length;
    });
    await once(response, 'end');
    if (response.statusCode !== 200) throw new Error(`${path} was refused: ${answer.beginning}`);
    return answer;
  };
}

export async function withTill<Result>(
  shop: BenchShop,
  use: (till: RunningTill) => Promise<Result>,
): Promise<Result> {
  const till = await startTill(shop);
  try {
    return await use(till);
  } finally {
    await till.stop();
  }
}
