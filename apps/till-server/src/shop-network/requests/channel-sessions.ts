import { randomBytes } from 'node:crypto';
import { isWholeNumber } from '@kavru/domain/json-values';
import type { SessionKeys } from '@kavru/domain/shop-network/channel-keys';
import { SEAL_COUNTER_MAX } from '@kavru/domain/shop-network/channel-labels';
import type { Clock } from '../clock.ts';

/** What a handshake leaves. It is never stored: a tablet whose session is gone shakes hands again. */
export interface Session extends SessionKeys {
  sid: string;
  screenId: string;
  /** The highest counter that was accepted. */
  max: number;
  /** The accepted counters within the window below it. */
  seen: Set<number>;
  lastUsed: number;
  used: boolean;
}

/** Lets a tablet take its pairing to another address of the same till, once. */
export interface MoveTicket {
  ticket: Uint8Array;
  /** Address and port. */
  dest: string;
  until: number;
}

const SESSIONS_PER_SCREEN = 4;
export const SESSIONS_MAX = 512;
const SESSION_IDLE_MS = 30 * 60_000;
/** So many requests of one session may overtake each other. */
const SESSION_WINDOW = 1024;
const MOVE_TICKET_MS = 60_000;

export class SessionStore {
  /** In the order of their last use. */
  private readonly sessions = new Map<string, Session>();
  private readonly tickets = new Map<string, MoveTicket>();
  private readonly mono: Clock;

  constructor(mono: Clock) {
    this.mono = mono;
  }

  get size(): number {
    return this.sessions.size;
  }

  create(screenId: string, { c2s, s2c }: SessionKeys): Session {
    for (const session of this.sessions.values()) {
      if (!this.isIdle(session)) break;
      this.sessions.delete(session.sid);
    }
    const own = this.sessionsOf(screenId);
    if (own.length >= SESSIONS_PER_SCREEN) this.evictOneOf(own);
    if (this.size >= SESSIONS_MAX) this.evictOneOf([...this.sessions.values()]);

    const sid = randomBytes(16).toString('base64url');
    const session = {
      sid,
      screenId,
      c2s,
      s2c,
      max: 0,
      seen: new Set<number>(),
      lastUsed: this.mono(),
      used: false,
    };
    this.sessions.set(sid, session);
    return session;
  }

  /** Looking at a session keeps it no longer alive: anybody may have overheard its id. */
  get(sid: unknown): Session | undefined {
    const session = typeof sid === 'string' ? this.sessions.get(sid) : undefined;
    if (!session || !this.isIdle(session)) return session;
    this.sessions.delete(session.sid);
    return undefined;
  }

  /** Whether no request with this counter has been opened yet. */
  fresh({ max, seen }: Session, n: unknown): n is number {
    return isWholeNumber(n, 1, SEAL_COUNTER_MAX - 1) && max - n < SESSION_WINDOW && !seen.has(n);
  }

  /** Only for a request that opened: a forged one must never move the window. */
  commit(session: Session, n: number): void {
    if (n > session.max) {
      session.max = n;
      for (const old of session.seen) if (n - old >= SESSION_WINDOW) session.seen.delete(old);
    }
    session.seen.add(n);
    session.used = true;
    session.lastUsed = this.mono();
    this.sessions.delete(session.sid);
    this.sessions.set(session.sid, session);
  }

  dropScreen(screenId: string): void {
    for (const { sid } of this.sessionsOf(screenId)) this.sessions.delete(sid);
    this.spendTicket(screenId);
  }

  /** Replaces the screen's earlier ticket. */
  issueTicket(screenId: string, dest: string): Uint8Array {
    const ticket = randomBytes(32);
    this.tickets.set(screenId, { ticket, dest, until: this.mono() + MOVE_TICKET_MS });
    if (this.tickets.size > SESSIONS_MAX) this.spendTicket(this.tickets.keys().next().value!);
    return ticket;
  }

  ticketOf(screenId: string): MoveTicket | undefined {
    const ticket = this.tickets.get(screenId);
    if (ticket && this.mono() > ticket.until) this.spendTicket(screenId);
    return this.tickets.get(screenId);
  }

  spendTicket(screenId: string): void {
    this.tickets.delete(screenId);
  }

  private sessionsOf(screenId: string): Session[] {
    return [...this.sessions.values()].filter((session) => session.screenId === screenId);
  }

  private isIdle({ lastUsed }: Session): boolean {
    return this.mono() - lastUsed > SESSION_IDLE_MS;
  }

  /** One that never carried a request goes before one that somebody works with. */
  private evictOneOf(sessions: readonly Session[]): void {
    this.sessions.delete((sessions.find(({ used }) => !used) ?? sessions[0]!).sid);
  }
}
