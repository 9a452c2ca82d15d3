import { type CafeLink, cafeLinkFresh } from '@kavru/checkout-engine/cafe/hub-link';
import { thisTill } from '../devices/this-till.ts';
import type { Till } from '../http/route-context.ts';
import { SYSTEM_CLOCKS } from '../shop-network/clock.ts';
import { isLoopbackHost } from '../shop-network/network/subnets.ts';
import type { ShopNetworkOptions } from '../shop-network/shop-network.ts';
import { HubCalls } from './hub-calls.ts';
import { type JoinRequest, joinHub, leaveHub } from './hub-join.ts';
import { runRound } from './hub-round.ts';
import { printWhileOffline, searchForHub, upgradeLink } from './hub-upkeep.ts';
import { isStillLinked, type LinkedTill } from './linked-till.ts';
import { endOldLinks } from './old-links.ts';

const HUB_LINK_INTERVAL_MS = 2000;
const REQUEST_TIMEOUT_MS = 5000;
const MAX_ROUNDS_PER_TICK = 5;
/** After so long without a round that succeeded, the kitchen gets paper. */
const HUB_OFFLINE_MS = 15_000;
/** The hub's manager has two minutes to confirm the till. */
const PENDING_GIVE_UP_MS = 3 * 60_000;
const CHORE_EVERY_MS = { upgrade: 60_000, search: 30_000, purge: 10 * 60_000, oldLinks: 60_000 };

type Chore = keyof typeof CHORE_EVERY_MS;

export interface HubLinkOptions extends Omit<LinkedTill, 'calls'> {
  log(where: string, error: unknown): void;
  timeoutMs?: number | undefined;
}

/** The link of a real till: the system's clocks, and the network as its own listener has it. */
export function createHubLink(
  {
    engine,
    config,
    storeName,
    kitchen,
    shopNetwork,
  }: Pick<Till, 'engine' | 'config' | 'storeName' | 'kitchen' | 'shopNetwork'>,
  { bindHost, recordError: log }: ShopNetworkOptions,
): HubLink {
  const network = {
    mdns: shopNetwork.mdns,
    allowLoopback: bindHost !== undefined && isLoopbackHost(bindHost),
  };
  return new HubLink({ engine, config, storeName, kitchen, ...network, clocks: SYSTEM_CLOCKS, log });
}

/** Keeps a secondary till in step with its hub. Every till has one; without a link its ticks end at once. */
export class HubLink {
  private readonly till: LinkedTill;
  private readonly log: HubLinkOptions['log'];
  // All by the monotonic clock, and forgotten at a restart.
  private readonly startedAt: number;
  private readonly choresDoneAt = new Map<Chore, number>();
  private lastSuccessAt: number | null = null;
  private pendingSince: number | null = null;

  private timer: NodeJS.Timeout | undefined;
  private stopped = false;
  private lastTick: Promise<void> = Promise.resolve();
  private oldLinksEnded: Promise<void> = Promise.resolve();
  private lastTickWaits = false;

  constructor({ log, timeoutMs = REQUEST_TIMEOUT_MS, ...till }: HubLinkOptions) {
    const calls = new HubCalls(() => till.engine.lanIdentity(till.config.tenantId), timeoutMs);
    this.till = { ...till, calls };
    this.log = log;
    this.startedAt = till.clocks.mono();
  }

  start(): void {
    this.timer ??= setInterval(() => this.kick(), HUB_LINK_INTERVAL_MS).unref();
  }

  /** For good. Resolves when what may be running has ended. */
  async stop(): Promise<void> {
    clearInterval(this.timer);
    this.stopped = true;
    await Promise.all([this.lastTick, this.oldLinksEnded]);
  }

  /** Resolves when a tick that began after this call has ended. Kicks share the one that waits, so none pile up. */
  kick(): Promise<void> {
    if (this.lastTickWaits) return this.lastTick;
    this.lastTickWaits = true;
    this.lastTick = this.lastTick
      .then(() => {
        this.lastTickWaits = false;
        return this.tick();
      })
      .catch((error) => this.log('[hub-link] tick failed', error));
    return this.lastTick;
  }

  /** After a request that may have changed an order, so that the kitchen's screens need not wait for the next tick. */
  pushChanges(): void {
    if (this.till.engine.hasChangesForHub(this.till.config.tenantId)) void this.kick();
  }

  /** Null before the first round that succeeded. */
  offlineForMs(): number | null {
    return this.lastSuccessAt === null ? null : this.now() - this.lastSuccessAt;
  }

  async join(request: JoinRequest) {
    const joined = await joinHub(this.till, request);
    this.lastSuccessAt = null;
    this.pendingSince = this.now();
    void this.kick();
    return joined;
  }

  /** A hub that is known to be away is not waited for. */
  async leave(sessionId: string): Promise<void> {
    const link = this.link();
    await (link && cafeLinkFresh(link) ? this.leaveInStep(link, sessionId) : leaveHub(this.till, sessionId));
    this.lastSuccessAt = null;
    // The hub may not have heard it.
    this.choresDoneAt.delete('oldLinks');
  }

  /**
   * After last rounds, and with no tick in between: an order that is on its way from this till or to it would else be
   * held by nobody, and both sides would delete their copies.
   */
  private leaveInStep(link: CafeLink, sessionId: string): Promise<void> {
    const left = this.lastTick.then(async () => {
      await this.rounds().catch((error) => this.log('[hub-link] tick failed', error));
      if (isStillLinked(this.till, link)) await leaveHub(this.till, sessionId);
    });
    this.lastTick = left.catch(() => {});
    return left;
  }

  private async tick(): Promise<void> {
    if (!this.stopped && this.isDue('oldLinks')) this.endOldLinks();
    const link = this.link();
    if (!link) return;
    if (link.status === 'active' && !link.hubCertFp && link.hubMacKey && this.isDue('upgrade')) {
      await upgradeLink(this.till, link, link.hubMacKey);
    }
    try {
      await this.rounds();
    } finally {
      // Also when every answer of the hub fails here: the kitchen must get its tickets all the same.
      await this.doWithoutHub();
    }
    if (!this.stopped && this.isDue('purge')) this.till.engine.purgeCafeReplicas({ tenantId: link.tenantId });
  }

  /** Beside the ticks: a hub that is away for good must not hold up the rounds with another. */
  private endOldLinks(): void {
    this.oldLinksEnded = endOldLinks(this.till).catch((error) =>
      this.log('[hub-link] ending old links failed', error),
    );
  }

  private async rounds(): Promise<void> {
    for (let round = 0; round < MAX_ROUNDS_PER_TICK && !this.stopped; round += 1) {
      if (!(await this.round())) break;
    }
  }

  /** Tells whether another should follow at once. */
  private async round(): Promise<boolean> {
    const outcome = await runRound(this.till);
    if (outcome === 'done' || outcome === 'more') {
      this.lastSuccessAt = this.now();
      this.pendingSince = null;
    } else if (outcome === 'revoked') {
      this.lastSuccessAt = null;
    } else if (outcome === 'pending' && this.hasWaitedTooLong()) {
      this.till.engine.removeCafeLink({ ...thisTill(this.till), reason: 'revoked' });
    }
    return outcome === 'more';
  }

  private hasWaitedTooLong(): boolean {
    this.pendingSince ??= this.now();
    return this.link()?.status === 'pending' && this.now() - this.pendingSince > PENDING_GIVE_UP_MS;
  }

  private async doWithoutHub(): Promise<void> {
    const link = this.link();
    const offlineForMs = this.offlineForMs() ?? this.now() - this.startedAt;
    if (link?.status !== 'active' || offlineForMs < HUB_OFFLINE_MS) return;
    printWhileOffline(this.till);
    if (link.hubCertFp && this.isDue('search')) await searchForHub(this.till, link, link.hubCertFp);
  }

  /** The first time at once. Whoever is told yes does it. */
  private isDue(chore: Chore): boolean {
    const doneAt = this.choresDoneAt.get(chore);
    if (doneAt !== undefined && this.now() - doneAt < CHORE_EVERY_MS[chore]) return false;
    this.choresDoneAt.set(chore, this.now());
    return true;
  }

  private link(): CafeLink | null {
    return this.stopped ? null : this.till.engine.getCafeLink(this.till.config.tenantId);
  }

  private now(): number {
    return this.till.clocks.mono();
  }
}
