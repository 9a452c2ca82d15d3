import { type Comparison, compare } from './comparison.ts';
import { OF_YOUNG_SHOP } from './counter.ts';
import { count, type Named, printWorst } from './figures.ts';
import type { Cafes } from './history.ts';
import { pageAddresses, requestsOfPages } from './page-requests.ts';
import { type Ask, type RunningTill, startTill } from './running-till.ts';

/** Each request is repeated for about so long, within these bounds. */
const MEASURED_MS = 400;
const [FEWEST_ROUNDS, MOST_ROUNDS] = [9, 100];

const WARM_UP = 2000;

export async function measurePages(cafes: Cafes): Promise<void> {
  const tills = await Promise.all([startTill(cafes.old), startTill(cafes.monthOld), startTill(cafes.young)]);
  try {
    const requests = await requestsOfPages(tills[2].url, cafes.young.sessionId);
    const [old, monthOld, young] = await Promise.all([
      asBrowser(tills[0]),
      asBrowser(tills[1]),
      asBrowser(tills[2]),
    ]);
    const compared: Named[] = [];
    for (const [path, page] of requests) {
      const comparison = await compareRequest(path, old, young);
      const remark = comparison.ratio > OF_YOUNG_SHOP ? await explain(path, old, monthOld, young) : '';
      compared.push({ name: `${page}  ${path.split('?')[0]}`, ...comparison, remark });
    }
    console.log(
      `  ${pageAddresses().length} pages, the dashboard among them, make ${requests.size} requests`,
    );
    printWorst(compared, OF_YOUNG_SHOP);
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

async function compareRequest(path: string, subject: Ask, yardstick: Ask): Promise<Comparison> {
  await Promise.all([subject(path), yardstick(path)]);
  const start = performance.now();
  await subject(path);
  const fitting = Math.round(MEASURED_MS / (performance.now() - start));
  const rounds = Math.max(FEWEST_ROUNDS, Math.min(MOST_ROUNDS, fitting));
  return compare(
    () => subject(path),
    () => yardstick(path),
    { rounds, warmUp: Math.floor(rounds / 4) },
  );
}

/** A month's figures take longer than none, however well they are read. Whether they grow with the years shows here. */
async function explain(path: string, old: Ask, monthOld: Ask, young: Ask): Promise<string> {
  await compareRequest(path, monthOld, young);
  const { ratio } = await compareRequest(path, old, monthOld);
  const [full, empty] = [await old(path), await young(path)];
  return `${count(full.bytes)} / ${count(empty.bytes)} bytes; ${ratio.toFixed(2)} × a café one month old`;
}
