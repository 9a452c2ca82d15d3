import type { Fixed } from '@kavru/decimal/fixed';
import { worthOf } from '@kavru/domain/cafe/batch-figures';
import { groupBy } from '@kavru/domain/group-by';
import type { Author, EngineContext } from '../../context-types.ts';
import type { Sliced } from '../../slices.ts';
import { writeMovementInTx } from '../../stock/movements.ts';
import type { Db } from '../../store/db.ts';
import { listOfPeriod } from '../period-list.ts';
import { idList, storedQuantity } from '../stock-items.ts';
import { type CostedQuantity, roundedText, VALUE_SCALE } from '../unit-costs.ts';

// Ingredients that left stock without being sold. A document is written once and never changed.

/** Broken, past its date, given away. */
export const MANUAL_CODES = ['casse', 'perime', 'offert'] as const;
type WasteCode = (typeof MANUAL_CODES)[number] | 'annule_cuisine' | 'retour';
type WasteKind = 'manual' | 'kitchen' | 'return';

/** What was thrown away, an ingredient or a made product, with the ingredients that this comes to. */
export interface WasteSource {
  productId: string;
  quantity: Fixed;
  cafeLineId?: string | null;
  originalLineId?: string;
  rows: readonly CostedQuantity[];
}

/** Where, when and by whom something is written off. */
export interface WasteOccasion extends Author {
  outletId: string;
  businessDate: string;
  at: string;
}

export interface WasteDocument extends WasteOccasion {
  wasteId: string;
  kind: WasteKind;
  code: WasteCode;
  /** Stands on every movement; on the document only when a person wrote it. */
  note: string | null;
  orderId?: string | null;
  returnId?: string;
  requestHash?: string;
  sources: readonly WasteSource[];
}

const INSERT_WASTE = `INSERT INTO ingredient_waste (waste_id, tenant_id, outlet_id, kind, code, note, order_id, return_id,
    request_hash, staff_id, business_date, occurred_at)
  VALUES (@wasteId, @tenantId, @outletId, @kind, @code, @note, @orderId, @returnId,
    @requestHash, @staffId, @businessDate, @at)`;
const INSERT_SOURCE = `INSERT INTO ingredient_waste_source
  (waste_id, source_seq, product_id, quantity, cafe_line_id, original_line_id) VALUES (?, ?, ?, ?, ?, ?)`;
const INSERT_LINE = `INSERT INTO ingredient_waste_line
  (waste_id, seq, source_seq, ingredient_id, quantity, unit_cost, movement_id) VALUES (?, ?, ?, ?, ?, ?, ?)`;

/** Only inside the caller's transaction. */
export function insertWasteDocument(ctx: Pick<EngineContext, 'db' | 'audit'>, document: WasteDocument): void {
  const { wasteId, tenantId, outletId, deviceId, staffId, kind, code, note, businessDate, at } = document;
  const { orderId = null, returnId = null, requestHash = null } = document;
  ctx.db.run(INSERT_WASTE, {
    wasteId,
    tenantId,
    outletId,
    kind,
    code,
    orderId,
    returnId,
    requestHash,
    staffId,
    businessDate,
    at,
    note: kind === 'manual' ? note : null,
  });
  writeSourcesOff(ctx.db, document);
  ctx.audit({
    tenantId,
    deviceId,
    staffId,
    action: 'stock.ingredient_waste',
    subjectType: 'ingredient_waste',
    subjectId: wasteId,
    detail: {
      kind,
      code,
      ...(orderId !== null && { orderId }),
      ...(returnId !== null && { returnId }),
      sources: document.sources.map((source) => [
        source.productId,
        source.quantity.toString(),
        source.cafeLineId ?? null,
      ]),
    },
  });
}

/** Takes out of stock what each source comes to. */
function writeSourcesOff(
  db: Db,
  { wasteId, tenantId, outletId, staffId, code, note, at, sources }: WasteDocument,
): void {
  let seq = 0;
  for (const [sourceSeq, source] of sources.entries()) {
    const { productId, cafeLineId = null, originalLineId = null } = source;
    const thrownAway = source.quantity.toString();
    db.run(INSERT_SOURCE, wasteId, sourceSeq, productId, thrownAway, cafeLineId, originalLineId);
    for (const { ingredientId, quantity, unitCost } of source.rows) {
      const movementId = writeMovementInTx(db, {
        tenantId,
        outletId,
        staffId,
        unitCost,
        note,
        productId: ingredientId,
        quantityDelta: quantity.neg(),
        reason: code === 'casse' ? 'damage' : 'waste',
        documentId: wasteId,
        occurredAt: at,
      });
      db.run(INSERT_LINE, wasteId, seq++, sourceSeq, ingredientId, quantity.toString(), unitCost, movementId);
    }
  }
}

// Reading

interface WasteHead {
  wasteId: string;
  kind: WasteKind;
  code: WasteCode;
  note: string | null;
  orderNumber: number | null;
  staffName: string | null;
  occurredAt: string;
}

export interface WasteView extends WasteHead {
  sources: { productId: string; nameFr: string; quantity: string }[];
  lines: { ingredientId: string; nameFr: string; quantity: string; value: string | null }[];
  /** Rounded once, so it may differ from the sum of its lines; null when one of them has no cost. */
  value: string | null;
}

const HEAD = `w.waste_id AS wasteId, w.kind, w.code, w.note, o.order_number AS orderNumber,
    s.display_name AS staffName, w.occurred_at AS occurredAt
  FROM ingredient_waste w LEFT JOIN cafe_order o ON o.order_id = w.order_id LEFT JOIN staff s ON s.staff_id = w.staff_id`;
const HEAD_OF_ID = `SELECT ${HEAD} WHERE w.waste_id = ?`;
const HEADS_OF_DAY = `SELECT w.rowid AS position, ${HEAD} WHERE w.tenant_id = ? AND w.business_date = ?`;

const SOURCES = `SELECT s.waste_id AS wasteId, s.product_id AS productId, coalesce(p.name_fr, '') AS nameFr, s.quantity
  FROM json_each(?) id CROSS JOIN ingredient_waste_source s ON s.waste_id = id.value
    LEFT JOIN product p ON p.product_id = s.product_id ORDER BY s.source_seq`;
const LINES = `SELECT l.waste_id AS wasteId, l.ingredient_id AS ingredientId, coalesce(p.name_fr, '') AS nameFr,
    l.quantity, l.unit_cost AS unitCost
  FROM json_each(?) id CROSS JOIN ingredient_waste_line l ON l.waste_id = id.value
    LEFT JOIN product p ON p.product_id = l.ingredient_id ORDER BY l.seq`;

/** Of all outlets, newest first. */
export function listIngredientWaste(db: Db, tenantId: string, from: string, to: string): Sliced<WasteView[]> {
  return listOfPeriod(db, { tenantId, from, to }, HEADS_OF_DAY, wasteViews);
}

/** Of a document that exists. */
export function wasteView(db: Db, wasteId: string): WasteView {
  return wasteViews(db, db.all<WasteHead>(HEAD_OF_ID, wasteId))[0]!;
}

function wasteViews(db: Db, heads: readonly WasteHead[]): WasteView[] {
  type LineRow = {
    wasteId: string;
    ingredientId: string;
    nameFr: string;
    quantity: string;
    unitCost: string | null;
  };
  const ids = idList(heads.map((head) => head.wasteId));
  const sources = groupBy(
    db.all<WasteView['sources'][number] & { wasteId: string }>(SOURCES, ids),
    (source) => source.wasteId,
    ({ wasteId: _, ...source }) => source,
  );
  const linesByWaste = groupBy(
    db.all<LineRow>(LINES, ids),
    (line) => line.wasteId,
    (line) => ({ ...line, quantity: storedQuantity(line.quantity) }),
  );
  return heads.map((head) => {
    const lines = linesByWaste.get(head.wasteId) ?? [];
    return {
      ...head,
      sources: sources.get(head.wasteId) ?? [],
      lines: lines.map((line) => ({
        ingredientId: line.ingredientId,
        nameFr: line.nameFr,
        quantity: line.quantity.toString(),
        value: roundedText(worthOf([line]), VALUE_SCALE),
      })),
      value: roundedText(worthOf(lines), VALUE_SCALE),
    };
  });
}
