/*
 * Times the rare, heavy jobs of a till with a long past: starting, a backup and the largest import
 * of sales. While a job runs, quotes are asked beside it, to show how long the counter would wait.
 * The import's posting depends on its dry run, whose answer names the batch.
 */
import { statSync } from 'node:fs';
import { MAX_BODY } from '@kavru/till-server/http/request-body';
import { count, megabytes, printFigure, seconds } from './figures.ts';
import type { Cafes } from './history.ts';
import { waitsDuring } from './reports.ts';
import { withTill } from './running-till.ts';
import { basket } from './shop.ts';

// What the old café's till does now and then. None of it has a target.

export async function measureChores({ old }: Cafes): Promise<void> {
  printFigure('The store', megabytes(statSync(old.path).size));
  // Taken before the till is started, so the figure covers the start as well as the first quote.
  const start = performance.now();
  await withTill(old, async ({ ask, peakMemory }) => {
    const quote = () => ask('/api/quote', { lines: basket(old) });
    await quote();
    printFigure('Start-up, until the first quote is answered', seconds(performance.now() - start));
    printFigure('Peak memory until then', megabytes(await peakMemory()));

    const print = async (name: string, path: string, body: object): Promise<string> => {
      const { tookMs, longestMs, beginning } = await waitsDuring(ask(path, body), quote);
      printFigure(name, seconds(tookMs), `a quote waits ${seconds(longestMs)}`);
      return beginning;
    };
    await print('A backup', '/api/backup', {});
    const { csvText, rows } = largestSalesFile();
    const name = `The largest import, ${count(rows)} lines of past sales`;
    const preview = await print(`${name}: dry run`, '/api/sales-imports/preview', { csvText });
    // The batch id is read from the beginning of the preview's answer, which is all that `print`
    // returns.
    await print(`${name}: posting`, `/api/sales-imports/${/"batchId":"([^"]+)"/.exec(preview)![1]}/post`, {});
    printFigure('Peak memory after these', megabytes(await peakMemory()));
  });
}

/** As many lines as one request may bring. */
function largestSalesFile(): { csvText: string; rows: number } {
  const lines = ['date;ticket;sku;qte;prix;tva'];
  // In JSON, the end of a line takes two bytes.
  for (let n = 0, bytes = 200; bytes < MAX_BODY; n += 1, bytes += lines[n]!.length + 2) {
    const ticket = Math.floor(n / 4);
    lines.push(`${1 + (ticket % 28)}/${1 + (ticket % 12)}/2020;T${ticket};REF-${n % 900};1;10;18`);
  }
  return { csvText: lines.join('\n'), rows: lines.length - 1 };
}
