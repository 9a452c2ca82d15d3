import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach } from 'vitest';
import type { Page } from '../../tools/open-chromium.mjs';

/** Each test goes on where the last one ended. When one fails, the others say nothing more; the screen does. */
export function runOneAfterAnother(page: Page, engineLog: () => string): void {
  let hasFailed = false;
  beforeEach(({ skip, onTestFailed }) => {
    skip(hasFailed, 'an earlier part of the day failed');
    onTestFailed(async () => {
      hasFailed = true;
      const path = join(tmpdir(), `kavru-day-${Date.now()}.png`);
      await page.screenshot({ path });
      console.error(`The screen at that moment: ${path}\nThe engine's log:\n${engineLog()}`);
    });
  });
}
