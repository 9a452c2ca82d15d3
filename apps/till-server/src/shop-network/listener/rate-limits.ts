import type { Clock } from '../clock.ts';
import { Lockouts, SingleBucket, TokenBuckets } from './token-buckets.ts';

export type Gate = { ok: true } | { ok: false; retryAfterS: number };

/** What slows down the guessing of codes and credentials, and a paired device that has run wild. */
export interface KdsLimits {
  /** Whether the address may try a pairing code. Asking costs it nothing. */
  pairGate(ip: string): Gate;
  pairFailed(ip: string): void;
  /** Counts a wrong credential or proof; one too many locks the address out. */
  authFailure(ip: string): Gate;
  lockedOut(ip: string): Gate;
  handshake(ip: string): Gate;
  screen(screenId: string): Gate;
  till(screenId: string): Gate;
}

// Each in one minute.
const KDS_PAIR_PER_IP_MIN = 5;
const KDS_PAIR_GLOBAL_MIN = 20;
const KDS_AUTH_FAILURES_MIN = 30;
const KDS_HANDSHAKE_PER_IP_MIN = 30;
const KDS_SCREEN_MIN = 240;
const KDS_TILL_SYNC_MIN = 120;

const KDS_LOCKOUT_MS = 60_000;
const PAIR_GLOBAL_WAIT_MS = 60_000 / KDS_PAIR_GLOBAL_MIN;

export function createKdsLimits(mono: Clock): KdsLimits {
  const pairFailures = new TokenBuckets(KDS_PAIR_PER_IP_MIN, mono);
  const allPairFailures = new SingleBucket(KDS_PAIR_GLOBAL_MIN, mono);
  const pairLockouts = new Lockouts(mono);
  const authFailures = new TokenBuckets(KDS_AUTH_FAILURES_MIN, mono);
  const authLockouts = new Lockouts(mono);
  const handshakes = new TokenBuckets(KDS_HANDSHAKE_PER_IP_MIN, mono);
  const screens = new TokenBuckets(KDS_SCREEN_MIN, mono);
  const tills = new TokenBuckets(KDS_TILL_SYNC_MIN, mono);

  return {
    pairGate(ip) {
      // Guessers who use up the common allowance hold back only themselves, never the tablet that comes next.
      const heldBack = !allPairFailures.available() && pairFailures.depleted(ip);
      return gateAfter(pairLockouts.leftMs(ip) || (heldBack ? PAIR_GLOBAL_WAIT_MS : 0));
    },
    pairFailed(ip) {
      allPairFailures.take();
      if (pairFailures.take(ip) > 0) pairLockouts.lock(ip, KDS_LOCKOUT_MS);
    },
    authFailure(ip) {
      if (authFailures.take(ip) === 0) return { ok: true };
      authLockouts.lock(ip, KDS_LOCKOUT_MS);
      return gateAfter(KDS_LOCKOUT_MS);
    },
    lockedOut: (ip) => gateAfter(authLockouts.leftMs(ip)),
    handshake: (ip) => gateAfter(handshakes.take(ip)),
    screen: (screenId) => gateAfter(screens.take(screenId)),
    till: (screenId) => gateAfter(tills.take(screenId)),
  };
}

function gateAfter(waitMs: number): Gate {
  return waitMs > 0 ? { ok: false, retryAfterS: Math.ceil(waitMs / 1000) } : { ok: true };
}
