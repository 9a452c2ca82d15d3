import { type Comparison, compare } from './comparison.ts';
import { OF_YOUNG_SHOP } from './counter.ts';
import { count, printRatio, printWorst } from './figures.ts';
import type { Cafes } from './history.ts';
import { pageAddresses, requestsOfPages } from './page-requests.ts';
import { type Ask, type RunningTill, startTill } from './running-till.ts';

/**
 * A request of half a millisecond is easily a fifth slower for a moment, in one process and not in the other. So all
 * requests are gone through several times, and of each the middle pass counts.
 */
const PASSES = 7;
/** In a pass each request is repeated for about so long, within these bounds. */
const MEASURED_MS = 60;
const [FEWEST_ROUNDS, MOST_ROUNDS] = [4, 60];

const WARM_UP = 2000;

/** What these first requests show of the past, of which a shop without sales has nothing. */
const SHOWS_MORE: Record<string, string> = {
  '/api/margin-reports/margin': 'every line sold in the last 30 days',
  '/api/reports/cafe': 'the whole of the same weekday last week beside today',
};

export async function measurePages(cafes: Cafes): Promise<void> {
  const tills = await Promise.all([startTill(cafes.old), startTill(cafes.monthOld), startTill(cafes.young)]);
  try {
    const requests = await requestsOfPages(tills[2].url, cafes.young.sessionId);
    const [old, monthOld, young] = await Promise.all([
      asBrowser(tills[0]),
      asBrowser(tills[1]),
      asBrowser(tills[2]),
    ]);
    const paths = [...requests.keys()];
    const compared = (await compareRequests(paths, old, young)).map((comparison, place) => {
      const path = paths[place]!;
      return { name: `${requests.get(path)}  ${addressOf(path)}`, path, ...comparison };
    });
    console.log(`  ${pageAddresses().length} pages, the dashboard among them, make ${paths.length} requests`);
    printWorst(compared, OF_YOUNG_SHOP);

    const over = compared.filter(({ ratio }) => ratio > OF_YOUNG_SHOP).sort((a, b) => b.ratio - a.ratio);
    if (over.length > 0) await explain(over, { old, monthOld, young });
  } finally {
    await Promise.all(tills.map((till) => till.stop()));
  }
}

/** A browser that has read the catalogue asks what changed since that reading, which each till counts for itself. */
async function asBrowser({ ask }: RunningTill): Promise<Ask> {
  // So that the three processes are equally warm, although one of them is seldom asked.
  for (let request = 0; request < WARM_UP; request += 1) await ask('/api/shift');
  const version = /"version":"?([^",]+)/.exec((await ask('/api/catalogue')).beginning)![1]!;
  return (path) => ask(path.replace(/(?<=^\/api\/catalogue\?.*since=)[^&]*/, encodeURIComponent(version)));
}

const addressOf = (path: string): string => path.split('?')[0]!;

/** In the order of the paths. */
async function compareRequests(paths: string[], subject: Ask, yardstick: Ask): Promise<Comparison[]> {
  const passes = paths.map((): Comparison[] => []);
  // One pass more: the first compiles the code, and does not count.
  for (let pass = 0; pass <= PASSES; pass += 1) {
    for (const [place, path] of paths.entries()) {
      const comparison = await compareRequest(path, subject, yardstick);
      if (pass > 0) passes[place]!.push(comparison);
    }
  }
  return passes.map((ofPath) => ofPath.sort((a, b) => a.ratio - b.ratio)[Math.floor(PASSES / 2)]!);
}

async function compareRequest(path: string, subject: Ask, yardstick: Ask): Promise<Comparison> {
  await yardstick(path);
  const start = performance.now();
  await subject(path);
  const fitting = 2 * Math.round(MEASURED_MS / 2 / (performance.now() - start));
  const rounds = Math.max(FEWEST_ROUNDS, Math.min(MOST_ROUNDS, fitting));
  return compare(
    () => subject(path),
    () => yardstick(path),
    { rounds, warmUp: 0 },
  );
}

/** A month's figures take longer than none, however well they are read. Whether they grow with the years shows here. */
async function explain(
  over: { name: string; path: string }[],
  { old, monthOld, young }: Record<'old' | 'monthOld' | 'young', Ask>,
): Promise<void> {
  console.log(
    '  Those over it, against a café that has only the last month, which is all that a page shows:',
  );
  const paths = over.map(({ path }) => path);
  // The other two have answered these all along.
  await compareRequests(paths, monthOld, young);
  const compared = await compareRequests(paths, old, monthOld);
  for (const [place, { name, path }] of over.entries()) {
    const [full, empty] = [await old(path), await young(path)];
    const shown = SHOWS_MORE[addressOf(path)];
    const why = shown ? `It shows ${shown}` : 'No reason is known';
    const sizes = `${count(full.bytes)} bytes, and ${count(empty.bytes)} without sales`;
    printRatio(name, compared[place]!, undefined, `${why}: ${sizes}`);
  }
}
