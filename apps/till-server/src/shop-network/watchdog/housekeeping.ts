import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import type { Presence } from './presence.ts';

/** A till that was switched on for a few minutes has given no screen a chance to call. */
const KDS_IDLE_DAY_WARMUP_MS = 15 * 60_000;
/** So a clock that jumps from date to date cannot use up a screen's idle days. */
const KDS_IDLE_DAY_GAP_MS = 12 * 3_600_000;
const PURGE_EVERY_MS = 24 * 3_600_000;

export interface HousekeepingResult {
  /** Screens that nobody confirmed in time. */
  expired: string[];
  /** Screens that have been silent for too many days. */
  revoked: string[];
  /** Old events that were deleted; null when that was not due. */
  purged: number | null;
}

/** The instant of a pass, on both clocks. */
export interface Moment {
  now: number;
  wall: number;
}

/** The watchdog's slow work: it clears away what nobody uses any more. */
export class Housekeeping {
  private readonly engine: CheckoutEngine;
  private readonly device: { tenantId: string; deviceId: string };
  private readonly presence: Presence;
  private readonly startedAt: number;
  /** The business day, and from when a request counts as a contact on it. */
  private day: { date: string; since: number } | null = null;
  private countedAt = Number.NEGATIVE_INFINITY;
  private purgedAt = Number.NEGATIVE_INFINITY;
  private revocationDue = true;

  constructor(
    engine: CheckoutEngine,
    { tenantId, deviceId }: { tenantId: string; deviceId: string },
    presence: Presence,
    startedAt: number,
  ) {
    this.engine = engine;
    this.device = { tenantId, deviceId };
    this.presence = presence;
    this.startedAt = startedAt;
  }

  run(moment: Moment, cafeOn: boolean): HousekeepingResult {
    const expired = cafeOn ? this.expirePending(moment.wall) : [];
    const revoked = cafeOn ? this.revokeIdle(moment) : [];
    return { expired, revoked, purged: this.purgeEvents(moment) };
  }

  expirePending(wall: number): string[] {
    return this.forget(this.engine.expirePendingKdsScreens({ ...this.device, now: wall }));
  }

  private revokeIdle(moment: Moment): string[] {
    if (this.countIdleDay(moment)) this.revocationDue = true;
    if (!this.revocationDue) return [];
    const revoked = this.engine.autoRevokeIdleKdsScreens({ ...this.device, now: moment.wall });
    this.revocationDue = false;
    return this.forget(revoked);
  }

  /** Whether a screen gained an idle day. */
  private countIdleDay({ now, wall }: Moment): boolean {
    const { tenantId } = this.device;
    const date = this.engine.businessDateNow(tenantId, wall);
    if (this.day?.date !== date) this.day = { date, since: this.day ? now : this.startedAt };
    const { since } = this.day;

    const contacted = this.engine
      .listKdsScreens(tenantId)
      .screens.map(({ screenId }) => screenId)
      .filter((screenId) => (this.presence.entry(screenId)?.lastAnyAt ?? Number.NEGATIVE_INFINITY) >= since);
    const count =
      now - this.startedAt >= KDS_IDLE_DAY_WARMUP_MS && now - this.countedAt >= KDS_IDLE_DAY_GAP_MS;
    const { counted } = this.engine.noteKdsActivityDay({ tenantId, date, contacted, count });
    if (counted.length > 0) this.countedAt = now;
    return counted.length > 0;
  }

  private purgeEvents({ now, wall }: Moment): number | null {
    if (now - this.purgedAt < PURGE_EVERY_MS) return null;
    const purged = this.engine.purgeKdsEvents({ tenantId: this.device.tenantId, now: wall });
    this.purgedAt = now;
    return purged;
  }

  private forget(screenIds: string[]): string[] {
    for (const screenId of screenIds) this.presence.forget(screenId);
    return screenIds;
  }
}
