import { Fixed } from '@kavru/decimal/fixed';
import { newId } from '@kavru/domain/ids-and-hashes';
import { isZeroAmount } from '@kavru/domain/money';
import type { EngineContext } from '../context-types.ts';
import { ticketPriceGroup } from '../customers/price-groups.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';
import {
  assertGoodsBack,
  type ExchangeAmounts,
  exchangePriceCustomer,
  type GoodsToExchange,
  priceNewLines,
  settleExchange,
} from './exchange-settlement.ts';
import { postReturnInTx, type ReturnPosting } from './post-return.ts';
import type { Return } from './return-record.ts';
import { getSaleRowForReturn, refuseCafeSale } from './return-request.ts';

export interface ExchangeQuote extends ExchangeAmounts {
  /** What the refund takes off the customer's carnet first, if anything. */
  refundToCredit?: string;
  /** This and the next only when a customer group's prices apply to the new goods. */
  priceGroup?: { groupId: string; name: string };
  newLines?: { productId: string; unitPrice: string; listUnitPrice?: string }[];
}

/** What an exchange would come to. Anybody signed in may ask: a cashier does before calling a manager. */
export function quoteExchange(ctx: EngineContext, request: GoodsToExchange): ExchangeQuote {
  const { db } = ctx;
  const { scope, deviceId, originalSaleId, newLines } = request;
  const { tenantId } = scope;
  const { staffId } = ctx.auth(request.sessionId, tenantId, deviceId);
  refuseCafeSale(db, tenantId, originalSaleId);
  assertGoodsBack(request);
  const sale = getSaleRowForReturn(db, originalSaleId, tenantId);
  const priceGroup = ticketPriceGroup(ctx, tenantId, exchangePriceCustomer(db, request), staffId);
  const priced = newLines.length === 0 ? null : priceNewLines(db, request, { priceGroup, at: Date.now() });

  const { refundCash, refundToCredit } = previewReturn(ctx, {
    request: {
      returnId: newId(),
      originalSaleId,
      scope,
      deviceId,
      deviceEpoch: request.deviceEpoch,
      sessionId: request.sessionId,
      businessDate: request.businessDate,
      reason: request.reason || 'preview',
      lines: request.returnLines,
    },
    staffId,
    sale,
    preview: true,
  });
  const scale = moneyScaleIn(db, tenantId);
  const { amounts } = settleExchange(
    Fixed.fromString(refundCash!, scale),
    priced?.total ?? Fixed.zero(scale),
  );
  const quote = { ...amounts, ...(!isZeroAmount(refundToCredit!) && { refundToCredit }) };
  if (!priceGroup || !priced?.basket.groupPriced) return quote;
  return {
    ...quote,
    priceGroup: { groupId: priceGroup.groupId, name: priceGroup.name },
    newLines: priced.basket.lines.map(({ productId, unitPrice, listUnitPrice }) => ({
      productId,
      unitPrice,
      ...(listUnitPrice !== undefined && { listUnitPrice }),
    })),
  };
}

/** Carries the result out of a transaction that must not be kept. */
class PreviewDone extends Error {
  readonly result: Return;

  constructor(result: Return) {
    super('the previewed return is taken back');
    this.result = result;
  }
}

/** The return itself says what it would pay, to the centime. Then it is undone, its credit note's number included. */
function previewReturn(ctx: EngineContext, posting: ReturnPosting): Return {
  try {
    return withTransaction(ctx.db, () => {
      throw new PreviewDone(postReturnInTx(ctx, posting));
    });
  } catch (error) {
    if (error instanceof PreviewDone) return error.result;
    throw error;
  }
}
