/*
 * Reads recorded productions back as views, either one by id or those of a period. Both ways
 * select the same head columns and end in `productionViews`, which fetches the lines of the given
 * heads in one query and adds the gap between expected and produced. Quantities and costs come
 * from the stored production, while names and units come from the product as it is now.
 */
import { yieldGap } from '@kavru/domain/cafe/batch-figures';
import { groupBy } from '@kavru/domain/group-by';
import type { ProductUnit } from '../../catalogue/product-record.ts';
import type { Sliced } from '../../slices.ts';
import type { Db } from '../../store/db.ts';
import { listOfPeriod } from '../period-list.ts';
import { idList, storedQuantity } from '../stock-items.ts';

interface Named {
  nameFr: string;
  nameAr: string | null;
  unit: ProductUnit;
}

interface ProductionHead extends Named {
  productionId: string;
  number: string;
  productId: string;
  batches: string;
  expected: string;
  produced: string;
  unitCost: string | null;
  totalCost: string | null;
  expiresOn: string | null;
  businessDate: string;
  occurredAt: string;
  staffName: string | null;
}

interface ProductionLine extends Named {
  ingredientId: string;
  quantity: string;
  unitCost: string | null;
}

export interface ProductionView extends ProductionHead {
  /** Above zero when less came out than expected. */
  ecart: string;
  ecartPercent: string | null;
  lines: ProductionLine[];
}

/**
 * `id` is an SQL column name placed into the query text, never a value from a request. The
 * fallbacks keep a row readable when its product is not found.
 */
const named = (id: string) =>
  `coalesce(p.name_fr, ${id}) AS nameFr, p.name_ar AS nameAr, coalesce(p.unit, 'piece') AS unit`;

/**
 * Left joins, so that a production still appears without its product or staff row.
 */
const HEAD = `b.production_id AS productionId, b.number, b.product_id AS productId, ${named('b.product_id')},
    b.batches, b.expected, b.produced, b.unit_cost AS unitCost, b.total_cost AS totalCost, b.expires_on AS expiresOn,
    b.business_date AS businessDate, b.occurred_at AS occurredAt, s.display_name AS staffName
  FROM cafe_production b LEFT JOIN product p ON p.product_id = b.product_id LEFT JOIN staff s ON s.staff_id = b.staff_id`;
const HEAD_OF_ID = `SELECT ${HEAD} WHERE b.production_id = ?`;
/**
 * `position` settles the order of productions with the same time in `listOfPeriod`.
 */
const HEADS_OF_DAY = `SELECT b.rowid AS position, ${HEAD} WHERE b.tenant_id = ? AND b.business_date = ?`;

/**
 * SQLite keeps the order of a CROSS JOIN, so the ids drive the lookup. Sorting by `seq` over the
 * whole result is enough, since grouping by production keeps that order.
 */
const LINES = `SELECT l.production_id AS productionId, l.ingredient_id AS ingredientId, ${named('l.ingredient_id')},
    l.quantity, l.unit_cost AS unitCost
  FROM json_each(?) id CROSS JOIN cafe_production_line l ON l.production_id = id.value
    LEFT JOIN product p ON p.product_id = l.ingredient_id ORDER BY l.seq`;

/** Of all outlets, newest first. */
export function listProductions(
  db: Db,
  tenantId: string,
  from: string,
  to: string,
): Sliced<ProductionView[]> {
  return listOfPeriod(db, { tenantId, from, to }, HEADS_OF_DAY, productionViews);
}

/** Of a production that exists. */
export function productionView(db: Db, productionId: string): ProductionView {
  // An unknown id would give undefined here despite the return type, so callers must know that the
  // row exists.
  return productionViews(db, db.all<ProductionHead>(HEAD_OF_ID, productionId))[0]!;
}

/**
 * With 3.750 expected and 1 produced, the gap is 2.750, or 73.3 percent.
 */
function productionViews(db: Db, heads: readonly ProductionHead[]): ProductionView[] {
  const lines = groupBy(
    db.all<ProductionLine & { productionId: string }>(LINES, idList(heads.map((head) => head.productionId))),
    (line) => line.productionId,
    ({ productionId: _, ...line }) => line,
  );
  return heads.map((head) => ({
    ...head,
    ...yieldGap(storedQuantity(head.produced), storedQuantity(head.expected)),
    lines: lines.get(head.productionId) ?? [],
  }));
}
