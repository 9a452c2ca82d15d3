import { isCalendarDate } from '@kavru/domain/time/local-time';
import { currentOrderPrefix } from '../cafe/order-numbers.ts';
import { assertCafeEnabled } from '../cafe/pack-switch.ts';
import { getProduct } from '../catalogue/product-record.ts';
import { CLOCK_SKEW_MS, instantOfChange } from '../change-instants.ts';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { ensureCafeProductRow } from './product-settings.ts';

// A mark is the business date for which it holds, so it lapses by itself and nothing has to be reset.

export interface SoldOutMark {
  soldOut: boolean;
  businessDate: string;
}

export interface SetSoldOut extends StaffRequest, SoldOutMark {
  productId: string;
}

export function assertSoldOutMark({ soldOut, businessDate }: SoldOutMark): void {
  if (typeof businessDate !== 'string' || !isCalendarDate(businessDate)) {
    throw new RangeError(`invalid business date ${JSON.stringify(businessDate)}`);
  }
  if (typeof soldOut !== 'boolean') throw new RangeError('soldOut must be a boolean');
}

/**
 * When and at which till it changed decides between the marks of two tills. No other till takes an instant far ahead, so
 * one from a day when this till's clock was wrong is not outdone.
 */
export function instantOfMark(stored: { changedAt: string | null } | undefined): string {
  const changedAt = Date.parse(stored?.changedAt ?? '');
  return instantOfChange(changedAt <= Date.now() + CLOCK_SKEW_MS ? stored?.changedAt : null);
}

const PRODUCT_CHANGED = 'SELECT sold_out_changed_at AS changedAt FROM cafe_product WHERE product_id = ?';
const MARK_PRODUCT = `UPDATE cafe_product SET sold_out_business_date = @businessDate, sold_out_by_staff_id = @staffId,
    updated_at = @now, sold_out_changed_at = @changedAt, sold_out_changed_by = @prefix
  WHERE product_id = @productId`;

/** Whoever stands at the till may say that something has run out, also under a menu from the back office. */
export function setSoldOut(ctx: EngineContext, p: SetSoldOut): void {
  const { db } = ctx;
  const { tenantId, deviceId, productId, soldOut, businessDate } = p;
  const { staffId } = ctx.auth(p.sessionId, tenantId, deviceId);
  assertCafeEnabled(db, tenantId);
  assertSoldOutMark(p);
  getProduct(db, productId, tenantId);

  withTransaction(db, () => {
    const now = new Date().toISOString();
    ensureCafeProductRow(db, tenantId, productId, now);
    db.run(MARK_PRODUCT, {
      productId,
      businessDate: soldOut ? businessDate : null,
      staffId: soldOut ? staffId : null,
      now,
      changedAt: instantOfMark(db.get(PRODUCT_CHANGED, productId)),
      prefix: currentOrderPrefix(db, tenantId),
    });
    ctx.audit({
      tenantId,
      deviceId,
      staffId,
      action: 'cafe.product_sold_out',
      subjectType: 'product',
      subjectId: productId,
      detail: { productId, soldOut, businessDate },
    });
  });
}

const SOLD_OUT = 'SELECT product_id FROM cafe_product WHERE tenant_id = ? AND sold_out_business_date = ?';
const PRODUCT_SOLD_OUT = `${SOLD_OUT} AND product_id = ?`;

export function soldOutProducts(db: Db, tenantId: string, businessDate: string): Set<string> {
  return new Set(
    db.all<{ product_id: string }>(SOLD_OUT, tenantId, businessDate).map((row) => row.product_id),
  );
}

export function isSoldOut(db: Db, tenantId: string, productId: string, businessDate: string): boolean {
  return db.get(PRODUCT_SOLD_OUT, tenantId, businessDate, productId) !== undefined;
}
