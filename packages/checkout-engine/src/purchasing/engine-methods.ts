/*
 * Gathers the purchasing operations into one table of methods, grouped by orders, orders of the
 * back office, goods and money. It holds no rules of its own: each entry is a function from a
 * neighbouring module, wrapped so that its first argument is supplied.
 */
import { withContext, withDb, withDbAndPauses } from '../contexts.ts';
import { applyInboundCentralOrders, centralPurchaseState, setSuppliersPushedHash } from './central-orders.ts';
import { countPurchaseOrders, getPurchaseOrder, listPurchaseOrders } from './purchase-order-view.ts';
import { closePurchaseOrder, createPurchaseOrder, sendPurchaseOrder } from './purchase-orders.ts';
import { listSupplierReceipts } from './receipt-view.ts';
import { supplierBalances, supplierStatement } from './supplier-account.ts';
import { listSupplierInvoices, recordSupplierInvoice } from './supplier-invoices.ts';
import { recordSupplierPayment } from './supplier-payments.ts';
import { receiveSupplierGoods } from './supplier-receipts.ts';
import { returnToSupplier } from './supplier-returns.ts';

/**
 * The wrapper has to match the function's first parameter: applyInboundCentralOrders takes the
 * engine context, while centralPurchaseState takes only the database. listPurchaseOrders is a
 * generator that yields between slices, so it needs the wrapper that handles pauses.
 */
export const purchasingMethods = {
  // Orders
  createPurchaseOrder: withContext(createPurchaseOrder),
  sendPurchaseOrder: withContext(sendPurchaseOrder),
  closePurchaseOrder: withContext(closePurchaseOrder),
  getPurchaseOrder: withDb(getPurchaseOrder),
  countPurchaseOrders: withDb(countPurchaseOrders),
  listPurchaseOrders: withDbAndPauses(listPurchaseOrders),

  // Orders of the back office
  applyInboundCentralOrders: withContext(applyInboundCentralOrders),
  centralPurchaseState: withDb(centralPurchaseState),
  setSuppliersPushedHash: withDb(setSuppliersPushedHash),

  // Goods
  receiveSupplierGoods: withContext(receiveSupplierGoods),
  listSupplierReceipts: withDb(listSupplierReceipts),
  returnToSupplier: withContext(returnToSupplier),

  // Money
  recordSupplierInvoice: withContext(recordSupplierInvoice),
  listSupplierInvoices: withDb(listSupplierInvoices),
  recordSupplierPayment: withContext(recordSupplierPayment),
  supplierStatement: withDb(supplierStatement),
  supplierBalances: withDb(supplierBalances),
};
