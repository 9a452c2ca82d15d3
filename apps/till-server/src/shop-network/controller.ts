import { createKdsServer, type KdsServer, type KdsServerOptions } from './listener/listener.ts';
import type { Advert, LanMdns } from './network/mdns.ts';
import { createNetProfileWatch, type NetworkProfile } from './network/network-profile.ts';
import { currentInterfaces, isLoopbackHost, pairingAddresses } from './network/subnets.ts';
import { Presence } from './watchdog/presence.ts';
import { KdsWatchdog, type WatchdogOptions } from './watchdog/watchdog.ts';

export interface KdsControllerOptions extends Omit<KdsServerOptions, 'presence' | 'watchdog'> {
  kitchen: WatchdogOptions['kitchen'];
  mdns: LanMdns | null;
}

export type ListenerError = 'kds_assets_missing' | 'port_in_use' | 'bind_failed';

export interface KdsStatus {
  /** The kitchen screens. The listener may also run for customers' tablets alone. */
  enabled: boolean;
  listening: boolean;
  port: number;
  bindHost: string;
  /** Where a new device is told to look for the till. */
  addresses: string[];
  connectionsSeen: number;
  /** The till has none of the addresses left at which its screens were paired. */
  addressChanged: boolean;
  error: ListenerError | null;
  startedAt: string | null;
}

interface Running {
  listener: KdsServer;
  port: number;
  advert: Advert | undefined;
}

/** Keeps the listener as the settings want it, and the watchdog with it. A till has one. */
export class KdsController {
  /** These two outlive every listener. */
  readonly presence: Presence;
  readonly watchdog: KdsWatchdog;
  private readonly options: KdsControllerOptions;
  private readonly netProfile = createNetProfileWatch();
  private running: Running | null = null;
  private error: ListenerError | null = null;
  private lastStart: { mono: number; wall: number } | null = null;
  private stopped = false;
  private queue: Promise<void> = Promise.resolve();

  constructor(options: KdsControllerOptions) {
    this.options = options;
    this.presence = new Presence(options.clocks.mono);
    this.watchdog = new KdsWatchdog({
      ...options,
      presence: this.presence,
      listenerState: () => ({
        startedAt: this.lastStart?.mono ?? null,
        unbound: this.error === 'port_in_use' || this.error === 'bind_failed',
      }),
    });
  }

  get listening(): boolean {
    return this.running !== null;
  }

  get advertised(): boolean {
    return this.running?.advert !== undefined;
  }

  /** The till's one responder, with which a secondary also looks for its hub. */
  get mdns(): LanMdns | null {
    return this.options.mdns;
  }

  get networkProfile(): NetworkProfile | null {
    return this.netProfile.current();
  }

  /** Opens, moves or closes the listener after the settings may have changed. Nothing else retries a failed bind. */
  async apply(): Promise<KdsStatus> {
    this.queue = this.queue
      .then(() => this.run())
      .catch((error) => this.options.log('kds apply failed', error));
    await this.queue;
    return this.status();
  }

  /** For good. */
  async stop(): Promise<void> {
    this.stopped = true;
    this.watchdog.stop();
    this.queue = this.queue.then(() => this.closeListener());
    await this.queue;
    await this.mdns?.destroy();
  }

  status(): KdsStatus {
    const { engine, config, bindHost, interfaces } = this.options;
    const { enabled, port, lastPairAddresses } = engine.getKdsSetting(config.tenantId);
    const addresses = isLoopbackHost(bindHost) ? [bindHost] : pairingAddresses(currentInterfaces(interfaces));
    const paired = lastPairAddresses ?? [];
    return {
      enabled: enabled && engine.getCafeSetting(config.tenantId).enabled,
      listening: this.listening,
      port: this.running?.port ?? port,
      bindHost,
      addresses,
      connectionsSeen: this.running?.listener.connectionsSeen() ?? 0,
      addressChanged: paired.length > 0 && !paired.some((address) => addresses.includes(address)),
      error: this.error,
      startedAt: this.lastStart && new Date(this.lastStart.wall).toISOString(),
    };
  }

  screenOnline(screenId: string): boolean {
    return this.listening && this.presence.wasHeardLately(screenId);
  }

  private async run(): Promise<void> {
    if (this.stopped) return;
    const { engine, config } = this.options;
    const { port } = engine.getKdsSetting(config.tenantId);
    if (!engine.kdsListenerWanted(config.tenantId)) {
      await this.closeListener();
      this.error = null;
    } else if (this.running?.port !== port) {
      await this.closeListener();
      if (!this.stopped) await this.startListener(port);
    }
    if (!this.stopped) this.applyToWatchdog();
  }

  /** Also without screens: what was routed to them before they were switched off must still come out. */
  private applyToWatchdog(): void {
    const { engine, config, log } = this.options;
    try {
      this.watchdog.pass();
    } catch (error) {
      log('kds watchdog pass failed', error);
    }
    if (engine.getCafeSetting(config.tenantId).enabled) this.watchdog.start();
    else this.watchdog.stop();
  }

  /** A listener that cannot be built counts as one that cannot bind, so that its tickets go to paper. */
  private async startListener(port: number): Promise<void> {
    const { clocks, mdns, log } = this.options;
    this.lastStart = { mono: clocks.mono(), wall: clocks.wall() };
    let listener: KdsServer | undefined;
    try {
      listener = createKdsServer({ ...this.options, presence: this.presence, watchdog: this.watchdog });
      await listener.listen(port);
    } catch (error) {
      this.error = (error as NodeJS.ErrnoException).code === 'EADDRINUSE' ? 'port_in_use' : 'bind_failed';
      if (this.error === 'bind_failed') log('kds listener bind failed', error);
      await listener?.close();
      return;
    }
    this.error = listener.assetsError;
    const advert = mdns?.advertise({ name: listener.localName, port, hubId: listener.hubId });
    this.running = { listener, port, advert };
    this.netProfile.start();
  }

  private async closeListener(): Promise<void> {
    const running = this.running;
    this.running = null;
    this.netProfile.stop();
    await running?.advert?.stop();
    await running?.listener.close();
  }
}
