/*
 * Follows a purchase from the order through receipt and invoice to payment or return, one request
 * per action. The types are cut out of the route answers: the overview lists suppliers and orders,
 * and a single order holds its lines and receipts.
 */
import { call } from '../request.ts';
import type { Answer, Body, Item } from '../routes.ts';

export type PurchasingOverview = Answer<'GET /api/purchasing/overview'>;
export type SupplierBalance = Item<PurchasingOverview['suppliers']>;
export type ListedPurchaseOrder = Item<PurchasingOverview['purchaseOrders']>;
export type PurchaseOrder = Answer<'GET /api/purchase-orders/:poId'>;
export type PurchaseOrderLine = Item<PurchaseOrder['lines']>;
/**
 * A receipt as it is listed within an order; `ReceiptRequest` is what is sent to book one.
 */
export type ReceiptSummary = Item<PurchaseOrder['receipts']>;
export type ReceiptRequest = Body<'POST /api/supplier-receipts'>;
export type SupplierAccount = Answer<'GET /api/suppliers/:supplierId/statement'>;
/**
 * The statement alone, without whatever else the answer about the supplier carries.
 */
export type SupplierStatement = SupplierAccount['statement'];

/** Orders to suppliers, what they deliver, and what the shop owes them. */
export const purchasingApi = {
  /** With the newest `limit` orders, or else all. */
  overview: (limit?: number) => call('GET /api/purchasing/overview', { limit }),
  purchaseOrder: (poId: string) => call('GET /api/purchase-orders/:poId', { poId }),
  createPurchaseOrder: (order: Body<'POST /api/purchase-orders'>) => call('POST /api/purchase-orders', order),
  sendPurchaseOrder: (poId: string) => call('POST /api/purchase-orders/:poId/send', { poId }),
  // The reason may be `null` but not forgotten: it is a required argument, and `null` is sent as
  // such.
  closePurchaseOrder: (poId: string, reason: string | null) =>
    call('POST /api/purchase-orders/:poId/close', { poId, reason }),
  receive: (receipt: ReceiptRequest) => call('POST /api/supplier-receipts', receipt),

  statement: (supplierId: string) => call('GET /api/suppliers/:supplierId/statement', { supplierId }),
  // The body goes out just as the caller built it; nothing is added here, nor for payments and
  // returns.
  recordInvoice: (invoice: Body<'POST /api/supplier-invoices'>) =>
    call('POST /api/supplier-invoices', invoice),
  recordPayment: (payment: Body<'POST /api/supplier-payments'>) =>
    call('POST /api/supplier-payments', payment),
  returnToSupplier: (goods: Body<'POST /api/supplier-returns'>) => call('POST /api/supplier-returns', goods),
};
