import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { CloudClient } from '@kavru/checkout-cli/cloud-client';
import { activateDevice } from '@kavru/checkout-cli/provisioning/activate-shop';
import { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import { type DeviceConfig, dbPath } from '@kavru/checkout-engine/devices/config-file';
import type { Connection } from '@kavru/checkout-engine/store/db';
import { openDatabase } from '@kavru/checkout-engine/store/open-database';
import { newId } from '@kavru/domain/ids-and-hashes';
import { type RunningProcess, startProcess } from '@kavru/tests/support/engine-process';
import { COOKIE } from '@kavru/till-server/http/session-cookie';
import { onTestFinished, vi } from 'vitest';
import type { ScriptedCloud } from '../support/cloud/scripted-cloud.ts';

const OWNER_PIN = '482915';
const START_MS = 60_000;

/** The till's data while no process has it open. */
export interface TillData {
  engine: CheckoutEngine;
  db: Connection;
  config: DeviceConfig;
  /** The owner, signed in with a second factor. The session outlives the till's process. */
  owner: { tenantId: string; deviceId: string; sessionId: string };
}

/** A till in a folder of its own, whose process can be killed and started anew until the end of the test. */
export interface TillToKill {
  /** Hands the data over and closes it again. Only while the process does not run. */
  withData<Result>(use: (data: TillData) => Result | Promise<Result>): Promise<Result>;
  start(): Promise<void>;
  kill(): Promise<void>;
  /** Asks as the owner's browser. Rejects when the till dies before its answer is complete. */
  ask<Result>(route: string, body?: object): Promise<Result>;
}

export async function setUpTill(cloud: ScriptedCloud): Promise<TillToKill> {
  const dataDir = mkdtempSync(join(tmpdir(), 'kavru-crash-'));
  // The engine's process looks there too. The key must stand in a file that both can read.
  vi.stubEnv('KAVRU_CHECKOUT_DIR', join(dataDir, 'device'));
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', 'unix:path=/nowhere');
  const hostConfig = join(dataDir, 'engine-config.json');
  writeFileSync(hostConfig, JSON.stringify({ ...HOST_CONFIG, dataDir, cloudUrl: cloud.url }));

  const client = new CloudClient(cloud.url);
  const config = await activateDevice(client, dbPath(), cloud.issueActivationCode(), { ownerPin: OWNER_PIN });
  const owner = { tenantId: config.tenantId, deviceId: config.deviceId, sessionId: '' };
  let running: RunningProcess | undefined;
  let tillUrl = '';
  onTestFinished(async () => {
    await running?.kill('SIGKILL');
    rmSync(dataDir, { recursive: true, force: true });
    vi.unstubAllEnvs();
  });

  const till: TillToKill = {
    async withData(use) {
      const db = openDatabase(config.dbPath);
      try {
        return await use({ db, engine: new CheckoutEngine(db), config, owner });
      } finally {
        db.close();
      }
    },
    async start() {
      const started = startProcess('main', hostConfig);
      running = started;
      tillUrl = await vi.waitFor(() => addressOf(dataDir, started), { timeout: START_MS });
    },
    async kill() {
      await running?.kill('SIGKILL');
    },
    async ask<Result>(route: string, body?: object) {
      const [method = '', path = ''] = route.split(' ');
      const response = await fetch(tillUrl + path, {
        method,
        headers: { cookie: `${COOKIE}=${owner.sessionId}`, 'content-type': 'application/json' },
        body: body ? JSON.stringify(body) : null,
      });
      const answer = await response.json();
      if (!response.ok) throw new RefusedError(`${route}: ${response.status} ${JSON.stringify(answer)}`);
      return answer as Result;
    },
  };

  await till.withData(({ engine }) => {
    const account = { ...owner, staffId: config.staffId };
    owner.sessionId = engine.startSession({ ...account, pin: OWNER_PIN }).sessionId;
    engine.enrollMfa({ ...account, sessionId: owner.sessionId });
  });
  return till;
}

/** An article that is sold by the piece. Gives its id. */
export function addProduct({ engine, config }: TillData, nameFr: string, unitPrice: string): string {
  const { tenantId, taxCategoryId } = config;
  const productId = newId();
  engine.upsertProduct({
    productId,
    tenantId,
    taxCategoryId,
    sku: nameFr.toUpperCase(),
    nameFr,
    unitPrice,
    barcode: null,
    nameAr: null,
    cartonSize: null,
    reorderThreshold: null,
    costBasis: null,
    unit: 'piece',
    active: true,
  });
  return productId;
}

/** The till is alive and said no. */
export class RefusedError extends Error {}

const HOST_CONFIG = {
  token: '0123456789abcdef'.repeat(4),
  brand: 'kavru',
  tillPort: 0,
  webDir: '',
  kdsDir: '',
};

/** The state file may still be the one of the process before. */
function addressOf(dataDir: string, { pid, output }: RunningProcess): string {
  const state = JSON.parse(readFileSync(join(dataDir, 'engine-state.json'), 'utf8'));
  if (state.pid !== pid || state.state !== 'running') throw new Error(`the till does not open:\n${output()}`);
  return state.tillUrl;
}
