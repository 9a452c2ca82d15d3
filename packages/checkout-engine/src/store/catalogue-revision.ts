import type { Connection } from './db.ts';

/** Whatever a screen reads with the products, and that may concern any number of them. */
const CATALOGUE_TABLES = [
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
  'DELETE ON product',
  // Only a recount does this. It corrects quantities without a movement that would tell.
  'DELETE ON stock_on_hand',
];

/** Changes that concern one product, each with the row that names it. */
const EDITS = [
  ['INSERT ON product', 'NEW'],
  ['UPDATE ON product', 'NEW'],
  ['INSERT ON product_barcode', 'NEW'],
  ['UPDATE ON product_barcode', 'OLD'],
  ['UPDATE ON product_barcode', 'NEW'],
  ['DELETE ON product_barcode', 'OLD'],
  ['INSERT ON cafe_ingredient', 'NEW'],
];

/**
 * Counts every change of the catalogue that this connection makes, in whichever area. The count lives in memory as long
 * as the connection and begins anywhere, so that no screen takes the one of another start for its own. Edits of one
 * product are counted apart, and each product remembers its last: a screen then reads only those again.
 */
export function countCatalogueChanges(db: Connection): void {
  db.exec(`CREATE TEMP TABLE catalogue_revision AS SELECT random() & 0xffffffffff AS revision, 0 AS edits;
    CREATE TEMP TABLE product_edit (product_id TEXT PRIMARY KEY, edit INTEGER NOT NULL) WITHOUT ROWID`);
  EDITS.forEach(([change, row], place) => {
    db.exec(`CREATE TEMP TRIGGER trg_product_edit_${place} AFTER ${change}
      BEGIN
        UPDATE catalogue_revision SET edits = edits + 1;
        DELETE FROM product_edit WHERE product_id = ${row}.product_id;
        INSERT INTO product_edit SELECT ${row}.product_id, edits FROM catalogue_revision;
      END`);
  });
  CHANGES.forEach((change, place) => {
    db.exec(`CREATE TEMP TRIGGER trg_catalogue_revision_${place} AFTER ${change}
      BEGIN UPDATE catalogue_revision SET revision = revision + 1; END`);
  });
}
