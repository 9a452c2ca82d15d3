import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import { messageOf } from '@kavru/domain/error-text';
import type { NotifyTransport } from './transports.ts';

const PASS_INTERVAL_MS = 5000;
const PURGE_INTERVAL_MS = 60_000;

export interface NotifyOptions {
  engine: CheckoutEngine;
  tenantId: string;
  transport: NotifyTransport;
  recordError(where: string, error: unknown): void;
  now?: () => number;
}

export interface PassCounts {
  sent: number;
  failed: number;
}

/** Tells customers that their order is ready, and has their numbers forgotten when that is done. */
export class NotifyDispatcher {
  private readonly options: NotifyOptions;
  private timer: NodeJS.Timeout | undefined;
  private inFlight: Promise<PassCounts> | undefined;
  private purgedAt = Number.NEGATIVE_INFINITY;

  constructor(options: NotifyOptions) {
    this.options = options;
  }

  get transportName(): string {
    return this.options.transport.name;
  }

  start(): void {
    this.timer ??= setInterval(() => this.pass(), PASS_INTERVAL_MS).unref();
  }

  /** Resolves when the pass in flight has recorded its outcomes, so the database may close. */
  async stop(): Promise<void> {
    clearInterval(this.timer);
    this.timer = undefined;
    await this.inFlight;
  }

  /** Sends what is due. Whoever asks while a pass runs gets that one. It never rejects. */
  pass(): Promise<PassCounts> {
    this.inFlight ??= this.sendDue().finally(() => {
      this.inFlight = undefined;
    });
    return this.inFlight;
  }

  private async sendDue(): Promise<PassCounts> {
    const { engine, tenantId, recordError } = this.options;
    const counts = { sent: 0, failed: 0 };
    try {
      if (!engine.getCafeSetting(tenantId).enabled) return counts;
      const now = this.now();
      // Also after the clock was set back.
      if (Math.abs(now - this.purgedAt) >= PURGE_INTERVAL_MS) {
        this.purgedAt = now;
        engine.purgeNotifyData({ tenantId, now });
      }
      for (const { notificationId } of engine.dueNotifications({ tenantId, now })) {
        const message = engine.notificationToSend(notificationId);
        if (message) counts[await this.send({ notificationId, ...message })] += 1;
      }
    } catch (error) {
      recordError('notify dispatcher', error);
    }
    return counts;
  }

  private async send(message: Parameters<NotifyTransport['send']>[0]): Promise<keyof PassCounts> {
    const { engine, transport } = this.options;
    let error: string | undefined;
    try {
      await transport.send(message);
    } catch (failure) {
      error = messageOf(failure);
    }
    const ok = error === undefined;
    const { notificationId } = message;
    engine.recordNotificationResult({
      notificationId,
      ok,
      error,
      transport: transport.name,
      now: this.now(),
    });
    return ok ? 'sent' : 'failed';
  }

  private now(): number {
    return this.options.now?.() ?? Date.now();
  }
}
