import { loadavg } from 'node:os';
import { WEB } from './built.ts';
import { measureCatalogue } from './catalogue-requests.ts';
import { measureChores } from './chores.ts';
import { measureAsking, measurePosting, measureSelling } from './counter.ts';
import { measureEvening } from './evening.ts';
import { count, missed, printRatio } from './figures.ts';
import { measureFirstLoads } from './first-load.ts';
import { type Cafes, openCafes, openYoungCafe, PAST_SALES } from './history.ts';
import { measurePages } from './pages.ts';
import { measureReports } from './reports.ts';
import { compareTaps } from './selling-screen.ts';

// What the till takes, as ratios of one run. `npm run bench` prints them all, `npm run bench -- pages reports` only
// these groups. No figure fails anything. With BENCH_ALL=1, the long lists are printed whole.

const SMALL_SHELF = 50;
const FULL_SHELF = 5000;

const PAST = `${count(PAST_SALES)} sales`;

/** In the order in which they run: the last ones add to the old café's day. */
const GROUPS: Record<string, [title: string, measure: () => unknown]> = {
  load: ['First load, compressed', measureFirstLoads],
  taps: [`Painting a tap with ${count(FULL_SHELF)} products, against ${SMALL_SHELF}`, measureTaps],
  catalogue: ['A large catalogue', measureCatalogue],
  evening: ['A restaurant late in the evening', () => measureEvening(openYoungCafe())],
  posting: ['Against a bare transaction of as many rows', () => measurePosting(openYoungCafe())],
  asking: [`Asked all day: after ${PAST}, against none`, () => measureAsking(cafes())],
  pages: [`What the pages ask first: after ${PAST}, against none`, () => measurePages(cafes())],
  reports: [
    `The longest wait of a quote during a report over ${PAST}, against a bare transaction`,
    () => measureReports(cafes()),
  ],
  selling: [`Posting: after ${PAST}, against none`, () => measureSelling(cafes())],
  chores: [`Now and then, after ${PAST}`, () => measureChores(cafes())],
};

let opened: Cafes | undefined;

function cafes(): Cafes {
  if (!opened) console.log('  (a year of trade is written first, which takes a minute or two)');
  opened ??= openCafes();
  return opened;
}

async function measureTaps(): Promise<void> {
  const { category, tile } = await compareTaps(FULL_SHELF, SMALL_SHELF, WEB);
  printRatio('A category', category, 1.5);
  printRatio('A tile', tile, 1.5);
}

const asked = process.argv.slice(2);
if (asked.some((name) => !Object.hasOwn(GROUPS, name))) {
  console.error(`The groups are: ${Object.keys(GROUPS).join(', ')}.`);
  process.exit(2);
}
// An interrupted run deletes its files too.
process.once('SIGINT', () => process.exit(130));
for (const [name, [title, measure]] of Object.entries(GROUPS)) {
  if (asked.length > 0 && !asked.includes(name)) continue;
  console.log(`\n${name}: ${title}`);
  await measure();
}
const took = `${Math.round(process.uptime())} s, at a load average of ${loadavg()[1]!.toFixed(1)}`;
console.log(`\n${missed.length} over their target. It took ${took}.`);
