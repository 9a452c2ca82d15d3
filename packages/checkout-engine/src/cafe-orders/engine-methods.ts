import { reads, writes } from '../contexts.ts';
import { cancelOrder } from './cancel-order.ts';
import { cafeCloudFactsStatus, enqueueCafeCloudFacts } from './cloud-facts.ts';
import { getCafeOrder, listCafeOrders } from './order-detail.ts';
import { cafeRefundApprovalRequest, refundOrder } from './refund-order.ts';
import { reviseOrder } from './revise-order.ts';
import { sendOrder } from './send-order.ts';

export const cafeOrderMethods = {
  // It needs the context to know which stations have a printer.
  getCafeOrder: writes(getCafeOrder),
  listCafeOrders: reads(listCafeOrders),

  sendCafeOrder: writes(sendOrder),
  reviseCafeOrder: writes(reviseOrder),
  cancelCafeOrder: writes(cancelOrder),
  refundCafeOrder: writes(refundOrder),
  cafeRefundApprovalRequest: writes(cafeRefundApprovalRequest),

  cafeCloudFactsStatus: reads(cafeCloudFactsStatus),
  enqueueCafeCloudFacts: reads(enqueueCafeCloudFacts),
};
