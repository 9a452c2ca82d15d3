import { membersOf } from '@kavru/domain/json-values';
import { isLabelId } from '@kavru/domain/shop-network/channel-labels';
import { errorOf, type HubAnswer, KdsApiError } from './hub-error.ts';
import {
  accepted,
  get,
  type HubRequest,
  plainRequests,
  post,
  type Send,
  type SendOptions,
} from './hub-request.ts';
import { HubSession } from './hub-session.ts';
import { upgradeExchange } from './key-exchanges.ts';
import type { ChannelCredential, KdsScreenRecord } from './screen-record.ts';

const UPGRADE_MIN_INTERVAL_MS = 60_000;

export interface ConnectionOptions extends SendOptions {
  /** Read anew for every request. */
  screen?(): KdsScreenRecord | null;
  /** Only without `screen`, and then never upgraded. */
  token?(): string | null;
  /** An old screen has got its key: store it, and drop the token. */
  onSecured?(credential: ChannelCredential): void;
  onUnpaired?(error: KdsApiError): void;
  /** Monotonic milliseconds. */
  now?(): number;
}

/** Anybody may have said it, so nothing in it is certain to be there. */
export interface Hello {
  app?: string;
  api?: number;
  hub?: string;
  addr?: string;
  ch?: string;
  brand?: string;
}

/** Sends the requests of a paired screen by the best credential that it has. */
export class HubConnection {
  readonly send: Send;
  readonly session: HubSession;
  private readonly options: ConnectionOptions;
  private readonly now: () => number;
  private hubId: string | undefined;
  private heardAt: number;
  private upgrade: Promise<ChannelCredential | null> | null = null;
  private upgradeStartedAt = Number.NEGATIVE_INFINITY;

  constructor(options: ConnectionOptions) {
    this.options = options;
    this.now = options.now ?? (() => performance.now());
    this.heardAt = this.now();
    this.send = plainRequests(options);
    this.session = new HubSession(this.send, this.now);
  }

  silentForMs(): number {
    return this.now() - this.heardAt;
  }

  async hello(): Promise<Hello> {
    const { hub, brand, ...rest } = membersOf(accepted(await this.send(get('hello'))));
    if (isLabelId(hub)) this.hubId = hub;
    return { ...rest, ...(isLabelId(hub) && { hub }), ...(typeof brand === 'string' && { brand }) };
  }

  async request(request: HubRequest): Promise<unknown> {
    try {
      return accepted(await this.authenticated(request));
    } catch (error) {
      if (error instanceof KdsApiError && error.unpaired) this.options.onUnpaired?.(error);
      throw error;
    }
  }

  private async authenticated(request: HubRequest): Promise<HubAnswer> {
    const { screen, token } = this.options;
    const record = screen?.();
    const bearer = screen ? !record?.key && record?.token : token?.();
    // Read again after a failed upgrade: another request's may have succeeded.
    const sealed = record && bearer ? ((await this.upgraded(bearer, record.hub)) ?? screen?.()) : record;

    if (record && sealed?.key && sealed.hub) {
      const answer = await this.session.request(
        { screenId: record.screenId, key: sealed.key, hub: sealed.hub },
        request,
      );
      this.heardAt = this.now();
      return answer;
    }
    if (!bearer) throw new KdsApiError(401, 'screen_unauthorized');
    const answer = await this.send(request, bearer);
    if (answer.status >= 200 && answer.status < 300) this.heardAt = this.now();
    return answer;
  }

  /** One attempt at a time, and at most one a minute. */
  private async upgraded(token: string, knownHub: string | undefined): Promise<ChannelCredential | null> {
    if (!this.upgrade && this.now() - this.upgradeStartedAt >= UPGRADE_MIN_INTERVAL_MS) {
      this.upgradeStartedAt = this.now();
      this.upgrade = this.tryUpgrade(token, knownHub).finally(() => {
        this.upgrade = null;
      });
    }
    return this.upgrade;
  }

  /** Where it cannot be done now, the screen goes on with its token. */
  private async tryUpgrade(token: string, knownHub: string | undefined): Promise<ChannelCredential | null> {
    const hub = knownHub ?? this.hubId ?? (await this.hello().catch(() => null))?.hub;
    if (!hub) return null;
    const exchange = upgradeExchange(token, hub);
    const answer = await this.send(post('upgrade', exchange.body), token).catch(() => null);
    if (answer?.status === 401) throw errorOf(answer);
    const credential = answer?.status === 200 ? exchange.open(answer.body) : null;
    if (credential) this.options.onSecured?.(credential);
    return credential;
  }
}
