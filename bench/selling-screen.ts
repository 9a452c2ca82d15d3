import { withTransaction } from '@kavru/checkout-engine/store/transaction';
import { dismissOnboarding } from '@kavru/till-server/first-day/onboarding';
import { COOKIE } from '@kavru/till-server/http/session-cookie';
import { ROUTE_MODULES } from '@kavru/till-server/route-modules';
import { type Locator, openChromium, type Page } from '../tools/open-chromium.mjs';
import { serveShop } from './catalogue-requests.ts';
import { type Comparison, compare, OwnTime } from './comparison.ts';
import { type BenchShop, openShop } from './shop.ts';

const CATEGORIES = ['Boissons', 'Épicerie', 'Frais'];
/** A cheap tablet, against a developer's machine. */
const SLOWDOWN = 4;
/** Between two taps the screen finishes what the first one began. */
const PAUSE_MS = 300;
const ROUNDS = { rounds: 25, warmUp: 3 };

/**
 * Runs in the page: from the next click until the frame that follows it is painted. A task of ordinary priority would
 * often wait for the quote's answer and two more frames.
 */
const TIME_NEXT_TAP = `void (window.tapPainted = new Promise((painted) => addEventListener('click', () => {
  const start = performance.now();
  requestAnimationFrame(() => {
    scheduler.postTask(() => painted(performance.now() - start), { priority: 'user-blocking' });
  });
}, { capture: true, once: true })))`;

/** How long the selling screen takes to answer a finger in a shop of many products, against one of few. */
export async function compareTaps(
  many: number,
  few: number,
  staticDir: string,
): Promise<{ category: Comparison; tile: Comparison }> {
  const [large, small] = [await openScreen(many, staticDir), await openScreen(few, staticDir)];
  try {
    const category = await compare(large.tapCategory, small.tapCategory, ROUNDS);
    return { category, tile: await compare(large.tapTile, small.tapTile, ROUNDS) };
  } finally {
    await Promise.all([large.close(), small.close()]);
  }
}

async function openScreen(products: number, staticDir: string) {
  const shop = openShop(products);
  fileInCategories(shop);
  dismissOnboarding(shop.path, new Date().toISOString());
  const till = await serveShop(shop, { routes: ROUTE_MODULES, staticDir });
  const browser = await openChromium();
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 }, locale: 'fr' });
  await page.context().addCookies([{ name: COOKIE, value: shop.sessionId, url: till.url }]);
  await page.goto(till.url);
  const tile = page.locator('ul.grid button').first();
  await tile.waitFor();
  const processor = await page.context().newCDPSession(page);
  await processor.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN });

  let taps = 0;
  return {
    tapCategory: () =>
      timeTap(page, page.getByText(CATEGORIES[taps++ % CATEGORIES.length]!, { exact: true })),
    tapTile: () => timeTap(page, tile),
    async close() {
      await browser.close();
      await till.close();
    },
  };
}

function fileInCategories({ engine, db, tenantId, productIds }: BenchShop): void {
  const ids = CATEGORIES.map((name) => engine.ensureCategory(tenantId, name));
  withTransaction(db, () => {
    for (const [place, productId] of productIds.entries()) {
      db.run('UPDATE product SET category_id = ? WHERE product_id = ?', ids[place % ids.length]!, productId);
    }
  });
}

async function timeTap(page: Page, target: Locator): Promise<OwnTime> {
  await page.evaluate(TIME_NEXT_TAP);
  await target.click();
  const ms = await page.evaluate<number>('window.tapPainted');
  await page.waitForTimeout(PAUSE_MS);
  return new OwnTime(ms);
}
