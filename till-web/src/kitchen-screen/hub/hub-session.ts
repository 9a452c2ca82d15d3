import { membersOf } from '@kavru/domain/json-values';
import { b64 } from '@kavru/domain/shop-network/base64url';
import { isLabelId, SEAL_COUNTER_MAX } from '@kavru/domain/shop-network/channel-labels';
import { channel } from './ciphers.ts';
import { errorOf, type HubAnswer, hubUnauthenticated, KdsApiError } from './hub-error.ts';
import { get, type HubRequest, positiveSeconds, post, type Send } from './hub-request.ts';
import { handshakeExchange, type SessionGrant, unsealed } from './key-exchanges.ts';
import type { ChannelCredential } from './screen-record.ts';

const SESSION_MAX_AGE_MS = 86_400_000;
/** The hub forgets its sessions when it restarts: one more handshake mends that. */
const ROUNDS = 2;

type SealedScreen = ChannelCredential & { screenId: string };

interface SealedSession extends SessionGrant {
  /** The channel key that it came from: a screen that has paired anew does not go on as its old self. */
  key: string;
  /** The last counter that was used. */
  n: number;
  openedAt: number;
}

/** The sealed road to the hub. All requests share one session, each with a counter of its own. */
export class HubSession {
  private readonly send: Send;
  private readonly now: () => number;
  private session: SealedSession | null = null;

  constructor(send: Send, now: () => number) {
    this.send = send;
    this.now = now;
  }

  forget(): void {
    this.session = null;
  }

  /** The hub's own answer, be it a refusal. */
  async request(screen: SealedScreen, { method, path, body }: HubRequest): Promise<HubAnswer> {
    const inner = JSON.stringify({ m: method, p: path, b: body });
    for (let round = 0; round < ROUNDS; round++) {
      const session = this.usable(screen) ?? (await this.handshake(screen));
      const n = ++session.n;
      const c = b64(channel.requestEnvelope(session, n).seal(inner));
      const answer = await this.send(post('s', { sid: session.sid, n, c }));
      if (answer.status === 200) return this.opened(session, n, answer.body);
      if (answer.status !== 401 || errorOf(answer).code !== 'session_unknown') throw unprovenRefusal(answer);
      this.drop(session);
    }
    throw new KdsApiError(0, 'network');
  }

  private usable({ key }: SealedScreen): SealedSession | null {
    const session = this.session;
    if (session?.key !== key) return null;
    const due = this.now() - session.openedAt >= SESSION_MAX_AGE_MS || session.n >= SEAL_COUNTER_MAX - 1;
    return due ? null : session;
  }

  private async handshake(screen: SealedScreen): Promise<SealedSession> {
    const hello = await this.send(get('hello'));
    const { hub, ch } = membersOf(hello.body);
    if (hello.status !== 200 || hub !== screen.hub || !isLabelId(ch)) throw hubUnauthenticated();

    const exchange = handshakeExchange(screen, ch);
    const answer = await this.send(post('hs', exchange.body));
    if (answer.status !== 200) {
      throw exchange.provesRevocation(answer.body) ? errorOf(answer) : unprovenRefusal(answer);
    }
    const grant = exchange.open(answer.body);
    if (!grant) throw hubUnauthenticated();
    this.session = { ...grant, key: screen.key, n: 0, openedAt: this.now() };
    return this.session;
  }

  private opened(session: SealedSession, n: number, answer: unknown): HubAnswer {
    const { s, b, r } = unsealed(channel.answerEnvelope(session, n), answer);
    if (membersOf(answer).n === n && typeof s === 'number')
      return { status: s, body: b, retryAfterS: positiveSeconds(r) };
    this.drop(session);
    throw hubUnauthenticated();
  }

  /** Another request may have opened a new one meanwhile. */
  private drop(session: SealedSession): void {
    if (this.session === session) this.session = null;
  }
}

/** Whatever has taken over the till's address may answer 401 to everything. That must not unpair the kitchen. */
function unprovenRefusal(answer: HubAnswer): KdsApiError {
  const error = errorOf(answer);
  return error.status === 401 && !error.conflict ? hubUnauthenticated() : error;
}
