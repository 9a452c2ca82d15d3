/*
 * Drives two kinds of import, the shop's earlier books and its past sales, each with its own
 * routes. Both offer the same steps: read the fields, preview a file, then post or discard the
 * result by its id. `importsApiOf` picks between them, so that one page can serve both.
 */
import type { ImportKind } from '../records/office.ts';
import { addressOf, tillRequests } from '../request.ts';
import type { Fields } from '../routes.ts';

const call = tillRequests({ sessionAware: false, announcing: false });

/** Customers, suppliers and stock from the shop's earlier books. */
export const migrationsApi = {
  fields: () => call('GET /api/migrations/fields'),
  list: () => call('GET /api/migrations'),
  preview: (file: Fields<'POST /api/migrations/preview'>) => call('POST /api/migrations/preview', file),
  post: (batchId: string) => call('POST /api/migrations/:batchId/post', { batchId }),
  discard: (batchId: string) => call('POST /api/migrations/:batchId/discard', { batchId }),
  errorsUrl: (batchId: string) => addressOf('GET /api/migrations/:batchId/errors.csv', { batchId }),
};

/** Past sales, which only the reports see. */
export const salesImportsApi = {
  fields: () => call('GET /api/sales-imports/fields'),
  list: () => call('GET /api/sales-imports'),
  preview: (file: Fields<'POST /api/sales-imports/preview'>) => call('POST /api/sales-imports/preview', file),
  post: (importId: string) => call('POST /api/sales-imports/:importId/post', { importId }),
  discard: (importId: string) => call('POST /api/sales-imports/:importId/discard', { importId }),
  // Has no counterpart in `migrationsApi`, so code holding the result of `importsApiOf` must
  // narrow it before calling this.
  remove: (importId: string) => call('POST /api/sales-imports/:importId/delete', { importId }),
  errorsUrl: (importId: string) => addressOf('GET /api/sales-imports/:importId/errors.csv', { importId }),
};

/**
 * A kind other than 'sales' gets the migrations, so a newly added kind lands there too.
 */
export function importsApiOf(kind: ImportKind) {
  return kind === 'sales' ? salesImportsApi : migrationsApi;
}
