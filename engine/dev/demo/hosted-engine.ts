/*
 * Runs the engine as a child process and gives the host a handle to enter a shop, wait for the
 * till and stop. `startEngine` writes the config, spawns the engine and waits for the state file
 * that names its control port; after that the two talk over HTTP on the loopback, with a token
 * made for this start. Their lives are tied both ways: the engine's exit ends the host unless
 * `stop` came first, and the host's end closes the IPC channel, on which the engine quits.
 */
import { spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { writePrivateFile } from '@kavru/checkout-engine/store/private-file';
import type { EngineState } from '@kavru/engine/engine-state';
import type { HostConfig } from '@kavru/engine/host-config';
import type { Provisioning } from '@kavru/engine/provisioning-requests';
import type { DemoFolder } from './demo-folder.ts';

/** The engine's process, as its host application deals with it. Neither of the two outlives the other. */
interface HostedEngine {
  /** The device belongs to no shop yet. */
  isNew: boolean;
  enterShop(how: Provisioning, request: { code: string | undefined; pin?: string }): Promise<void>;
  /** Waits until the till is open. */
  tillUrl(): Promise<string>;
  /** The host lives on. */
  stop(): Promise<void>;
}

const ENGINE_START_MS = 30_000;
/**
 * Limits a single request as well as the whole wait for the till. The deadline is checked between
 * looks, so a request that hangs late can stretch that wait to nearly twice this.
 */
const TILL_START_MS = 120_000;
const LOOK_AGAIN_MS = 100;

/** An engine left behind by a killed host would keep its folder and its port from the next start. */
const END_WITH_HOST = 'data:text/javascript,process.once("disconnect", () => process.exit())';

export async function startEngine(
  { main, ...web }: { main: string; webDir: string; kdsDir: string },
  { path, dataDir }: DemoFolder,
  { port, cloudUrl, lan }: { port: number; cloudUrl: string; lan: boolean },
): Promise<HostedEngine> {
  const token = randomBytes(32).toString('hex');
  const config: HostConfig = { token, brand: 'kavru', dataDir, tillPort: port, cloudUrl, ...web };
  // A till that listens to the network refuses its own machine's loopback, and with it a newcomer's browser.
  if (!lan) config.bindHost = '127.0.0.1';
  const configPath = join(path, 'engine-config.json');
  writePrivateFile(configPath, JSON.stringify(config, null, 2));

  const engine = spawnEngine(main, configPath);
  const { ctlPort } = await until('The engine', ENGINE_START_MS, () => stateOf(engine.pid, dataDir));
  const ask = async (method: string, door: string, body?: object): Promise<EngineState> => {
    const response = await fetch(`http://127.0.0.1:${ctlPort}/${door}`, {
      method,
      headers: { authorization: `Bearer ${token}` },
      body: body ? JSON.stringify(body) : null,
      signal: AbortSignal.timeout(TILL_START_MS),
    });
    // The HTTP status is not consulted: callers judge by `state` and `error` in the body.
    return (await response.json()) as EngineState;
  };

  return {
    isNew: (await ask('GET', 'status')).state === 'setup',
    async enterShop(how, request) {
      const { state, error } = await ask('POST', how, request);
      if (state === 'running') return;
      throw new Error(
        error === 'unreachable'
          ? `No cloud answers at ${cloudUrl}: the first till must be running, and prints the command to join it.`
          : `The till did not get into the shop: ${error}`,
      );
    },
    tillUrl: () =>
      until('The till', TILL_START_MS, async () => {
        const { state, tillUrl, error } = await ask('GET', 'status');
        // A failure is final and thrown at once; any other state but `running` gives null and is
        // looked at again.
        if (state === 'failed') throw new Error(`The till did not open: ${error}`);
        return state === 'running' ? tillUrl : null;
      }),
    async stop() {
      // The listener from `spawnEngine` would take the host down with the engine, so it is removed
      // before the kill.
      engine.removeAllListeners('exit').kill();
      await once(engine, 'exit');
    },
  };
}

function spawnEngine(main: string, configPath: string) {
  const engine = spawn(process.execPath, ['--import', END_WITH_HOST, main, configPath], {
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
    env: { ...process.env, KAVRU_MDNS: '0' },
  });
  let isStopping = false;
  // The code is null when a signal ended the engine: that counts as 0 if the host passed the
  // signal on, and as 1 otherwise.
  engine.on('exit', (code) => process.exit(code ?? (isStopping ? 0 : 1)));
  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    // With a handler the signal no longer ends the host by itself; it lives until the engine has
    // exited.
    process.on(signal, () => {
      isStopping = true;
      engine.kill(signal);
    });
  }
  return engine;
}

/** The file of an earlier run has another process in it. */
function stateOf(pid: number | undefined, dataDir: string): EngineState | null {
  const path = join(dataDir, 'engine-state.json');
  const state = existsSync(path) ? (JSON.parse(readFileSync(path, 'utf8')) as EngineState) : null;
  return state?.pid === pid ? state : null;
}

async function until<Result>(
  what: string,
  timeoutMs: number,
  look: () => Result | null | Promise<Result | null>,
): Promise<Result> {
  // The first look comes without a pause. Null alone means "not yet", and whatever `look` throws
  // ends the wait.
  for (const deadline = Date.now() + timeoutMs; Date.now() < deadline; await pause(LOOK_AGAIN_MS)) {
    const found = await look();
    if (found !== null) return found;
  }
  throw new Error(`${what} did not start within ${timeoutMs / 1000} seconds.`);
}
