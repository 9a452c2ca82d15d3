import {
  CutoffInFutureError,
  MigrationBatchClosedError,
  MigrationBatchNotFoundError,
  MigrationMappingError,
  SalesImportAlreadyImportedError,
  SalesImportClosedError,
  SalesImportNotFoundError,
} from '@kavru/checkout-engine/imports/errors';
import { type RefusalRow, row, rows } from '../http/refusal-rows.ts';

export const importRefusals: readonly RefusalRow[] = [
  row(422, 'invalid_value', CutoffInFutureError, 'reason'),
  row(422, 'migration_mapping_incomplete', MigrationMappingError, 'missing'),
  row(409, 'sales_import_already_imported', SalesImportAlreadyImportedError, 'importId'),
  ...rows(404, MigrationBatchNotFoundError, SalesImportNotFoundError),
  row(409, 'migration_batch_closed', MigrationBatchClosedError, 'reason'),
  row(409, 'sales_import_closed', SalesImportClosedError, 'reason'),
];
