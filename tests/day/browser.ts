import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeEach } from 'vitest';
import { openChromium } from '../../tools/open-chromium.mjs';
import { type TillScreen, tillScreen } from './till-screen.ts';

/** Where a till's name on the shop network leads. Under a name a page has as little as on a tablet: no WebCrypto. */
export const NAMED_ADDRESS = '127.0.0.2';

const browser = await openChromium([`--host-resolver-rules=MAP *.local ${NAMED_ADDRESS}`]);
afterAll(() => browser.close());

beforeEach(({ onTestFailed }) => {
  onTestFailed(async () => {
    for (const [place, page] of browser
      .contexts()
      .flatMap((context) => context.pages())
      .entries()) {
      const path = join(tmpdir(), `kavru-day-${Date.now()}-${place}.png`);
      await page.screenshot({ path });
      console.error(`${page.url()} at that moment: ${path}`);
    }
  });
});

/** The touch screen of one more device in the shop, which shares no cookie and no storage with the others. */
export async function switchOnScreen(): Promise<TillScreen> {
  const context = await browser.newContext({
    viewport: { width: 1280, height: 800 },
    hasTouch: true,
    locale: 'fr-MA',
    timezoneId: 'Africa/Casablanca',
  });
  return tillScreen(await context.newPage());
}
