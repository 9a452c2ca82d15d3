import { execFile } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { startProcess } from '@kavru/tests/support/engine-process';
import { dismissOnboarding } from '@kavru/till-server/first-day/onboarding';
import { afterAll, expect, vi } from 'vitest';

const TOKEN = '0123456789abcdef'.repeat(4);
const ENGINE_START_MS = 20_000;

interface EngineState {
  pid: number;
  ctlPort: number;
  tillUrl: string;
}

/** A new device at the counter. Its host application has started the engine, which waits for an activation code. */
export interface Counter {
  /** Makes the device the first till of a shop, and gives its address. The setup wizard opens only when asked for. */
  activate(code: string, ownerPin: string, options?: { wizard: boolean }): Promise<string>;
  /** What the engine has written to its log. */
  log(): string;
}

export async function setUpCounter(cloudUrl: string): Promise<Counter> {
  const dataDir = mkdtempSync(join(tmpdir(), 'kavru-counter-'));
  const web = join(dataDir, 'web');
  const configPath = join(dataDir, 'engine-config.json');
  const config = {
    token: TOKEN,
    brand: 'kavru',
    dataDir,
    tillPort: 0,
    cloudUrl,
    webDir: join(web, 'till'),
    kdsDir: join(web, 'kds'),
  };
  writeFileSync(configPath, JSON.stringify(config));

  const webBuilt = buildWeb(web);
  const engine = startProcess('main', configPath);
  afterAll(async () => {
    await engine.kill('SIGTERM');
    rmSync(dataDir, { recursive: true, force: true });
  });
  const state = () => JSON.parse(readFileSync(join(dataDir, 'engine-state.json'), 'utf8')) as EngineState;
  await vi.waitFor(() => expect(state().pid).toBe(engine.pid), ENGINE_START_MS);
  await webBuilt;

  return {
    log: engine.output,
    async activate(code, ownerPin, { wizard } = { wizard: false }) {
      const response = await fetch(`http://127.0.0.1:${state().ctlPort}/activate`, {
        method: 'POST',
        headers: { authorization: `Bearer ${TOKEN}` },
        body: JSON.stringify({ code, pin: ownerPin }),
      });
      expect(await response.json()).toMatchObject({ state: 'running' });
      if (!wizard) dismissOnboarding(join(dataDir, 'device', 'checkout.db'), new Date().toISOString());
      return state().tillUrl;
    },
  };
}

/** A build of its own: the one of the working tree may be old, or be replaced at any moment. */
export async function buildWeb(folder: string): Promise<void> {
  const script = fileURLToPath(new URL('../../tools/build-web.mjs', import.meta.url));
  // Under the tests' own setting this would be the slow application that developers use.
  const env = { ...process.env, NODE_ENV: 'production' };
  await promisify(execFile)(process.execPath, [script, folder], { env });
}
