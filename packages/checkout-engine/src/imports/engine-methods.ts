import { withContext, withContextAndPauses, withDb } from '../contexts.ts';
import { discardDataMigration, postDataMigration, previewDataMigration } from './data-migration.ts';
import { getDataMigration, listDataMigrations } from './migration-records.ts';
import {
  deleteSalesImport,
  discardSalesImport,
  postSalesImport,
  previewSalesImport,
} from './sales-import.ts';
import { getSalesImport, listSalesImports } from './sales-import-records.ts';

export const importMethods = {
  previewDataMigration: withContext(previewDataMigration),
  postDataMigration: withContext(postDataMigration),
  discardDataMigration: withContext(discardDataMigration),
  getDataMigration: withDb(getDataMigration),
  listDataMigrations: withDb(listDataMigrations),

  previewSalesImport: withContextAndPauses(previewSalesImport),
  postSalesImport: withContext(postSalesImport),
  discardSalesImport: withContext(discardSalesImport),
  deleteSalesImport: withContext(deleteSalesImport),
  getSalesImport: withDb(getSalesImport),
  listSalesImports: withDb(listSalesImports),
};
