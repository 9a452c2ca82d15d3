import { addDays, daysBetween } from '@kavru/domain/time/local-time';
import { assertCafeEnabled } from '../cafe/pack-switch.ts';
import { partsOf, type Sliced, sortSliced } from '../slices.ts';
import type { Db } from '../store/db.ts';
import { checkPeriod } from './request-rules.ts';

const DOCUMENTS_PER_SLICE = 100;

/**
 * The documents of a period, newest first. `headsOfDay` takes the tenant and a business date, and gives each head with
 * its row number as `position`.
 */
export function* listOfPeriod<Head extends { occurredAt: string }, View>(
  db: Db,
  { tenantId, from, to }: { tenantId: string; from: string; to: string },
  headsOfDay: string,
  viewsOf: (db: Db, heads: readonly Head[]) => View[],
): Sliced<View[]> {
  assertCafeEnabled(db, tenantId);
  checkPeriod(from, to);
  const found: { head: Head; position: number }[] = [];
  for (let day = 0; day <= daysBetween(from, to); day++) {
    const rows = db.all<Head & { position: number }>(headsOfDay, tenantId, addDays(from, day));
    for (const { position, ...head } of rows) found.push({ head: head as unknown as Head, position });
    yield;
  }
  // Not simply day after day: the dates go back when a shop changes its time zone.
  const newestFirst = yield* sortSliced(
    found,
    (a, b) => Date.parse(b.head.occurredAt) - Date.parse(a.head.occurredAt) || b.position - a.position,
  );
  const views: View[] = [];
  for (const part of partsOf(newestFirst, DOCUMENTS_PER_SLICE)) {
    views.push(
      ...viewsOf(
        db,
        part.map(({ head }) => head),
      ),
    );
    yield;
  }
  return views;
}
