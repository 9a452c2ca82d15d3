import type { Clock } from '../clock.ts';

const KDS_ONLINE_MS = 15_000;
/** For so long after its last request a credential belongs to the address that used it. */
const KDS_STICKY_MS = 60_000;

export interface PresentScreen {
  screenId: string;
  kind: string;
  stations: readonly string[];
}

export interface PresenceEntry {
  /** Empty when it is not known. */
  ip: string;
  lastAnyAt: number;
  /** When it last fetched its cards while somebody could see them. */
  lastFeedAt: number | null;
}

/** The kitchen screens among these that show the station. */
export function screensOfStation<Screen extends PresentScreen>(
  station: string,
  screens: readonly Screen[],
): Screen[] {
  return screens.filter(({ kind, stations }) => kind === 'kitchen' && stations.includes(station));
}

/** Which paired devices were heard lately, and from where. All instants are those of the monotonic clock. */
export class Presence {
  private readonly screens = new Map<string, PresenceEntry>();
  private readonly stations = new Map<string, { lastFeedAt: number; onlineSince: number; shownAt: number }>();
  private readonly mono: Clock;

  constructor(mono: Clock) {
    this.mono = mono;
  }

  recordRequest({ screenId }: PresentScreen, ip: string): void {
    this.screens.set(screenId, {
      lastFeedAt: null,
      ...this.screens.get(screenId),
      ip,
      lastAnyAt: this.mono(),
    });
  }

  recordVisibleFeed({ screenId, kind, stations }: PresentScreen): void {
    if (kind !== 'kitchen') return;
    const now = this.mono();
    this.screens.set(screenId, { ip: '', lastAnyAt: now, ...this.screens.get(screenId), lastFeedAt: now });
    for (const station of stations) {
      const before = this.stations.get(station);
      const onlineSince = before && this.isRecent(before.lastFeedAt) ? before.onlineSince : now;
      // Whoever asks again has got the last answer.
      this.stations.set(station, { lastFeedAt: now, onlineSince, shownAt: before?.lastFeedAt ?? now });
    }
  }

  /** Refuses a credential that is at work at another address: one of the two has copied it. */
  stickyCheck(screenId: string, ip: string): { ok: true } | { ok: false; currentIp: string } {
    const entry = this.screens.get(screenId);
    if (!entry?.ip || entry.ip === ip || this.mono() - entry.lastAnyAt > KDS_STICKY_MS) return { ok: true };
    return { ok: false, currentIp: entry.ip };
  }

  /** Whether a cook can see the station's cards on one of these screens. A page in the background does not count. */
  isOnline(station: string, screens: readonly PresentScreen[]): boolean {
    return screensOfStation(station, screens).some(({ screenId }) =>
      this.isRecent(this.screens.get(screenId)?.lastFeedAt),
    );
  }

  /** Whether the device asked for anything just now, seen or not. */
  wasHeardLately(screenId: string): boolean {
    return this.isRecent(this.screens.get(screenId)?.lastAnyAt);
  }

  /** Whether a paired device asked for anything from this address since the till started. */
  wasHeardAt(ip: string): boolean {
    return [...this.screens.values()].some((entry) => entry.ip === ip);
  }

  /** When a screen last showed the station for certain; long ago if none ever did. */
  shownAt(station: string): number {
    return this.stations.get(station)?.shownAt ?? Number.NEGATIVE_INFINITY;
  }

  /** Since when the station has been shown without a gap. */
  onlineSince(station: string): number | null {
    return this.stations.get(station)?.onlineSince ?? null;
  }

  entry(screenId: string): Readonly<PresenceEntry> | undefined {
    return this.screens.get(screenId);
  }

  forget(screenId: string): void {
    this.screens.delete(screenId);
  }

  private isRecent(at: number | null | undefined): boolean {
    return typeof at === 'number' && this.mono() - at <= KDS_ONLINE_MS;
  }
}
