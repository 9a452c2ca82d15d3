import { bareTransaction } from './bare-transaction.ts';
import { openCatalogue } from './catalogue-requests.ts';
import { type Comparison, compare } from './comparison.ts';
import { firstLoad, WEB } from './first-load.ts';
import { sellForDays } from './history.ts';
import { compareTaps } from './selling-screen.ts';
import { type BenchShop, barcodeOf, basket, openShop, saleOf } from './shop.ts';

// What the till takes, as ratios that hold on any machine. `npm run bench` prints them; no figure fails anything.

const PRODUCTS = 200;
const SALES_PER_DAY = 200;
const DAYS = 1000;
/** So many sales fill the database's page cache. Until then each of them also pays for new memory. */
const FIRST_SALES = 600;

const SMALL_CATALOGUE = 1000;
const LARGE_CATALOGUE = 20_000;

const SMALL_SHELF = 50;
const FULL_SHELF = 5000;

interface Figure {
  measured: string;
  target: string;
  'on this machine': string;
}

const figures: Record<string, Figure> = {};

function addRatio(name: string, { ratio, subjectMs, yardstickMs }: Comparison, target?: number): void {
  figures[name] = {
    measured: `${ratio.toFixed(2)} ×`,
    target: target === undefined ? '' : `at most ${target} ×`,
    'on this machine': `${subjectMs.toFixed(2)} ms / ${yardstickMs.toFixed(2)} ms`,
  };
}

function addSize(name: string, bytes: number, targetKb: number): void {
  const measured = `${Math.round(bytes / 1000)} kB`;
  figures[name] = { measured, target: `at most ${targetKb} kB`, 'on this machine': '' };
}

async function measureHistory(): Promise<void> {
  const young = sellForDays(openShop(PRODUCTS), SALES_PER_DAY, 0);
  const old = sellForDays(openShop(PRODUCTS), SALES_PER_DAY, DAYS);
  const against = async (work: (shop: BenchShop) => unknown, warmUp?: number): Promise<Comparison> =>
    compare(
      () => work(old),
      () => work(young),
      { warmUp },
    );
  const sell = (shop: BenchShop) => shop.engine.checkout(saleOf(shop));
  const years = `with ${(SALES_PER_DAY * DAYS).toLocaleString('en')} sales before, against none`;

  // The report first: what is sold in the other measurements makes the day longer.
  const report = await against((shop) => shop.engine.dailyReport(shop.tenantId, shop.businessDate));
  const posting = await against(sell, FIRST_SALES);
  addRatio(
    'Posting a sale of 5 lines, against a bare transaction',
    await compare(() => sell(young), bareTransaction(young)),
    3,
  );
  addRatio(`Posting a sale ${years}`, posting, 1.2);
  addRatio(`Quoting a basket ${years}`, await against(quote), 1.2);
  addRatio(`The day's report ${years}`, report, 1.2);
  addRatio(`Finding a ticket ${years}`, await against(findTicket), 1.2);
}

function quote(shop: BenchShop): void {
  const { engine, tenantId, device, businessDate, staffId } = shop;
  engine.quote(tenantId, basket(shop), null, { deviceId: device.deviceId, businessDate, staffId });
}

function findTicket({ engine, tenantId }: BenchShop): void {
  engine.listRecentSales(tenantId, { search: 'T-42' });
}

async function measureCatalogue(): Promise<void> {
  const shops = [openShop(LARGE_CATALOGUE), openShop(SMALL_CATALOGUE)] as const;
  const [large, small] = await Promise.all([openCatalogue(shops[0]), openCatalogue(shops[1])]);
  const counts = `${LARGE_CATALOGUE.toLocaleString('en')} products, against ${SMALL_CATALOGUE.toLocaleString('en')}`;

  const whole = await compare(
    () => large.get('/api/catalogue'),
    () => small.get('/api/catalogue'),
    { rounds: 20, warmUp: 3 },
  );
  const perProduct = { ...whole, ratio: (whole.ratio * SMALL_CATALOGUE) / LARGE_CATALOGUE };
  addRatio(`The catalogue, for each of ${counts}`, perProduct);
  const scan = `/api/scan?code=${barcodeOf(SMALL_CATALOGUE - 1)}`;
  addRatio(
    `A scan among ${counts}`,
    await compare(
      () => large.get(scan),
      () => small.get(scan),
    ),
  );
  await Promise.all([large.close(), small.close()]);
}

async function measureSellingScreen(): Promise<void> {
  const { category, tile } = await compareTaps(FULL_SHELF, SMALL_SHELF, WEB);
  const counts = `${FULL_SHELF.toLocaleString('en')} products, against ${SMALL_SHELF}`;
  addRatio(`Painting a tap on a category with ${counts}`, category, 1.5);
  addRatio(`Painting a tap on a tile with ${counts}`, tile, 1.5);
}

// An interrupted run deletes its files too.
process.once('SIGINT', () => process.exit(130));
console.error(
  `Selling ${(SALES_PER_DAY * DAYS).toLocaleString('en')} times first. That takes a minute or two.`,
);
await measureHistory();
await measureCatalogue();
await measureSellingScreen();
const { french, translated } = firstLoad();
addSize('First load of the selling screen', french, 180);
addSize('The same in another language', translated, 200);
console.table(figures);
