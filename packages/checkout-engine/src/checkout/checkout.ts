import { businessDateIn } from '@kavru/domain/time/local-time';
import type { SaleRequest } from '../basket/requests.ts';
import type { EngineContext } from '../context-types.ts';
import { CustomerGroupPricingError } from '../customers/price-groups.ts';
import { assertDeviceEpoch, deviceInScope } from '../devices/identity.ts';
import { getLocaleSettings } from '../locale/settings.ts';
import { closeDraftInTx, requireOpenDraft } from '../sales/parked-baskets.ts';
import { postSaleInTx } from '../sales/post-sale.ts';
import { getSaleByCheckoutId, getSaleById } from '../sales/sale-record.ts';
import { validateSaleRequest } from '../sales/sale-request.ts';
import type { Sale } from '../sales/sale-types.ts';
import { type ParsedTip, parseTip } from '../sales/tender-settlement.ts';
import { getTipSetting, TipsDisabledError } from '../sales/tips.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import { addToPaidOrder, type Payment, payNow, payOpenOrder } from './cafe-payments.ts';

/**
 * Takes the payment of a basket or a café order. A till that lost the answer sends the request again: it gets the sale
 * that the first attempt posted, whatever the repeated request says.
 */
export function checkout(ctx: EngineContext, request: SaleRequest): Sale {
  const { db } = ctx;
  const { scope, deviceId, draftId } = request;
  const { tenantId } = scope;
  assertDeviceEpoch(deviceInScope(db, deviceId, scope), request.deviceEpoch);
  const { staffId } = ctx.auth(request.sessionId, tenantId, deviceId);
  const posted = getSaleByCheckoutId(db, tenantId, request.checkoutId);
  if (posted) return posted;

  const payment = paymentOf(ctx, request, staffId);
  if (typeof payment === 'string') return getSaleById(db, tenantId, payment)!;
  validateSaleRequest(ctx, { ...request, lines: [...payment.lines] }, staffId);
  const tip = tipOf(ctx, request);
  if (draftId) requireOpenDraft(db, tenantId, deviceId, draftId);

  return withTransaction(db, () => {
    const sale = payment.postInTx(tip);
    if (draftId) {
      closeDraftInTx(ctx, { tenantId, deviceId, draftId, staffId }, { convertedSaleId: sale.saleId });
    }
    return sale;
  });
}

/** What is about to be paid, or the id of the sale that paid this café order before. */
function paymentOf(ctx: EngineContext, request: SaleRequest, staffId: string): Payment | string {
  const { cafeAddition, cafeOrderId, cafeOrder, lines } = request;
  if (!cafeAddition && !cafeOrderId && !cafeOrder) {
    return { lines, postInTx: (tip) => postSaleInTx(ctx, { request, staffId, tip }) };
  }
  if (request.priceCustomerId) {
    throw new CustomerGroupPricingError('customer group prices do not apply to café or restaurant orders');
  }
  const { timeZone } = getLocaleSettings(ctx.db, request.scope.tenantId);
  const dated = { ...request, businessDate: request.businessDate || businessDateIn(timeZone) };
  if (cafeAddition) return addToPaidOrder(ctx, dated, cafeAddition, staffId);
  return cafeOrderId
    ? payOpenOrder(ctx, dated, cafeOrderId, staffId)
    : payNow(ctx, dated, cafeOrder!, staffId);
}

function tipOf(ctx: EngineContext, { scope, tip }: SaleRequest): ParsedTip | null {
  const parsed = parseTip(tip, moneyScaleIn(ctx.db, scope.tenantId));
  if (parsed && !getTipSetting(ctx.db, scope.tenantId).enabled) throw new TipsDisabledError();
  return parsed;
}
