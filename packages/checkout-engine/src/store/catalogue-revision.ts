import type { Connection } from './db.ts';

/** Whatever a screen reads with the products: what they are, what they cost, where they are filed. */
const CATALOGUE_TABLES = [
  'product',
  'product_barcode',
  'product_image',
  'category',
  'tax_category',
  'outlet_product_override',
  'scheduled_price',
  'locale_setting',
];

const CHANGES = [
  ...CATALOGUE_TABLES.flatMap((table) =>
    ['INSERT', 'UPDATE', 'DELETE'].map((change) => `${change} ON ${table}`),
  ),
  // Only a recount does this. It corrects quantities without a movement that would tell.
  'DELETE ON stock_on_hand',
];

/**
 * Counts every change of the catalogue that this connection makes, in whichever area. The count lives in memory as long
 * as the connection and begins anywhere, so that no screen takes the one of another start for its own.
 */
export function countCatalogueChanges(db: Connection): void {
  db.exec(`CREATE TEMP TABLE catalogue_revision AS SELECT random() & 0xffffffffff AS revision`);
  CHANGES.forEach((change, place) => {
    db.exec(`CREATE TEMP TRIGGER trg_catalogue_revision_${place} AFTER ${change}
      BEGIN UPDATE catalogue_revision SET revision = revision + 1; END`);
  });
}
