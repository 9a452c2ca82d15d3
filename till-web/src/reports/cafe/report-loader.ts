import { cafeReportsApi } from '../../api/calls/cafe-reports-api.ts';
import type { Period } from '../../api/periods.ts';
import type { CafeReport, RestaurantReport } from '../../api/records/reports.ts';

export type CafeSection = 'sales' | 'kitchen' | 'losses' | 'margins';

/** Serves one visit of the page: a report takes its time, and going from tab to tab must not ask for it again. */
export interface ReportLoader {
  cached: (period: Period, section: CafeSection) => CafeReport | undefined;
  load: (period: Period, section: CafeSection) => Promise<CafeReport>;
  /** The restaurant's report shows what is open now, so it is always asked for. The last one stands in meanwhile. */
  keptRestaurant: (period: Period) => RestaurantReport | undefined;
  loadRestaurant: (period: Period) => Promise<RestaurantReport>;
}

export function reportKey({ from, to }: Period, section: string): string {
  return `${from}|${to}|${section}`;
}

export function createReportLoader(): ReportLoader {
  const reports = new Map<string, CafeReport>();
  const requests = new Map<string, Promise<CafeReport>>();
  let restaurant: RestaurantReport | undefined;

  async function ask(period: Period, section: CafeSection, key: string): Promise<CafeReport> {
    try {
      const report = await cafeReportsApi.get(
        period,
        [section],
        section === 'sales' ? 'previous' : undefined,
      );
      reports.set(key, report);
      return report;
    } catch (error) {
      requests.delete(key);
      throw error;
    }
  }

  return {
    cached: (period, section) => reports.get(reportKey(period, section)),
    load(period, section) {
      const key = reportKey(period, section);
      const request = requests.get(key) ?? ask(period, section, key);
      requests.set(key, request);
      return request;
    },
    keptRestaurant: ({ from, to }) =>
      restaurant?.from === from && restaurant.to === to ? restaurant : undefined,
    async loadRestaurant(period) {
      restaurant = await cafeReportsApi.restaurant(period);
      return restaurant;
    },
  };
}
