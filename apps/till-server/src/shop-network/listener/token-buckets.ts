import { MINUTE_MS } from '@kavru/domain/time/spans';
import type { Clock } from '../clock.ts';

// Their keys come from the network, so no table here grows without end, and making room takes constant time.

export const KDS_LIMIT_MAX_KEYS = 10_000;
const EVICTION_SCAN = 64;

/** Holds a minute's worth of tokens, and gains them back evenly. */
export class SingleBucket {
  private readonly capacity: number;
  private readonly mono: Clock;
  private tokens: number;
  private at: number;

  constructor(perMinute: number, mono: Clock) {
    this.capacity = perMinute;
    this.mono = mono;
    this.tokens = perMinute;
    this.at = mono();
  }

  /** 0 when there was a token; else the milliseconds until there is one. */
  take(): number {
    if (!this.available()) return Math.ceil(((1 - this.tokens) * MINUTE_MS) / this.capacity);
    this.tokens -= 1;
    return 0;
  }

  available(): boolean {
    return this.refill() >= 1;
  }

  full(): boolean {
    return this.refill() >= this.capacity;
  }

  private refill(): number {
    const now = this.mono();
    this.tokens = Math.min(this.capacity, this.tokens + ((now - this.at) * this.capacity) / MINUTE_MS);
    this.at = now;
    return this.tokens;
  }
}

/** A bucket for each key; a new one is full. */
export class TokenBuckets {
  private readonly buckets = new Map<string, SingleBucket>();
  private readonly newBucket: () => SingleBucket;

  constructor(perMinute: number, mono: Clock) {
    this.newBucket = () => new SingleBucket(perMinute, mono);
  }

  take(key: string): number {
    const bucket = this.buckets.get(key) ?? this.newBucket();
    putLast(this.buckets, key, bucket, (other) => other.full());
    return bucket.take();
  }

  /** Whether the key took a token that has not come back yet. */
  depleted(key: string): boolean {
    return this.buckets.get(key)?.full() === false;
  }
}

export class Lockouts {
  private readonly until = new Map<string, number>();
  private readonly mono: Clock;

  constructor(mono: Clock) {
    this.mono = mono;
  }

  lock(key: string, ms: number): void {
    const now = this.mono();
    putLast(this.until, key, now + ms, (until) => until <= now);
  }

  /** 0 for a key that is not locked. */
  leftMs(key: string): number {
    const left = (this.until.get(key) ?? Number.NEGATIVE_INFINITY) - this.mono();
    if (left <= 0) this.until.delete(key);
    return Math.max(0, left);
  }
}

/** Makes the key the newest. A full table gives up one of its oldest entries, if possible one that says nothing. */
function putLast<Value>(
  table: Map<string, Value>,
  key: string,
  value: Value,
  isIdle: (value: Value) => boolean,
): void {
  table.delete(key);
  if (table.size >= KDS_LIMIT_MAX_KEYS) table.delete(firstIdle(table, isIdle) ?? table.keys().next().value!);
  table.set(key, value);
}

function firstIdle<Value>(table: Map<string, Value>, isIdle: (value: Value) => boolean): string | null {
  let scanned = 0;
  for (const [key, value] of table) {
    if (isIdle(value)) return key;
    if (++scanned === EVICTION_SCAN) break;
  }
  return null;
}
