import type { KitchenRoute, StationRoute } from '@kavru/checkout-engine/kitchen/routing/station-routes';
import type { KdsFallbackReason } from '@kavru/domain/cafe/kitchen-fallback';
import { type KitchenWatch, stationOutage, type WatchedTicket } from './unattended-tickets.ts';

type StationCondition = 'no_screen' | 'screen_offline' | 'both_offline' | 'unacked_active';

interface StationState {
  station: string;
  route: KitchenRoute;
  online: boolean;
  screens: number;
  conditions: StationCondition[];
  /** Nothing can be printed in place of its screens. */
  withoutPaper?: true;
  /** Tickets that are overdue and still only on the screen. */
  unackedActive: number;
}

export interface StationReportRow extends StationState {
  fallbacks10m: number;
  unackedFallbacks10m: number;
}

const FALLBACK_WINDOW_MS = 10 * 60_000;

/** What the watchdog last found at each station, for the people at the till. */
export class StationReport {
  private stations: StationState[] = ['cuisine', 'bar'].map((station) => ({
    station,
    route: 'printer',
    online: false,
    screens: 0,
    conditions: [],
    unackedActive: 0,
  }));
  private fallbacks: { at: number; station: string; reason: KdsFallbackReason }[] = [];

  noteFallback(at: number, station: string, reason: KdsFallbackReason): void {
    this.fallbacks.push({ at, station, reason });
  }

  update(routes: readonly StationRoute[], watch: KitchenWatch, keptOnScreen: readonly WatchedTicket[]): void {
    this.forgetOldFallbacks(watch.now);
    this.stations = routes.map(({ station, route }) => {
      const unackedActive = keptOnScreen.filter((ticket) => ticket.station === station).length;
      return {
        station,
        route,
        online: watch.isOnline(station),
        screens: watch.screensAt(station),
        conditions: conditionsOf({ station, route }, watch, unackedActive),
        ...(!watch.paperReachable(station) && { withoutPaper: true }),
        unackedActive,
      };
    });
  }

  rows(now: number): StationReportRow[] {
    this.forgetOldFallbacks(now);
    return this.stations.map((state) => {
      const fallbacks = this.fallbacks.filter(({ station }) => station === state.station);
      return {
        ...state,
        conditions: [...state.conditions],
        fallbacks10m: fallbacks.length,
        unackedFallbacks10m: fallbacks.filter(({ reason }) => reason === 'screen_unacked').length,
      };
    });
  }

  private forgetOldFallbacks(now: number): void {
    this.fallbacks = this.fallbacks.filter(({ at }) => now - at <= FALLBACK_WINDOW_MS);
  }
}

function conditionsOf(
  { station, route }: StationRoute,
  watch: KitchenWatch,
  overdue: number,
): StationCondition[] {
  if (!watch.displayOn || (route !== 'screen' && route !== 'both')) return [];
  const conditions: StationCondition[] = [];
  const outage = stationOutage(station, watch);
  if (outage === 'no_screen') conditions.push(outage);
  if (outage === 'screen_offline') conditions.push(route === 'both' ? 'both_offline' : outage);
  if (overdue > 0) conditions.push('unacked_active');
  return conditions;
}
