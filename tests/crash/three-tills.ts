import { type CafeShop, openCafeShop } from '@kavru/tests/support/cafe-shop';
import { type RunningProcess, startScript } from '@kavru/tests/support/engine-process';
import { type Answer, clientAt } from '@kavru/tests/support/screen';
import { onTestFinished, vi } from 'vitest';
import { freePort } from '../support/free-port.ts';
import { type Cable, layCable } from '../support/shop-network/cable.ts';

export const PATIENCE = { timeout: 30_000, interval: 20 };

/** A till of a café, as a process that may die. */
export class TillProcess {
  private readonly shop: CafeShop;
  private readonly lives: RunningProcess[] = [];
  /** On a busy machine the loading of its code takes longer than all else that a till does at its start. */
  private nextLife: RunningProcess;
  private port = 0;
  isAlive = false;

  constructor(shop: CafeShop) {
    this.shop = shop;
    // Only the process has the file open, so that it must recover it after every death.
    shop.db.close();
    this.nextLife = this.load();
    onTestFinished(async () => {
      for (const life of [this.nextLife, this.lives.at(-1)]) await life?.kill('SIGKILL');
    });
  }

  private load(): RunningProcess {
    return startScript('tests/crash/cafe-till-process.ts', JSON.stringify(this.shop.config));
  }

  get deviceId(): string {
    return this.shop.device.deviceId;
  }

  /** What it wrote beside its address, in all its lives. */
  get complaints(): string {
    return this.lives.map((life) => life.output().replace(/open at \d+\.\n/, '')).join('');
  }

  async start(): Promise<void> {
    const life = this.nextLife;
    this.nextLife = this.load();
    this.lives.push(life);
    life.write('open');
    this.port = await vi.waitFor(() => {
      const [, port] = /open at (\d+)\./.exec(life.output()) ?? [];
      if (!port) throw new Error(`the till does not open:\n${life.output()}`);
      return Number(port);
    }, PATIENCE);
    this.isAlive = true;
    void life.ended.then(() => {
      this.isAlive = false;
    });
  }

  async restart(): Promise<void> {
    await this.lives.at(-1)?.kill('SIGKILL');
    await this.start();
  }

  /** As the owner. Null when the till died before its answer. */
  ask(route: string, body?: object): Promise<Answer | null> {
    return clientAt(this.port)
      .call(this.shop.owner, route, body)
      .catch(() => null);
  }

  async must<Result>(route: string, body?: object): Promise<Result> {
    const answer = await this.ask(route, body);
    if (answer?.status !== 200)
      throw new Error(`${route}: ${answer?.status} ${JSON.stringify(answer?.body)} ${this.complaints}`);
    return answer.body;
  }
}

export type ThreeTills = Awaited<ReturnType<typeof openThreeTills>>;

/** A hub and two secondaries that joined it as a manager would have them, each over a cable of its own. */
export async function openThreeTills() {
  const first = openCafeShop();
  const hub = new TillProcess(first);
  const [terrace, bar] = [new TillProcess(openCafeShop({}, first)), new TillProcess(openCafeShop({}, first))];
  const tills = [hub, terrace, bar];
  await Promise.all(tills.map((till) => till.start()));
  const port = await freePort();
  await hub.must('POST /api/kds/settings', { enabled: true, port });

  const cables = new Map<TillProcess, Cable>();
  const pairedScreens = async () =>
    (await hub.must<{ screens: { screenId: string }[] }>('GET /api/kds/screens')).screens;
  const screenIds = new Map<TillProcess, string>();
  const pair = async (till: TillProcess): Promise<void> => {
    const { code } = await hub.must<{ code: string }>('POST /api/kds/pairing-codes', {
      kind: 'till',
      label: 'Caisse',
    });
    await till.must('POST /api/cafe/multi-till/join', {
      address: `127.0.0.1:${cables.get(till)!.port}`,
      code,
    });
    const { screenId } = (await pairedScreens()).at(-1)!;
    screenIds.set(till, screenId);
    await hub.must(`POST /api/kds/screens/${screenId}/confirm`);
    await till.must('POST /api/test/tick');
  };
  /** At the hub. The till learns of it when it next asks. */
  const unpair = (till: TillProcess) => hub.must(`POST /api/kds/screens/${screenIds.get(till)}/revoke`);

  for (const till of [terrace, bar]) {
    cables.set(till, await layCable(port));
    await pair(till);
  }
  return { hub, terrace, bar, tills, cables, pair, unpair };
}
