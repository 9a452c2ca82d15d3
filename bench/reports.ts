import { availableParallelism } from 'node:os';
import { EXPORT_KINDS } from '@kavru/till-server/exports/export-files';
import { ROUTE_PERMISSIONS } from '@kavru/till-server/http/route-permissions';
import { CAFE_FILES } from '@kavru/till-server/reports/cafe/cafe-files';
import { MARGIN_CSV_FILES } from '@kavru/till-server/reports/margin-files';
import { RESTAURANT_FILES } from '@kavru/till-server/reports/restaurant/restaurant-files';
import { type BenchCafe, times } from './cafe.ts';
import { bareTransactionOf } from './counter.ts';
import { megabytes, type Named, printFigure, printWorst, seconds } from './figures.ts';
import type { Cafes } from './history.ts';
import { type Ask, type RunningTill, withTill } from './running-till.ts';
import { basket, saleOf, twinOf } from './shop.ts';

const OF_BARE_TRANSACTION = 100;

/** One after the other they take four minutes. So several tills read the one store, each with two cores. */
const TILLS = Math.max(1, Math.floor(availableParallelism() / 2));

const filesIn = (folder: string, kinds: readonly string[]) => kinds.map((kind) => `${folder}/${kind}.csv`);

/** The longest first, so that the tills finish together. */
const REPORTS = [
  'exports/archive.tar',
  'reports/cafe',
  'reports/restaurant',
  ...filesIn('reports/cafe', Object.keys(CAFE_FILES)),
  ...filesIn('exports', EXPORT_KINDS),
  'exports/sales.csv?format=xlsx',
  ...filesIn('reports/restaurant', Object.keys(RESTAURANT_FILES)),
  ...Object.keys(MARGIN_CSV_FILES).map((file) => `margin-reports/csv/${file}`),
  ...['margin', 'history', 'inventory', 'customers', 'discounts'].map((name) => `margin-reports/${name}`),
  ...['families', 'mobile-money', 'mobile-money.csv', 'daily'].map((name) => `reports/${name}`),
  ...['variance', 'waste', 'productions'].map((name) => `cafe/${name}`),
  'profit-and-loss',
  'expenses',
  'expenses-export.csv',
  'exports',
].map((path) => `/api/${path}`);

/** Each report and each export over the whole year, while a cashier asks for one quote after another. */
export async function measureReports({ old, young, firstDay }: Cafes): Promise<void> {
  refuseForgottenReports();
  const bareMs = timeOfBareSale(young);
  const waiting = [...REPORTS];
  const compared: Named[] = [];
  const workOff = async (till: RunningTill): Promise<number> => {
    const quote = () => till.ask('/api/quote', { lines: basket(old) });
    for (let warmUp = 0; warmUp < 20; warmUp += 1) await quote();
    for (let name = waiting.shift(); name; name = waiting.shift()) {
      const path = `${name}${name.includes('?') ? '&' : '?'}from=${firstDay}&to=${old.businessDate}`;
      const { longestMs, tookMs, bytes } = await waitsDuring(till.ask(path), quote);
      const remark = `${megabytes(bytes)} in ${seconds(tookMs)}`;
      compared.push({ name, ratio: longestMs / bareMs, subjectMs: longestMs, yardstickMs: bareMs, remark });
    }
    return till.peakMemory();
  };
  const peaks = await Promise.all(times(TILLS, () => withTill(old, workOff)));
  printWorst(compared, OF_BARE_TRANSACTION);
  printFigure('Peak memory of a till meanwhile', megabytes(Math.max(...peaks)));
}

export async function waitsDuring(work: ReturnType<Ask>, quote: () => Promise<unknown>) {
  const start = performance.now();
  let [isDone, longestMs] = [false, 0];
  const quoting = async () => {
    while (!isDone) {
      const askedAt = performance.now();
      await quote();
      longestMs = Math.max(longestMs, performance.now() - askedAt);
    }
  };
  const done = work.finally(() => {
    isDone = true;
  });
  const [answer] = await Promise.all([done, quoting()]);
  return { ...answer, longestMs, tookMs: performance.now() - start };
}

function timeOfBareSale(young: BenchCafe): number {
  const bare = bareTransactionOf(twinOf(young), saleOf);
  return times(601, () => bare.run().ms).sort((a, b) => a - b)[300]!;
}

/** Whatever takes the right to a report or an export is one. */
function refuseForgottenReports(): void {
  for (const [key, permission] of ROUTE_PERMISSIONS) {
    if (!key.startsWith('GET ') || !/^report\.|^data\.export$/.test(permission)) continue;
    const route = new RegExp(`^${key.slice(4).replace(/:\w+/g, '[^/]+')}$`);
    if (!REPORTS.some((path) => route.test(path)))
      throw new Error(`${key} is not among the measured reports`);
  }
}
