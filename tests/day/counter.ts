import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { base32Decode, hotp, STEP_SECONDS } from '@kavru/checkout-engine/staff/one-time-codes';
import { builtWeb } from '@kavru/tests/support/builds';
import { type RunningProcess, startProcess } from '@kavru/tests/support/engine-process';
import { temporaryFolder } from '@kavru/tests/support/temporary-folder';
import { dismissOnboarding } from '@kavru/till-server/first-day/onboarding';
import { afterAll, beforeEach, expect, vi } from 'vitest';
import { startScriptedCloud } from '../support/cloud/scripted-cloud.ts';
import { freePort } from '../support/free-port.ts';
import { switchOnScreen } from './browser.ts';
import { PATIENCE_MS, type TillScreen } from './till-screen.ts';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const TOKEN = '0123456789abcdef'.repeat(4);

export interface Person {
  name: string;
  pin: string;
}

export const OWNER: Person = { name: 'Propriétaire', pin: '482915' };

interface EngineState {
  pid: number;
  state: string;
  ctlPort: number;
  tillUrl: string;
}

interface SecondFactor {
  secret: string;
  backupCodes: string[];
}

interface Cloud {
  url: string;
  issueActivationCode(): string;
}

/** A new device at the counter: the engine's own process, which waits for a code, and the screen in front of it. */
export interface Counter extends TillScreen {
  /** Makes it the first till of a shop, and shows who may sign in. The setup wizard opens only when asked for. */
  activate(options?: { wizard: boolean }): Promise<void>;
  /** Makes it one more till of the shop that gave the code. */
  joinShop(code: string): Promise<void>;
  /** For a day that begins later: activated, the owner signed in, and 500 in the drawer unless said otherwise. */
  openShop(options?: { openingFloat: string | null }): Promise<void>;
  /** Without the keypad. Who needs a second factor enrols the first time, and uses up a backup code from then on. */
  signIn(person: Person, secondFactor?: string): Promise<void>;
  /** What the authenticator app of somebody who has enrolled shows now, or so many codes later. */
  authenticatorCode(person: Person, later?: number): string;
  /** In place of the code of an authenticator app. Each opens once. */
  backupCodeOf(person: Person): string | undefined;
  /** The till's first page, with nothing left of what the window held or what was done to its requests. */
  startAfresh(): Promise<void>;
  /** Ends the engine without a warning. The window stays as it is. */
  pullThePlug(): Promise<void>;
  plugIn(): Promise<void>;
}

/** Without a cloud of the test's own, the till gets one that has nothing to say. */
export async function setUpCounter(ownCloud?: Cloud): Promise<Counter> {
  const cloud = ownCloud ?? (await startScriptedCloud());
  const engine = await startEngine(cloud.url);
  const screen = await switchOnScreen();
  const { page, ask } = screen;
  const factors = new Map<string, SecondFactor>();

  const counter: Counter = {
    ...screen,
    pullThePlug: engine.kill,
    plugIn: engine.start,
    async activate({ wizard } = { wizard: false }) {
      await engine.control('/activate', { code: cloud.issueActivationCode(), pin: OWNER.pin });
      if (!wizard) dismissOnboarding(engine.dbPath, new Date().toISOString());
      await page.goto(engine.tillUrl());
    },
    async joinShop(code) {
      await engine.control('/join', { code });
      await page.goto(engine.tillUrl());
    },
    async openShop({ openingFloat } = { openingFloat: '500' }) {
      await counter.activate();
      await counter.signIn(OWNER);
      if (openingFloat === null) return;
      await ask('/api/shift/open', { openingFloat });
      await page.reload();
    },
    async signIn({ name, pin }, totpCode = counter.backupCodeOf({ name, pin })) {
      const { staff } = await ask<{ staff: { staffId: string; displayName: string }[] }>('/api/device');
      const staffId = staff.find(({ displayName }) => displayName === name)?.staffId;
      const credentials = { staffId, pin, totpCode };
      const session = await ask<{ staff: { mfaPending: boolean } }>('/api/login', credentials);
      if (session.staff.mfaPending) factors.set(name, await ask<SecondFactor>('/api/mfa/enroll', {}));
      await page.reload();
    },
    authenticatorCode: ({ name }, later = 0) =>
      hotp(base32Decode(factors.get(name)!.secret), Math.floor(Date.now() / 1000 / STEP_SECONDS) + later),
    backupCodeOf: ({ name }) => factors.get(name)?.backupCodes.shift(),
    async startAfresh() {
      await page.unrouteAll();
      await page.evaluate('sessionStorage.clear()');
      await page.goto('about:blank');
      await page.goto(engine.tillUrl());
    },
  };
  return counter;
}

/** What the host application does: it writes the configuration, starts the process and speaks to its control service. */
async function startEngine(cloudUrl: string) {
  const dataDir = temporaryFolder();
  const configPath = join(dataDir, 'engine-config.json');
  const config = {
    token: TOKEN,
    brand: 'kavru',
    dataDir,
    tillPort: await freePort(),
    cloudUrl,
    ...builtWeb(),
    bindHost: '127.0.0.1',
  };
  writeFileSync(configPath, JSON.stringify(config));

  const lives: RunningProcess[] = [];
  const state = (): EngineState => JSON.parse(readFileSync(join(dataDir, 'engine-state.json'), 'utf8'));
  async function start(): Promise<void> {
    const life = startProcess('main', configPath);
    lives.push(life);
    const ready = { pid: life.pid, state: expect.stringMatching(/setup|running/) };
    await vi.waitFor(() => expect(state()).toMatchObject(ready), PATIENCE_MS);
  }
  async function kill(): Promise<void> {
    await lives.at(-1)?.kill('SIGKILL');
  }
  const log = () => lives.map((life) => life.output()).join('');
  beforeEach(({ onTestFailed }) => onTestFailed(() => console.error(`The engine's log:\n${log()}`)));
  afterAll(kill);
  await start();

  return {
    start,
    kill,
    dbPath: join(dataDir, 'device', 'checkout.db'),
    tillUrl: () => state().tillUrl,
    async control(path: string, body: object): Promise<void> {
      const response = await fetch(`http://127.0.0.1:${state().ctlPort}${path}`, {
        method: 'POST',
        headers: { authorization: `Bearer ${TOKEN}` },
        body: JSON.stringify(body),
      });
      expect(await response.json()).toMatchObject({ state: 'running' });
    },
  };
}
