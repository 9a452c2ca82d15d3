import type { Answer, Item } from '../routes.ts';

export type FirstDayChecklist = Answer<'GET /api/first-day'>;
export type FirstDayStep = Item<FirstDayChecklist['steps']>;
export type HealthSnapshot = Answer<'GET /api/health'>;
export type PreparedDiagnostic = Answer<'POST /api/diagnostics'>;
export type RetentionFlag = Item<Answer<'GET /api/privacy/retention-flags'>['flags']>;

/** A file of customers, suppliers, stock or past sales, as the history lists it. */
export type ImportRecord =
  Item<Answer<'GET /api/migrations'>['batches']> | Item<Answer<'GET /api/sales-imports'>['imports']>;
export type ImportKind = ImportRecord['kind'];

/** An import with its rows. Only a dry run knows the titles of the file's columns. */
export type ImportReport = (
  | Answer<'GET /api/migrations/:batchId'>
  | Answer<'GET /api/sales-imports/:importId'>
) & {
  headers?: readonly string[];
};
