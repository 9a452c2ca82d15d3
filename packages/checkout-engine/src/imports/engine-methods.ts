import { reads, writes, writesWithPauses } from '../contexts.ts';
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
  previewDataMigration: writes(previewDataMigration),
  postDataMigration: writes(postDataMigration),
  discardDataMigration: writes(discardDataMigration),
  getDataMigration: reads(getDataMigration),
  listDataMigrations: reads(listDataMigrations),

  previewSalesImport: writesWithPauses(previewSalesImport),
  postSalesImport: writes(postSalesImport),
  discardSalesImport: writes(discardSalesImport),
  deleteSalesImport: writes(deleteSalesImport),
  getSalesImport: reads(getSalesImport),
  listSalesImports: reads(listSalesImports),
};
