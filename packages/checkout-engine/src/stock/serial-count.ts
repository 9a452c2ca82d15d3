import type { Fixed } from '@kavru/decimal/fixed';
import { newId } from '@kavru/domain/ids-and-hashes';
import { quantityOf, wholeQuantity } from '../amounts.ts';
import {
  checkImeiOverride,
  type ImeiOverride,
  type ImeiOverridePlan,
  recordImeiOverride,
} from '../approvals/imei-override.ts';
import { getProduct } from '../catalogue/product-record.ts';
import { SerialTrackingError, trackingOf } from '../catalogue/serial-tracking.ts';
import type { Author, EngineContext } from '../context-types.ts';
import { getDevice } from '../devices/identity.ts';
import { permittedAuthor } from '../input-rules.ts';
import { businessDateNow } from '../locale/settings.ts';
import { SerialInvalidError } from '../serials/errors.ts';
import { enqueueSerialEvents, type SerialChange } from '../serials/events.ts';
import {
  assertNoDuplicates,
  type FailingImeis,
  screenCheckDigits,
  serialList,
} from '../serials/line-check.ts';
import { normaliseSerial } from '../serials/serial-text.ts';
import { assertCanStockIn, serialsInStock, stockIn, stockOut } from '../serials/units.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { insertStockMovement, type MovementRecord } from './movements.ts';
import { getStockOnHand } from './on-hand.ts';

const MAX_SERIALS_PER_COUNT = 10_000;

export interface CountSerials {
  /** The till's own place. */
  scope: { tenantId: string; outletId: string };
  deviceId: string;
  sessionId: string;
  productId: string;
  /** Every unit found on the shelf, as it came with the request. */
  serials: unknown;
  note?: string | null | undefined;
  imeiOverride?: ImeiOverride | null | undefined;
}

export interface SerialCount {
  productId: string;
  onHandBefore: string;
  onHandAfter: string;
  /** In the order in which they were listed. */
  added: string[];
  removed: string[];
  /** Null when the quantity in stock was right. */
  movement: MovementRecord | null;
}

/**
 * Makes the stock of a tracked product equal to the units found: listed ones come in, missing ones leave, and the
 * quantity on hand becomes their number, whatever it was. So units received before the product was tracked get
 * their record by being listed.
 */
export function countSerials(ctx: EngineContext, params: CountSerials): SerialCount {
  const { scope, deviceId, productId } = params;
  const { tenantId, outletId } = scope;
  getDevice(ctx.db, deviceId, tenantId);
  const author = permittedAuthor(ctx, { ...params, tenantId }, 'serial.adjust', 'count serial numbers');
  getProduct(ctx.db, productId, tenantId);

  const imei: FailingImeis = { failing: [] };
  const units = compareWithStock(ctx.db, params, imei);
  const override = checkImeiOverride(ctx.db, {
    ...author,
    failing: imei.failing,
    override: params.imeiOverride,
    documentId: newId(),
  });

  const before = quantityOf(getStockOnHand(ctx.db, tenantId, outletId, productId));
  const after = wholeQuantity(units.listed);
  const { added, removed } = units;
  const result = {
    productId,
    onHandBefore: before.toString(),
    onHandAfter: after.toString(),
    added,
    removed,
  };
  const delta = after.sub(before);
  if (delta.isZero() && added.length === 0 && removed.length === 0) return { ...result, movement: null };

  return withTransaction(ctx.db, () => {
    const movement = writeCount(ctx, params, { author, delta, override, result });
    return { ...result, movement };
  });
}

interface CountedUnits {
  listed: number;
  added: string[];
  removed: string[];
}

function compareWithStock(db: Db, params: CountSerials, imei: FailingImeis): CountedUnits {
  const { productId } = params;
  const { tenantId, outletId } = params.scope;
  const product = trackingOf(db, productId);
  if (!product) {
    throw new SerialTrackingError(
      'this product is not tracked by serial number: count it with a stock adjustment',
    );
  }
  const given = serialList(params.serials);
  if (given.length > MAX_SERIALS_PER_COUNT) {
    throw new SerialInvalidError(`at most ${MAX_SERIALS_PER_COUNT} serial numbers per count`);
  }
  const listed = new Set<string>();
  assertNoDuplicates(
    given.map((serial) => normaliseSerial(serial, product.tracking)),
    listed,
  );

  const inStock = new Set(serialsInStock(db, tenantId, outletId, productId));
  const added = [...listed].filter((serial) => !inStock.has(serial));
  const removed = [...inStock].filter((serial) => !listed.has(serial));
  screenCheckDigits(db, { productId, tracking: product.tracking, serials: added, imei });
  assertCanStockIn(db, { tenantId, productId, serials: added });
  return { listed: listed.size, added, removed };
}

interface Decision {
  author: Author;
  delta: Fixed;
  override: ImeiOverridePlan | null;
  result: Omit<SerialCount, 'movement'>;
}

function writeCount(ctx: EngineContext, params: CountSerials, decision: Decision): MovementRecord | null {
  const { productId } = params;
  const { outletId } = params.scope;
  const { author, delta, result } = decision;
  const { tenantId, deviceId, staffId } = author;
  const at = new Date().toISOString();
  const note = params.note?.trim() || null;
  const movement = delta.isZero()
    ? null
    : insertStockMovement(ctx, {
        ...author,
        outletId,
        productId,
        quantityDelta: delta,
        reason: 'count',
        unitCost: null,
        supplierId: null,
        note: note ?? 'Inventaire des numéros de série',
        occurredAt: at,
      });
  const documentId = movement?.movementId ?? newId();

  const change: Omit<SerialChange, 'kind'> = {
    tenantId,
    outletId,
    productId,
    staffId,
    at,
    businessDate: businessDateNow(ctx.db, tenantId),
    documentId,
    note,
  };
  const events = [
    ...stockOut(ctx.db, { ...change, kind: 'count_removed', serials: result.removed }),
    ...stockIn(ctx.db, { ...change, kind: 'count_added', serials: result.added }),
  ];
  recordImeiOverride(ctx, decision.override, { ...author, operation: 'serial_count', documentId });
  const { productId: _, ...detail } = result;
  ctx.audit({
    ...author,
    action: 'stock.serial_count',
    subjectType: 'product',
    subjectId: productId,
    detail: { ...detail, movementId: movement?.movementId ?? null },
  });
  enqueueSerialEvents(ctx.enqueue, { tenantId, deviceId, aggregateId: documentId, events, occurredAt: at });
  return movement;
}
