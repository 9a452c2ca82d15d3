/*
 * Records that a batch of a preparation was made. `postProduction` checks the request and, inside
 * one transaction, either returns the production already stored under that request id or plans and
 * writes a new one. `plannedBatch` does the checks and calculations without writing;
 * `writeProduction` then takes the components out of stock, brings the product in and stores the
 * document. The request id serves as production id, which is what makes a repeated request
 * recognisable.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import {
  costPerUnit,
  exceedsYield,
  forBatches,
  isBatchCount,
  worthOf,
} from '@kavru/domain/cafe/batch-figures';
import { payloadHash } from '@kavru/domain/ids-and-hashes';
import { COST_SCALE } from '@kavru/domain/scales';
import { addDays } from '@kavru/domain/time/local-time';
import type { Author, EngineContext, TillRequest } from '../../context-types.ts';
import { businessDateNow } from '../../locale/settings.ts';
import { applyReceiptToAverage } from '../../stock/average-cost.ts';
import { writeMovementInTx } from '../../stock/movements.ts';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import {
  PreparationInvalidError,
  ProductionInvalidError,
  ProductionRequestConflictError,
} from '../errors.ts';
import { atCounter } from '../gates.ts';
import { BAD_REQUEST_ID, isId, positiveInput } from '../request-rules.ts';
import { stockItems, storedQuantity } from '../stock-items.ts';
import { atCosts, type CostedQuantity, roundedText, unitCostsFor } from '../unit-costs.ts';
import { componentsOf, type Formula, formulaOf, isStale, productsIn } from './formula-records.ts';
import { type ProductionView, productionView } from './production-view.ts';

export interface PostProduction extends TillRequest {
  requestId: string;
  productId: string;
  batches: string;
  /** What really came out. */
  produced: string;
}

/**
 * Searched by id alone, so that an id already used by another tenant is found and refused as a
 * conflict.
 */
const EARLIER =
  'SELECT tenant_id AS tenantId, request_hash AS hash FROM cafe_production WHERE production_id = ?';

/** Components leave the stock, also when the books show none, and the preparation enters it at their cost. */
export function postProduction(ctx: EngineContext, p: PostProduction): ProductionView {
  const { db } = ctx;
  const { tenantId, requestId: productionId } = p;
  const { by, outletId } = atCounter(ctx, p);
  ctx.requirePermission(by.staffId, 'stock.adjust', 'record a production');
  if (!isId(productionId)) throw new ProductionInvalidError('request_id', BAD_REQUEST_ID);
  // The values go in as sent, before parsing, and a missing one counts as null.
  const hash = payloadHash({
    productId: p.productId ?? null,
    batches: p.batches ?? null,
    produced: p.produced ?? null,
  });

  return withTransaction(db, () => {
    const earlier = db.get<{ tenantId: string; hash: string }>(EARLIER, productionId);
    // Answered before the formula is looked at, so a repeat still gets its production when the
    // formula has since been changed or removed.
    if (earlier) {
      if (earlier.tenantId !== tenantId || earlier.hash !== hash)
        throw new ProductionRequestConflictError(productionId);
      return productionView(db, productionId);
    }
    // The plan is worked out in full before `writeProduction` starts, so a refused batch has
    // written nothing.
    writeProduction(db, { ...by, outletId, productionId, hash }, plannedBatch(db, p));

    const view = productionView(db, productionId);
    const { number, productId, batches, expected, produced, unitCost } = view;
    const lines = view.lines.map((line) => [line.ingredientId, line.quantity]);
    ctx.audit({
      ...by,
      action: 'cafe.production_posted',
      subjectType: 'cafe_production',
      subjectId: productionId,
      detail: { number, productId, batches, expected, produced, unitCost, lines },
    });
    return view;
  });
}

/**
 * Quantities here are for the whole production, no longer per batch.
 */
interface Batch {
  formula: Formula;
  batches: Fixed;
  expected: Fixed;
  produced: Fixed;
  components: CostedQuantity[];
}

function plannedBatch(db: Db, p: PostProduction): Batch {
  const { tenantId, productId } = p;
  const formula = formulaOf(db, tenantId, productId);
  if (!formula?.active) throw new PreparationInvalidError('no_formula', { productId });
  // The formula's quantities are in the units of the day it was saved; after a change of unit they
  // would book wrong amounts.
  if (isStale(formula, stockItems(db, tenantId, productsIn([formula])))) {
    throw new PreparationInvalidError('stale', { productId });
  }
  const batches = positiveInput(p.batches);
  if (!batches || !isBatchCount(batches.units)) {
    throw new ProductionInvalidError('batches', 'batches must be 0.5 to 20 in steps of 0.5');
  }
  const produced = positiveInput(p.produced);
  if (!produced) {
    throw new ProductionInvalidError(
      'produced',
      'the obtained quantity must be above 0 with at most 3 decimals',
    );
  }
  // A yield of 2.5 per batch and 1.5 batches make 3.750 expected, so at most 7.500 may be entered
  // as produced.
  const forAll = (perBatch: string) => forBatches(storedQuantity(perBatch), batches);
  const expected = forAll(formula.yieldQuantity);
  if (exceedsYield(produced, expected)) {
    throw new ProductionInvalidError('too_large', `at most twice the expected ${expected}`);
  }
  const used = formula.lines.map((line) => ({ ...line, quantity: forAll(line.quantity) }));
  // Costs are read before any movement is written, and the same figures serve the lines, the
  // movements and the total.
  const components = atCosts(used, unitCostsFor(db, tenantId, componentsOf(formula)));
  return { formula, batches, expected, produced, components };
}

const INSERT_LINE = `INSERT INTO cafe_production_line (production_id, seq, ingredient_id, quantity, unit_cost, movement_id)
  VALUES (?, ?, ?, ?, ?, ?)`;
const INSERT_PRODUCTION = `INSERT INTO cafe_production (production_id, tenant_id, outlet_id, number, product_id,
    preparation_version, batches, expected, produced, unit_cost, total_cost, expires_on, request_hash, staff_id,
    device_id, business_date, occurred_at, output_movement_id)
  VALUES (@productionId, @tenantId, @outletId, @number, @productId,
    @version, @batches, @expected, @produced, @unitCost, @totalCost, @expiresOn, @hash, @staffId,
    @deviceId, @businessDate, @at, @outputMovementId)`;

function writeProduction(
  db: Db,
  posting: Author & { outletId: string; productionId: string; hash: string },
  { formula, batches, expected, produced, components }: Batch,
): void {
  const { tenantId, outletId, staffId, productionId } = posting;
  const { productId, version, shelfLifeDays } = formula;
  // A single reading of the clock gives both the time and the business date, so the two cannot
  // fall on different sides of a day change.
  const now = new Date();
  const at = now.toISOString();
  const businessDate = businessDateNow(db, tenantId, now.getTime());
  const number = nextNumber(db, tenantId);
  const movement = {
    tenantId,
    outletId,
    staffId,
    note: `Production ${number}`,
    documentId: productionId,
    occurredAt: at,
  };

  // The movement comes first because the line stores its id. `seq` keeps the order of the formula,
  // by which the view sorts.
  for (const [seq, { ingredientId, quantity, unitCost }] of components.entries()) {
    const taken = { productId: ingredientId, quantityDelta: quantity.neg(), unitCost };
    const movementId = writeMovementInTx(db, { ...movement, ...taken, reason: 'recipe' });
    db.run(INSERT_LINE, productionId, seq, ingredientId, quantity.toString(), unitCost, movementId);
  }

  const total = worthOf(components);
  // Divided by what really came out, so a poor yield makes the product dearer: components worth 15
  // with 1 produced give 15 per unit, where the expected 3.750 would have given 4.
  const unitCost = costPerUnit(total, produced);
  // Without a unit cost the average stays as it is, but the product still enters the stock.
  if (unitCost !== null) {
    applyReceiptToAverage(db, { tenantId, outletId, productId, quantity: produced.toString(), unitCost, at });
  }
  const output = { productId, quantityDelta: produced, unitCost };
  const outputMovementId = writeMovementInTx(db, { ...movement, ...output, reason: 'receipt' });

  // Written after the output movement, whose id it stores. The batch count loses an empty decimal:
  // 1.500 becomes "1.5" and 20.000 becomes "20". The expiry counts from the business date, so
  // three days from 30 December give 2 January.
  db.run(INSERT_PRODUCTION, {
    ...posting,
    number,
    productId,
    version,
    unitCost,
    businessDate,
    at,
    outputMovementId,
    batches: batches.rescale(1).toString().replace(/\.0$/, ''),
    expected: expected.toString(),
    produced: produced.toString(),
    totalCost: roundedText(total, COST_SCALE),
    expiresOn: shelfLifeDays === null ? null : addDays(businessDate, shelfLifeDays),
  });
}

/**
 * The first production of a tenant inserts 1, later ones add 1 to the stored number. Drawing and
 * reading happen in one statement that returns a row either way, which is why the result is not
 * checked for undefined.
 */
const DRAW_NUMBER = `INSERT INTO cafe_production_counter (tenant_id, last_number) VALUES (?, 1)
  ON CONFLICT (tenant_id) DO UPDATE SET last_number = last_number + 1 RETURNING last_number`;

function nextNumber(db: Db, tenantId: string): string {
  const { last_number } = db.get<{ last_number: number }>(DRAW_NUMBER, tenantId)!;
  // Padding only fills up: 1 becomes PR-000001, while a number of seven digits is kept whole.
  return `PR-${String(last_number).padStart(6, '0')}`;
}
