/*
 * Gathers the order functions into one object of engine methods. The wrapper follows the
 * function's first parameter: withContext for one that takes the engine context, withDb for one
 * that needs the database alone. A function under the wrong wrapper would get the wrong first
 * argument.
 */
import { withContext, withDb } from '../contexts.ts';
import { cancelOrder } from './cancel-order.ts';
import { cafeCloudFactsStatus, enqueueCafeCloudFacts } from './cloud-facts.ts';
import { getCafeOrder, listCafeOrders } from './order-detail.ts';
import { cafeRefundApprovalRequest, refundOrder } from './refund-order.ts';
import { reviseOrder } from './revise-order.ts';
import { sendOrder } from './send-order.ts';

export const cafeOrderMethods = {
  // It needs the context to know which stations have a printer.
  getCafeOrder: withContext(getCafeOrder),
  listCafeOrders: withDb(listCafeOrders),

  sendCafeOrder: withContext(sendOrder),
  reviseCafeOrder: withContext(reviseOrder),
  cancelCafeOrder: withContext(cancelOrder),
  refundCafeOrder: withContext(refundOrder),
  cafeRefundApprovalRequest: withContext(cafeRefundApprovalRequest),

  cafeCloudFactsStatus: withDb(cafeCloudFactsStatus),
  enqueueCafeCloudFacts: withDb(enqueueCafeCloudFacts),
};
