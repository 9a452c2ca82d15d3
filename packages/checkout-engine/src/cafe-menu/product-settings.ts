import { groupBy } from '@kavru/domain/group-by';
import { getProduct, productCategoryId } from '../catalogue/product-record.ts';
import type { Db } from '../store/db.ts';
import { assertDefaultStationShape } from './stations.ts';

/** What makes a product of the catalogue an item of the café's menu. */
export interface CafeProductSettings {
  productId: string;
  allergensFr: string | null;
  allergensAr: string | null;
  /** Null when the product follows its category. */
  station: string | null;
  /** Its option groups, in the order in which they are asked. */
  groupIds: string[];
  soldOut: boolean;
}

export interface CategoryStation {
  categoryId: string;
  station: string;
}

interface SettingsRow {
  product_id: string;
  allergens_fr: string | null;
  allergens_ar: string | null;
  station: string | null;
  sold_out_business_date: string | null;
}

interface LinkRow {
  product_id: string;
  group_id: string;
}

const SETTINGS = `SELECT product_id, allergens_fr, allergens_ar, station, sold_out_business_date
  FROM cafe_product WHERE tenant_id = ?`;
const LINKS = 'SELECT product_id, group_id FROM product_modifier_group WHERE tenant_id = ?';

const SETTINGS_OF_PRODUCT = `${SETTINGS} AND product_id = ?`;
const LINKS_OF_PRODUCT = `${LINKS} AND product_id = ? ORDER BY sort_order, rowid`;

/** Without a business date nothing is sold out. */
export function readProductSettings(
  db: Db,
  tenantId: string,
  productId: string,
  businessDate?: string,
): CafeProductSettings {
  const row = db.get<SettingsRow>(SETTINGS_OF_PRODUCT, tenantId, productId);
  const groupIds = db.all<LinkRow>(LINKS_OF_PRODUCT, tenantId, productId).map((link) => link.group_id);
  return settingsOf(productId, row, groupIds, businessDate);
}

/** `readProductSettings` for a product that a caller names: an unknown or foreign one is refused. */
export function getCafeProductSettings(
  db: Db,
  tenantId: string,
  productId: string,
  businessDate?: string,
): CafeProductSettings {
  getProduct(db, productId, tenantId);
  return readProductSettings(db, tenantId, productId, businessDate);
}

const ALL_SETTINGS = `${SETTINGS} ORDER BY rowid`;
const ALL_LINKS = `${LINKS} ORDER BY product_id, sort_order, rowid`;

/** Every product with settings, then those that only have option groups. */
export function listProductSettings(db: Db, tenantId: string, businessDate: string): CafeProductSettings[] {
  const rows = new Map(db.all<SettingsRow>(ALL_SETTINGS, tenantId).map((row) => [row.product_id, row]));
  const links = groupBy(
    db.all<LinkRow>(ALL_LINKS, tenantId),
    (link) => link.product_id,
    (link) => link.group_id,
  );
  return [...new Set([...rows.keys(), ...links.keys()])].map((productId) =>
    settingsOf(productId, rows.get(productId), links.get(productId) ?? [], businessDate),
  );
}

function settingsOf(
  productId: string,
  row: SettingsRow | undefined,
  groupIds: string[],
  businessDate: string | undefined,
): CafeProductSettings {
  return {
    productId,
    allergensFr: row?.allergens_fr ?? null,
    allergensAr: row?.allergens_ar ?? null,
    station: row?.station ?? null,
    groupIds,
    soldOut: businessDate !== undefined && row?.sold_out_business_date === businessDate,
  };
}

const ENSURE_ROW = `INSERT INTO cafe_product (product_id, tenant_id, updated_at) VALUES (?, ?, ?)
  ON CONFLICT (product_id) DO NOTHING`;

export function ensureCafeProductRow(db: Db, tenantId: string, productId: string, now: string): void {
  db.run(ENSURE_ROW, productId, tenantId, now);
}

const CATEGORY_STATIONS = `SELECT category_id AS categoryId, station FROM cafe_category_station
  WHERE tenant_id = ? ORDER BY rowid`;

export function listCategoryStations(db: Db, tenantId: string): CategoryStation[] {
  return db.all<CategoryStation>(CATEGORY_STATIONS, tenantId);
}

const STATION_OF_PRODUCT = `SELECT COALESCE(
  (SELECT station FROM cafe_product WHERE tenant_id = @tenantId AND product_id = @productId),
  (SELECT station FROM cafe_category_station WHERE tenant_id = @tenantId AND category_id = @categoryId),
  @defaultStation) AS station`;

/** Where a product is prepared: at its own station, else its category's, else the default. Each may be "none". */
export function resolveStation(
  db: Db,
  tenantId: string,
  productId: string,
  categoryId: string | null,
  defaultStation: string,
): string {
  assertDefaultStationShape(defaultStation);
  return db.get<{ station: string }>(STATION_OF_PRODUCT, { tenantId, productId, categoryId, defaultStation })!
    .station;
}

/** `resolveStation` for a product that a caller names: an unknown or foreign one is refused. */
export function resolveCafeStation(
  db: Db,
  tenantId: string,
  productId: string,
  defaultStation: string,
): string {
  getProduct(db, productId, tenantId);
  return resolveStation(db, tenantId, productId, productCategoryId(db, productId), defaultStation);
}
