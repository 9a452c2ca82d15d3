/*
 * Measures the requests that recur all day, in two ways. Posting is held against a bare
 * transaction of as many rows, and against the same posting in a café without a past. Reading is
 * compared between the old and the young café, first by calling the engine for the kitchen's feed,
 * then over HTTP with both tills running.
 */
import type { SaleRequest } from '@kavru/checkout-engine/basket/requests';
import { bareTransaction } from './bare-transaction.ts';
import { type BenchCafe, kitchenFeed, orderOf } from './cafe.ts';
import { compare } from './comparison.ts';
import { printRatio } from './figures.ts';
import type { Cafes } from './history.ts';
import { withTill } from './running-till.ts';
import { basket, saleOf, twinOf } from './shop.ts';

// What the counter and the kitchen ask all day.

const OF_BARE_TRANSACTION = 2;
export const OF_YOUNG_SHOP = 1.2;

/** So many sales fill the database's page cache. Until then each of them also pays for new memory. */
const FIRST_SALES = { warmUp: 300, rounds: 300 };

/**
 * Functions rather than finished requests, since each posting needs a new one.
 */
const POSTINGS = {
  'A sale of five lines': saleOf,
  'A café order of five lines with options and recipes, paid now': orderOf,
};

export async function measurePosting(young: BenchCafe): Promise<void> {
  for (const [name, requestOf] of Object.entries(POSTINGS)) {
    // Each kind of sale gets its own twin, so the sales of one do not weigh on the other.
    const cafe = twinOf(young);
    const post = () => cafe.engine.checkout(requestOf(cafe));
    // These come before the bare transaction is made, so its rows are taken from a café that has
    // already sold. `compare` then warms up both sides again.
    for (let sale = 0; sale < FIRST_SALES.warmUp; sale += 1) post();
    const bare = bareTransactionOf(cafe, requestOf);
    printRatio(name, await compare(post, bare.run, FIRST_SALES), OF_BARE_TRANSACTION, `${bare.rows} rows`);
  }
}

/** Of lines that were sold before: a product's first sale also begins its totals. */
export function bareTransactionOf(cafe: BenchCafe, requestOf: (cafe: BenchCafe) => SaleRequest) {
  const first = requestOf(cafe);
  cafe.engine.checkout(first);
  // A new request with the first one's lines: the sale is another one, but its products have been
  // sold before.
  return bareTransaction(cafe.db, () => cafe.engine.checkout({ ...requestOf(cafe), lines: first.lines }));
}

const ASKED_ALL_DAY = {
  'The open orders': '/api/cafe/orders?status=open',
  'The floor': '/api/restaurant/state',
  'The attention list': '/api/print-jobs',
  "The kitchen's totals and ready orders": '/api/cafe/kitchen',
};

export async function measureAsking({ old, young }: Cafes): Promise<void> {
  const feed = await compare(
    () => kitchenFeed(old),
    () => kitchenFeed(young),
  );
  printRatio("The kitchen's feed, all cards", feed, OF_YOUNG_SHOP);
  // One less than the present cursor, so that the feed has the latest change to tell. A cursor of
  // 80 asks for what came after 79.
  const [oldCursor, youngCursor] = [old, young].map((cafe) => kitchenFeed(cafe).cursor - 1);
  const changes = await compare(
    () => kitchenFeed(old, oldCursor),
    () => kitchenFeed(young, youngCursor),
  );
  printRatio("The kitchen's feed, one change", changes, OF_YOUNG_SHOP);

  // Nested, so that both tills are up for the whole comparison and can take turns.
  await withTill(old, (oldTill) =>
    withTill(young, async (youngTill) => {
      const print = async (name: string, path: string, body?: object) => {
        const asked = await compare(
          () => oldTill.ask(path, body),
          () => youngTill.ask(path, body),
        );
        printRatio(name, asked, OF_YOUNG_SHOP);
      };
      // The basket is drawn once, so both tills quote the same lines in every round.
      await print('A quote', '/api/quote', { lines: basket(old) });
      for (const [name, path] of Object.entries(ASKED_ALL_DAY)) await print(name, path);
      await print('Finding a ticket', '/api/sales?q=T-42');
    }),
  );
}

/** It leaves both cafés a long day, so it comes after whatever reads that day. */
export async function measureSelling({ old, young }: Cafes): Promise<void> {
  for (const [name, requestOf] of Object.entries(POSTINGS)) {
    // Makes the work for one café. The request is built inside it, so its making counts on both
    // sides.
    const post = (cafe: BenchCafe) => () => cafe.engine.checkout(requestOf(cafe));
    printRatio(name, await compare(post(old), post(young), FIRST_SALES), OF_YOUNG_SHOP);
  }
}
