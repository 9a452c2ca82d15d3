import { reads, readsWithPauses, writes } from '../contexts.ts';
import { applyInboundCentralOrders, centralPurchaseState, setSuppliersPushedHash } from './central-orders.ts';
import { countPurchaseOrders, getPurchaseOrder, listPurchaseOrders } from './purchase-order-view.ts';
import { closePurchaseOrder, createPurchaseOrder, sendPurchaseOrder } from './purchase-orders.ts';
import { listSupplierReceipts } from './receipt-view.ts';
import { supplierBalances, supplierStatement } from './supplier-account.ts';
import { listSupplierInvoices, recordSupplierInvoice } from './supplier-invoices.ts';
import { recordSupplierPayment } from './supplier-payments.ts';
import { receiveSupplierGoods } from './supplier-receipts.ts';
import { returnToSupplier } from './supplier-returns.ts';

export const purchasingMethods = {
  // Orders
  createPurchaseOrder: writes(createPurchaseOrder),
  sendPurchaseOrder: writes(sendPurchaseOrder),
  closePurchaseOrder: writes(closePurchaseOrder),
  getPurchaseOrder: reads(getPurchaseOrder),
  countPurchaseOrders: reads(countPurchaseOrders),
  listPurchaseOrders: readsWithPauses(listPurchaseOrders),

  // Orders of the back office
  applyInboundCentralOrders: writes(applyInboundCentralOrders),
  centralPurchaseState: reads(centralPurchaseState),
  setSuppliersPushedHash: reads(setSuppliersPushedHash),

  // Goods
  receiveSupplierGoods: writes(receiveSupplierGoods),
  listSupplierReceipts: reads(listSupplierReceipts),
  returnToSupplier: writes(returnToSupplier),

  // Money
  recordSupplierInvoice: writes(recordSupplierInvoice),
  listSupplierInvoices: reads(listSupplierInvoices),
  recordSupplierPayment: writes(recordSupplierPayment),
  supplierStatement: reads(supplierStatement),
  supplierBalances: reads(supplierBalances),
};
