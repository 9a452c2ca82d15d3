/*
 * Proposes what to order for one outlet, grouped by supplier. A query picks the products that are
 * short and works out the quantity in thousandths; each is then given its preferred supplier or,
 * failing that, the one who delivered it last to an outlet of the tenant. Groups are collected in
 * a map and sorted by French name at the end, while the lines inside keep the order of the query.
 */
import { compareFrench } from '@kavru/domain/text-order';
import { milliToQuantity } from '../amounts.ts';
import type { ProductUnit } from '../catalogue/product-record.ts';
import type { Db } from '../store/db.ts';
import { milliExpr } from '../store/schema/stock.ts';

export interface ReorderLine {
  productId: string;
  sku: string;
  nameFr: string;
  onHand: string;
  min: string;
  max: string | null;
  suggested: string;
  unit: ProductUnit;
}

/** What to order from one supplier; without one, nobody is known to deliver these products. */
export interface ReorderGroup {
  supplierId: string | null;
  supplierName: string | null;
  lines: ReorderLine[];
}

/**
 * Minimum and maximum are the texts of the product record, while the two quantities are whole
 * thousandths that still have to be turned into text.
 */
interface ShortProduct {
  productId: string;
  sku: string;
  nameFr: string;
  unit: ProductUnit;
  min: string;
  max: string | null;
  preferredSupplierId: string | null;
  onHandMilli: number;
  suggestedMilli: number;
}

/**
 * Products at or below their minimum, filled up to the maximum, or to the minimum where there is no maximum.
 * Preparations of the kitchen are left out: they are made, not bought.
 */
const SHORT_PRODUCTS = `SELECT * FROM (
    SELECT p.product_id AS productId, p.sku, p.name_fr AS nameFr, p.unit, p.stock_min AS min, p.stock_max AS max,
      p.preferred_supplier_id AS preferredSupplierId, coalesce(s.on_hand_milli, 0) AS onHandMilli,
      ${milliExpr('coalesce(p.stock_max, p.stock_min)')} - coalesce(s.on_hand_milli, 0) AS suggestedMilli
    FROM product p LEFT JOIN stock_on_hand s
      ON s.tenant_id = p.tenant_id AND s.outlet_id = @outletId AND s.product_id = p.product_id
    WHERE p.tenant_id = @tenantId AND p.active = 1 AND p.stock_min IS NOT NULL
      AND NOT EXISTS (SELECT 1 FROM cafe_preparation c WHERE c.product_id = p.product_id AND c.active = 1))
  WHERE onHandMilli <= ${milliExpr('min')} AND suggestedMilli > 0 ORDER BY nameFr`;

const SUPPLIER_NAME = 'SELECT display_name AS name FROM supplier WHERE supplier_id = ?';

/**
 * Lists the outlets by their stock rows, whatever the quantity in them, so an outlet that has sold
 * out still counts.
 */
const OUTLETS_WITH_STOCK = 'SELECT DISTINCT outlet_id AS outletId FROM stock_on_hand WHERE tenant_id = ?';

/** What to order now, by supplier. */
export function reorderSuggestions(db: Db, p: { tenantId: string; outletId: string }): ReorderGroup[] {
  const { tenantId, outletId } = p;
  // Read at most once for each call, and not at all when every short product has a preferred
  // supplier.
  let outlets: string[] | undefined;
  const supplierOf = (product: ShortProduct): string | null => {
    if (product.preferredSupplierId !== null) return product.preferredSupplierId;
    outlets ??= db.all<{ outletId: string }>(OUTLETS_WITH_STOCK, tenantId).map((row) => row.outletId);
    return lastReceiptSupplier(db, tenantId, outlets, product.productId);
  };

  // Null is a key like the others here and gathers the products nobody is known to deliver.
  const groups = new Map<string | null, ReorderGroup>();
  for (const product of db.all<ShortProduct>(SHORT_PRODUCTS, { tenantId, outletId })) {
    const supplierId = supplierOf(product);
    let group = groups.get(supplierId);
    if (!group) {
      // Inside the branch for a new group, so the name is looked up once for each supplier and not
      // for each product. An id without a supplier row keeps its own group, with null as its name.
      const supplierName =
        supplierId === null ? null : (db.get<{ name: string }>(SUPPLIER_NAME, supplierId)?.name ?? null);
      group = { supplierId, supplierName, lines: [] };
      groups.set(supplierId, group);
    }
    group.lines.push(toLine(product));
  }
  return inOrderOfNames([...groups.values()]);
}

function toLine({ productId, sku, nameFr, unit, min, max, onHandMilli, suggestedMilli }: ShortProduct) {
  // With 3000 in stock and a maximum of 12.000 the query suggests 9000, which reads '3.000' and
  // '9.000' here. Minimum and maximum pass through as stored.
  const onHand = milliToQuantity(onHandMilli);
  return { productId, sku, nameFr, onHand, min, max, suggested: milliToQuantity(suggestedMilli), unit };
}

/** Sorts after every name. */
const NO_NAME = '\uffff';

function inOrderOfNames(groups: ReorderGroup[]): ReorderGroup[] {
  // Sorts the array in place, which is harmless as the caller has just built it from the map.
  return groups.sort((a, b) => compareFrench(a.supplierName ?? NO_NAME, b.supplierName ?? NO_NAME));
}

interface SupplierReceipt {
  supplierId: string;
  occurredAt: string;
  /**
   * The rowid in the journal, which all outlets share, so that positions from different outlets
   * can be compared.
   */
  position: number;
}

/**
 * Receipts without a supplier are skipped, or a newer one would hide the last known supplier.
 * Among receipts of the same time the one written later wins.
 */
const LAST_RECEIPT = `SELECT supplier_id AS supplierId, occurred_at AS occurredAt, rowid AS position
  FROM stock_movement
  WHERE tenant_id = ? AND outlet_id = ? AND product_id = ? AND reason = 'receipt' AND supplier_id IS NOT NULL
  ORDER BY occurred_at DESC, rowid DESC LIMIT 1`;

/** Who delivered the product last, to any of the outlets. One query for each outlet reads the index from its end. */
function lastReceiptSupplier(
  db: Db,
  tenantId: string,
  outletIds: readonly string[],
  productId: string,
): string | null {
  let last: SupplierReceipt | undefined;
  for (const outletId of outletIds) {
    const receipt = db.get<SupplierReceipt>(LAST_RECEIPT, tenantId, outletId, productId);
    // Each outlet offers its own latest receipt, and the latest of those stays. An outlet where no
    // supplier delivered the product offers nothing.
    if (receipt && (!last || isLater(receipt, last))) last = receipt;
  }
  return last?.supplierId ?? null;
}

function isLater(a: SupplierReceipt, b: SupplierReceipt): boolean {
  // Times are compared as text, which follows the calendar as long as they share one ISO format in
  // UTC. Equal times fall back on the position, the same rule the query uses within one outlet.
  return a.occurredAt === b.occurredAt ? a.position > b.position : a.occurredAt > b.occurredAt;
}
