import { readFileSync } from 'node:fs';
import { COOKIE } from '@kavru/till-server/http/session-cookie';
import { openChromium, type Page } from '../tools/open-chromium.mjs';
import { PAGE_TABLE } from './built.ts';

// No list of requests is kept. The pages are those of the browser's own table, and each is opened in Chromium to see
// what it asks: a new page, or a new request of an old one, is measured without anybody thinking of it.

/** The till only passes it on, and the benchmark has no cloud. */
const ASKS_THE_CLOUD = '/api/multi';
/** A page that has asked nothing for so long has what it needs. */
const QUIET_MS = 250;

export function pageAddresses(): string[] {
  const table = /const ROUTES\b.*?^\]\)/ms.exec(readFileSync(PAGE_TABLE, 'utf8'))?.[0] ?? '';
  const addresses = [...table.matchAll(/\[\s*'(\/[^']*)'/g)].map(([, address]) => address!);
  if (addresses[0] !== '/') throw new Error(`the pages were not found in ${PAGE_TABLE}`);
  return addresses;
}

/** Each request that a page makes when it opens, with the first page that made it. */
export async function requestsOfPages(url: string, sessionId: string): Promise<Map<string, string>> {
  const browser = await openChromium();
  try {
    const page = await browser.newPage({ viewport: { width: 1280, height: 800 }, locale: 'fr' });
    await page.context().addCookies([{ name: COOKIE, value: sessionId, url }]);
    const requests = new Map<string, string>();
    let shown = '';
    page.on('request', (request) => {
      const path = request.url().slice(url.length);
      const reads = request.method() === 'GET' && path.startsWith('/api/') && path !== ASKS_THE_CLOUD;
      if (reads && !requests.has(path)) requests.set(path, shown);
    });
    const settled = watchLoading(page);
    const show = async (address: string): Promise<string> => {
      shown = address;
      await page.goto(`${url}/#${address}`);
      await settled();
      return (await page.locator('main').innerText()).slice(0, 200);
    };

    // A restaurant's till begins with its floor, whatever was asked for.
    await show('/salle');
    const sellingScreen = await show('/');
    for (const address of pageAddresses().slice(1)) {
      // A page that this café may not open shows the selling screen in its place.
      if ((await show(address)) === sellingScreen) throw new Error(`${address} does not open in this café`);
    }
    return requests;
  } finally {
    await browser.close();
  }
}

/** Gives the way to wait until the page has what it needs. */
function watchLoading(page: Page): () => Promise<void> {
  let [underWay, lastHeardAt] = [0, 0];
  const heard = (change: number) => {
    underWay += change;
    lastHeardAt = performance.now();
  };
  page.on('request', () => heard(1));
  page.on('requestfinished', () => heard(-1)).on('requestfailed', () => heard(-1));
  const saysSo = async () => (await page.getByText('Chargement…').count()) > 0;
  return async () => {
    await page.locator('main').waitFor();
    heard(0);
    while ((await saysSo()) || underWay > 0 || performance.now() - lastHeardAt < QUIET_MS) {
      await page.waitForTimeout(50);
    }
  };
}
