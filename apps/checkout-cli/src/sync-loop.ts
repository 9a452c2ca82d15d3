import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { DeviceConfig } from '@kavru/checkout-engine/devices/config-file';
import { pushCafeFacts } from './cafe-facts-push.ts';
import { type CafeMenuSyncResult, syncCafeMenu } from './cafe-menu-sync.ts';
import { type CatalogueSyncResult, syncCatalogue } from './catalogue-sync.ts';
import type { CloudClient } from './cloud-client.ts';
import { type MultiTillResult, syncMultiTill } from './multi-till/pass.ts';
import { type PushSummary, pushPendingOutbox } from './outbox-push.ts';

const DEFAULT_SYNC_INTERVAL_MS = 5 * 60_000;
const DEFAULT_RETRY_BASE_MS = 5000;

export interface SyncLoopOptions {
  /** From one round to the next when all is well, and the longest pause when it is not. */
  intervalMs?: number | undefined;
  /** The first pause after a push that did not get through. */
  retryBaseMs?: number | undefined;
  /** Ends the loop. */
  signal?: AbortSignal | undefined;
  /** An event named "nudge" on it ends a pause: something new waits for the cloud. */
  nudge?: EventTarget | undefined;
  /** After the first push of every round. */
  onTick?: ((push: PushSummary, round: number) => void) | undefined;
  /** When events reach the cloud again right after a round in which nothing did. */
  onReconnected?: ((push: PushSummary, round: number) => void) | undefined;
  /** Also sends the audit trail. */
  audit?: boolean | undefined;
  // Every other step is left out only when it is exactly false.
  cafeFacts?: boolean | undefined;
  catalogue?: boolean | undefined;
  cafeMenu?: boolean | undefined;
  multiTill?: boolean | undefined;
  onCatalogue?: ((result: CatalogueSyncResult) => void) | undefined;
  onCafeMenu?: ((result: CafeMenuSyncResult) => void) | undefined;
  onMultiTill?: ((result: MultiTillResult) => void) | undefined;
  /** For what no step reports in its result. A cloud that is away is no such failure. */
  onError?: ((where: string, error: unknown) => void) | undefined;
  cafeMenuBusy?: (() => boolean) | undefined;
  creditAllowanceIdleMs?: number | undefined;
  /** From 0 up to 1, as `Math.random` gives it. */
  random?: (() => number) | undefined;
}

/** Keeps the till in step with the cloud, round after round, until it is aborted. No failure ends it. */
export async function runSyncLoop(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
  options: SyncLoopOptions = {},
): Promise<void> {
  const { signal, nudge, random = Math.random } = options;
  const { intervalMs = DEFAULT_SYNC_INTERVAL_MS, retryBaseMs = DEFAULT_RETRY_BASE_MS } = options;
  let failures = 0;
  let wasOffline = false;
  let nudged = false;
  const noteNudge = (): void => {
    nudged = true;
  };
  nudge?.addEventListener('nudge', noteNudge);

  for (let round = 1; !signal?.aborted; round += 1) {
    nudged = false;
    const push = await attempt(options, 'push', () => pushPendingOutbox(engine, cloud, config));
    const reached = push !== undefined && push.accepted + push.alreadyAccepted + push.quarantined > 0;
    // Without a summary the till's own store failed, and the other steps would fail as well.
    const offline = push === undefined || (push.pushed > 0 && !push.delivered);
    if (push) await attempt(options, 'tick', () => options.onTick?.(push, round));
    if (push && reached && wasOffline)
      await attempt(options, 'reconnect', () => options.onReconnected?.(push, round));
    wasOffline = offline;
    if (signal?.aborted) break;

    if (reached && (await attempt(options, 'count', () => engine.countPendingOutbox() > 0))) {
      // What waits goes first. Every such round takes something out of the outbox, so they come to an end.
      failures = 0;
      continue;
    }
    if (!offline) await runOtherSteps(engine, cloud, config, options);

    // Events that the cloud keeps postponing are offered again ever more rarely, but hold nothing else up.
    const isStuck = offline || (push.pushed > 0 && push.retryable === push.pushed);
    failures = isStuck ? failures + 1 : 0;
    if (nudged && !offline) continue;
    const pause = isStuck
      ? Math.max(retryDelayMs(failures, retryBaseMs, intervalMs, random), push?.retryAfterMs ?? 0)
      : intervalMs;
    await sleep(pause, signal, nudge);
  }
  nudge?.removeEventListener('nudge', noteNudge);
}

/** What a round does once the cloud is known to answer. */
async function runOtherSteps(
  engine: CheckoutEngine,
  cloud: CloudClient,
  config: DeviceConfig,
  options: SyncLoopOptions,
): Promise<void> {
  const { signal, creditAllowanceIdleMs } = options;
  let catalogueApplied = 0;

  const sendAuditTrail = async (): Promise<void> => {
    const batches = engine.enqueueAuditBatches(config.tenantId, config.deviceId);
    if (batches > 0) await pushPendingOutbox(engine, cloud, config);
  };
  const exchangeCatalogue = async (): Promise<void> => {
    const result = await syncCatalogue(engine, cloud, config);
    catalogueApplied = result.applied + result.outletApplied;
    options.onCatalogue?.(result);
  };
  const takeCafeMenu = async (): Promise<void> => {
    const menuOptions = { busy: options.cafeMenuBusy, catalogueApplied };
    const result = await syncCafeMenu(engine, cloud, config, menuOptions);
    options.onCafeMenu?.(result);
  };
  const meetOtherTills = async (): Promise<void> => {
    const result = await syncMultiTill(engine, cloud, config, { creditAllowanceIdleMs });
    options.onMultiTill?.(result);
  };

  const steps: [name: string, isOn: boolean, step: () => Promise<unknown>][] = [
    ['audit trail', options.audit === true, sendAuditTrail],
    ['café facts', options.cafeFacts !== false, () => pushCafeFacts(engine, cloud, config)],
    ['catalogue', options.catalogue !== false, exchangeCatalogue],
    ['café menu', options.cafeMenu !== false, takeCafeMenu],
    ['other tills', options.multiTill !== false, meetOtherTills],
  ];
  for (const [name, isOn, step] of steps) {
    if (signal?.aborted) return;
    if (isOn) await attempt(options, name, step);
  }
}

/** Whatever goes wrong costs the round this one thing. Gives undefined then. */
async function attempt<Result>(
  { onError }: SyncLoopOptions,
  name: string,
  action: () => Result | Promise<Result>,
): Promise<Result | undefined> {
  try {
    return await action();
  } catch (error) {
    console.error(`[sync] ${name} failed:`, error);
    onError?.(`sync ${name}`, error);
    return undefined;
  }
}

/** Doubles with every failure up to `cap`; a random part of it keeps a whole town's tills from calling at once. */
export function retryDelayMs(failures: number, base: number, cap: number, random: () => number): number {
  const exponential = Math.min(cap, base * 2 ** Math.max(0, failures - 1));
  return Math.round(exponential * (0.5 + 0.5 * random()));
}

/** Ends early on an abort or a nudge. */
function sleep(ms: number, signal?: AbortSignal, nudge?: EventTarget): Promise<void> {
  return new Promise((resolve) => {
    const wake = (): void => {
      clearTimeout(timer);
      signal?.removeEventListener('abort', wake);
      nudge?.removeEventListener('nudge', wake);
      resolve();
    };
    const timer = setTimeout(wake, ms);
    signal?.addEventListener('abort', wake);
    nudge?.addEventListener('nudge', wake);
    if (signal?.aborted) wake();
  });
}
