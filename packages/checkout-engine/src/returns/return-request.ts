import { normaliseMobileMoneyReference } from '@kavru/domain/mobile-money-statement';
import {
  assertMobileMoneyProvider,
  type MobileMoneyProvider,
  RETURN_REASON_CODES,
  type ReturnReasonCode,
} from '@kavru/domain/payment-methods';
import type { PostingRequest } from '../devices/identity.ts';
import { TenantIsolationError } from '../errors.ts';
import { CafeSaleUseCafeRefundError } from '../order-book/order-errors.ts';
import { SaleNotFoundError } from '../sales/errors.ts';
import { isRefTenant } from '../shared-tills/reference-tenant.ts';
import type { Db } from '../store/db.ts';
import { CrossTillReturnNotAllowedError } from './cross-till-returns.ts';
import { ReturnReasonInvalidError } from './errors.ts';

export interface ReturnLineRequest {
  originalLineId: string;
  /** With at most three decimals. */
  quantity: string;
  /** The units that come back, when the line sold serial numbers. */
  serials?: string[] | null | undefined;
}

/** What the till sends to take goods of a posted sale back. */
export interface ReturnRequest extends PostingRequest {
  /** Made once for each return and repeated with every retry of it. */
  returnId: string;
  originalSaleId: string;
  businessDate: string;
  reason: string;
  reasonCode?: ReturnReasonCode | null | undefined;
  /** One sale line may come several times. */
  lines: ReturnLineRequest[];
  /** Lines that the kitchen never made: their ingredients are not written off. */
  notPreparedLineIds?: string[] | undefined;
  /** Only from the refund of a café order. */
  preparedLineIds?: string[] | undefined;
  /** Pays what the sale took by mobile money back by mobile money. */
  refundMobileMoney?: { provider: MobileMoneyProvider; reference: string } | null | undefined;
  /** A manager's approval, for a cashier who may not refund. */
  approvalId?: string | null | undefined;
}

/** The columns of a sale that decide over its return. */
export interface ReturnedSaleRow {
  sale_id: string;
  tenant_id: string;
  customer_id: string | null;
  currency: string | null;
  total: string;
  receivable_amount: string;
  loyalty_customer_id: string | null;
  loyalty_points: number | null;
}

const SALE_TO_RETURN = `SELECT sale_id, tenant_id, customer_id, currency, total, receivable_amount,
    loyalty_customer_id, loyalty_points
  FROM sale WHERE sale_id = ?`;

/** With `allowReference` also the copy of a sale that another till of the tenant made. */
export function getSaleRowForReturn(
  db: Db,
  saleId: string,
  tenantId: string,
  { allowReference = false }: { allowReference?: boolean } = {},
): ReturnedSaleRow {
  const sale = db.get<ReturnedSaleRow>(SALE_TO_RETURN, saleId);
  if (!sale) throw new SaleNotFoundError(`sale ${saleId} not found`);
  if (sale.tenant_id === tenantId) return sale;
  if (!isRefTenant(tenantId, sale.tenant_id)) {
    throw new TenantIsolationError(`sale ${saleId} belongs to a different tenant`);
  }
  if (allowReference) return sale;
  throw new CrossTillReturnNotAllowedError(
    'a sale made on another till can be returned here, not exchanged: return it, then ring up the new items',
  );
}

const CAFE_ORDER_OF_SALE = `SELECT cafe_order_id AS orderId FROM sale
  WHERE sale_id = ? AND tenant_id = ? AND cafe_order_id IS NOT NULL`;

/** A café order is refunded from the order, which knows what the kitchen made. An unknown sale passes. */
export function refuseCafeSale(db: Db, tenantId: string, saleId: string): void {
  const order = db.get<{ orderId: string }>(CAFE_ORDER_OF_SALE, saleId, tenantId);
  if (order) throw new CafeSaleUseCafeRefundError(saleId, order.orderId);
}

export function validateReturnReason({
  reason,
  reasonCode,
}: Pick<ReturnRequest, 'reason' | 'reasonCode'>): void {
  if (reasonCode === undefined || reasonCode === null) return;
  if (!RETURN_REASON_CODES.includes(reasonCode)) {
    throw new ReturnReasonInvalidError(`unknown return reason code '${reasonCode}'`);
  }
  if (reasonCode === 'other' && reason.trim() === '') {
    throw new ReturnReasonInvalidError('reason "other" needs a note');
  }
}

/** Café lines of a return that were not prepared, so their ingredients go back to stock. */
export function assertNotPreparedLineIds(value: unknown): asserts value is string[] | undefined {
  if (value === undefined) return;
  if (!Array.isArray(value) || value.some((id) => typeof id !== 'string')) {
    throw new RangeError('notPreparedLineIds must be a list of original line ids');
  }
}

export interface MobileMoneyRefund {
  provider: MobileMoneyProvider;
  reference: string;
}

/** Null when the refund is not asked by mobile money. */
export function refundMobileMoneyOf({
  refundMobileMoney: asked,
}: Pick<ReturnRequest, 'refundMobileMoney'>): MobileMoneyRefund | null {
  if (!asked) return null;
  const { provider } = asked;
  assertMobileMoneyProvider(provider, 'refund');
  return { provider, reference: normaliseMobileMoneyReference(asked.reference, 'refund') };
}
