/*
 * Posts one sale inside a transaction that the caller has opened. postSaleInTx plans the sale,
 * draws an id and a receipt number, and passes them on as one NewSale from which the smaller
 * writers take what they need. The sale row goes in first, because later steps update it or refer
 * to its id; points, carnet, lines, tenders, cash, tip and audit follow. Only then is the stored
 * sale read back, completed with the fiscal result and queued for the cloud. Rows, audit entries
 * and events take their time from plan.postedAt, so they agree on when the sale happened.
 */
import { Fixed } from '@kavru/decimal/fixed';
import { formatOrderNumber } from '@kavru/domain/cafe/order-numbers';
import { countryPack } from '@kavru/domain/country-packs';
import { type FiscalResult, fiscalOnIssue } from '@kavru/domain/fiscal';
import { newId } from '@kavru/domain/ids-and-hashes';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { utcOffsetMinutes } from '@kavru/domain/time/local-time';
import { expandOptionIds } from '../basket/option-keys.ts';
import type { SaleLineRequest } from '../basket/requests.ts';
import type { EngineContext } from '../context-types.ts';
import { ensureCustomerProfileQueued } from '../customers/cloud-events.ts';
import { addLedgerEntryInTx } from '../customers/credit-ledger.ts';
import { addPointsEntryInTx, earnLoyaltyInTx, type PointsChange } from '../loyalty/points-ledger.ts';
import { enqueueSale } from '../outbox.ts';
import type { PricedLine } from '../pricing/priced-line.ts';
import { usableRecipe } from '../recipes/dishes/recipe-plan.ts';
import { writeRecipeConsumptionInTx } from '../recipes/sale-recipes.ts';
import { enqueueSerialEvents, type SentSerialEvent } from '../serials/events.ts';
import type { SerialPlan } from '../serials/line-check.ts';
import { warrantyEnd } from '../serials/serial-text.ts';
import { stockOut } from '../serials/units.ts';
import { chargeCreditAllowanceInTx } from '../shared-tills/credit-share.ts';
import { chargeLoyaltyAllowanceInTx } from '../shared-tills/points-share.ts';
import { insertCashMovement } from '../shifts/cash-movements.ts';
import { requireOpenShift } from '../shifts/open-shift.ts';
import { consumeStockForSaleLine } from '../stock/lot-allocation.ts';
import { nextDocumentNumber } from './document-numbers.ts';
import { planSale, type SalePlan, type SalePosting } from './sale-plan.ts';
import { getSaleById } from './sale-record.ts';
import { insertReceiptOwed, insertSale, insertSaleLine, insertTender } from './sale-rows.ts';
import type { Sale } from './sale-types.ts';
import { insertTipRow } from './tips.ts';

/** A sale while its rows are written. */
interface NewSale extends SalePosting {
  /**
   * Worked out once by planSale. The writers read amounts, time and customers from here instead of
   * computing them again, which keeps the sale row, ledgers and audit trail in agreement.
   */
  plan: SalePlan;
  saleId: string;
  /**
   * Stands on the sale row, and is also given as the document number to sold serial units and to
   * the fiscal adapter.
   */
  receiptNumber: string;
}

/**
 * Writes a sale with everything that belongs to it: stock, money, points, audit and the event for the cloud. Only
 * inside the caller's transaction, where any refusal takes it all back, the ticket number included.
 */
export function postSaleInTx(ctx: EngineContext, posting: SalePosting): Sale {
  const { db } = ctx;
  const { request } = posting;
  const { tenantId, registerId } = request.scope;
  // Comes before the number is drawn, so a sale refused in planning never gets as far as the
  // register's number sequence.
  const plan = planSale(ctx, posting);
  const saleId = newId();
  const receiptNumber = nextDocumentNumber(db, registerId, 'sale');
  const sale: NewSale = { ...posting, plan, saleId, receiptNumber };

  // Has to be the first write: SET_SPENDER and SET_FISCAL are updates by sale_id and would change
  // nothing if the row did not exist yet.
  writeSaleRow(ctx, sale);
  // Earning goes before spending because spendPoints must know whether points were earned before
  // it touches the loyalty columns of the sale.
  const earned = earnPoints(ctx, sale);
  spendPoints(ctx, sale, earned);
  chargeCarnet(ctx, sale);
  // The index ties a priced line to its request line and serial plan. A line without serial units
  // returns an empty array, which adds nothing to the collected events.
  const serialEvents = plan.basket.lines.flatMap((line, index) => writeLine(ctx, sale, line, index));
  for (const tender of request.tenders) insertTender(db, saleId, tender, plan.redemption);
  takeCash(ctx, sale);
  takeTip(ctx, sale);
  auditSale(ctx, sale);

  // Read only after lines and tenders are written, so that the record can include them. The row
  // was inserted above in the same transaction, hence the assertion that it exists.
  const posted = getSaleById(db, tenantId, saleId)!;
  introduceCustomers(ctx, sale, earned);
  const fiscal = reportToAuthority(ctx, sale);
  // The sale was read before the fiscal result was saved, so the result is added by hand. Null
  // adds no key.
  const record: Sale = { ...posted, ...(fiscal && { fiscal }) };
  // The allowance flags go into the cloud's copy only; the caller gets the record without them.
  const forCloud = {
    ...record,
    ...(plan.sharedCredit && { creditAllowance: true }),
    ...(plan.redemption?.shared && { loyaltyAllowance: true }),
  };
  enqueueSale(db, request, forCloud, posting.link);
  // Queued after the sale, under the sale's id, so that the units follow the sale they refer to.
  enqueueSerialEvents(ctx.enqueue, {
    tenantId,
    deviceId: request.deviceId,
    aggregateId: saleId,
    events: serialEvents,
    occurredAt: plan.postedAt,
  });
  insertReceiptOwed(db, saleId, plan.postedAt);
  return record;
}

/**
 * Amounts are stored as decimal strings, and parts that the sale lacks as null. Two customers can
 * stand here for different reasons: customerId is who owes the carnet part, priceCustomerId is
 * whose price group applied. The loyalty customer is not written here but by the points steps. The
 * time zone offset is that of plan.at, so the local time of the sale can be told later from the
 * row alone.
 */
function writeSaleRow({ db }: EngineContext, sale: NewSale): void {
  const { request, plan, paidOrder } = sale;
  const { basket, totals, paid, priceGroup } = plan;
  const { scope, basketDiscount } = request;
  insertSale(db, {
    saleId: sale.saleId,
    checkoutId: request.checkoutId,
    tenantId: scope.tenantId,
    entityId: scope.legalEntityId,
    outletId: scope.outletId,
    registerId: scope.registerId,
    deviceId: request.deviceId,
    deviceEpoch: request.deviceEpoch,
    staffId: sale.staffId,
    businessDate: request.businessDate,
    postedAt: plan.postedAt,
    calculationVersion: plan.calculationVersion,
    subtotal: totals.subtotal.toString(),
    taxTotal: totals.taxTotal.toString(),
    total: totals.total.toString(),
    cashTendered: paid.cash.toString(),
    changeGiven: plan.settlement.changeGiven.toString(),
    receivableAmount: paid.credit.toString(),
    customerId: carnetCustomer(sale),
    basketDiscountKind: basketDiscount?.kind ?? null,
    basketDiscountValue: basketDiscount?.value ?? null,
    basketDiscountReason: basketDiscount?.reason ?? null,
    basketDiscountTotal: basket.basketTotal?.toString() ?? null,
    receiptNumber: sale.receiptNumber,
    currency: plan.money.currency,
    utcOffsetMinutes: utcOffsetMinutes(plan.timeZone, plan.at),
    promotionBasketId: basket.promotionBasket?.promotionId ?? null,
    promotionBasketName: basket.promotionBasket?.name ?? null,
    promotionBasketTotal: basket.promotionBasket?.total.toString() ?? null,
    priceGroupId: priceGroup?.groupId ?? null,
    priceGroupName: priceGroup?.name ?? null,
    priceCustomerId: priceGroup?.customerId ?? null,
    cafeOrderId: paidOrder?.orderId ?? null,
    orderNumber: paidOrder?.orderNumber ?? null,
    orderMode: paidOrder?.mode ?? null,
    orderBusinessDate: paidOrder?.businessDate ?? null,
    ...orderReference(sale),
    tableId: paidOrder?.check?.tableId ?? null,
    tableLabel: paidOrder?.check?.tableLabel ?? null,
    covers: paidOrder?.check?.covers ?? null,
    serverStaffId: paidOrder?.check?.serverStaffId ?? null,
  });
}

/** Where tills share a kitchen, the ticket shows whose order it is. */
function orderReference({ request, paidOrder }: NewSale) {
  // Without a prefix both fields are null together, while the plain orderNumber still goes into
  // the row.
  if (!paidOrder?.prefix) return { orderRef: null, orderRegisterId: null };
  // An order that names no register of its own is taken to belong to the register that sells.
  return {
    orderRef: formatOrderNumber(paidOrder.orderNumber, paidOrder.prefix),
    orderRegisterId: paidOrder.registerId ?? request.scope.registerId,
  };
}

/** Who owes part of the sale; somebody named on a sale that is paid in full owes nothing. */
function carnetCustomer({ request, plan }: NewSale): string | null {
  // With a total of 100 of which 30 is on credit, this gives the request's customer; with 100 in
  // cash it gives null even if a customer is named. Null tells chargeCarnet to write nothing.
  return plan.paid.credit.isZero() ? null : (request.customerId ?? null);
}

// The customer's points and carnet

/** Points are earned on what is paid for good: neither on the carnet nor with other points. */
function earnPoints({ db }: EngineContext, { request, plan, saleId, staffId }: NewSale): PointsChange | null {
  // Null also stands for no loyalty customer, so callers must not take it as a failure.
  if (!request.loyaltyCustomerId) return null;
  // A total of 100 with 30 on the carnet and 20 paid in points earns on 50.
  return earnLoyaltyInTx(db, {
    tenantId: request.scope.tenantId,
    customerId: request.loyaltyCustomerId,
    saleId,
    paid: plan.totals.total.sub(plan.paid.credit).sub(plan.paid.points),
    staffId,
    at: plan.postedAt,
  });
}

/** With 0 points, the sale would name its customer only for a later exchange, and no report would count the visit. */
const SET_SPENDER = 'UPDATE sale SET loyalty_customer_id = ?, loyalty_points = NULL WHERE sale_id = ?';

/**
 * Books the redeemed points, makes sure that the sale names the customer, and leaves an audit
 * entry. A shared redemption is charged to the allowance as well, with the same points and time,
 * so the two records must stay in one transaction.
 */
function spendPoints(ctx: EngineContext, sale: NewSale, earned: PointsChange | null): void {
  const { request, plan, saleId, staffId } = sale;
  const { redemption, postedAt: at } = plan;
  if (!redemption) return;
  const { customerId, points, shared, approvedByStaffId } = redemption;
  const { tenantId } = request.scope;
  addPointsEntryInTx(ctx.db, { tenantId, customerId, kind: 'redeem', points, saleId, staffId, at });
  // The update also sets loyalty_points to NULL, so it runs only when this sale earned none.
  if (!earned) ctx.db.run(SET_SPENDER, customerId, saleId);
  // The trail keeps both the number of points and the money they paid for. The two approval fields
  // appear together, and only if somebody approved the redemption.
  auditOnSale(ctx, sale, 'loyalty.redeemed', {
    customerId,
    points,
    amount: plan.paid.points.toString(),
    shared,
    ...(approvedByStaffId !== null && { approvedByStaffId, approvalId: request.loyaltyApprovalId }),
  });
  if (shared) chargeLoyaltyAllowanceInTx(ctx.db, { tenantId, customerId, points, saleId, at });
}

/**
 * The amount is plan.paid.credit, the same value that the sale row holds as receivableAmount.
 * Changing one without the other would make the customer's ledger disagree with the sale.
 */
function chargeCarnet({ db }: EngineContext, sale: NewSale): void {
  const customerId = carnetCustomer(sale);
  if (customerId === null) return;
  const { request, plan, saleId, staffId } = sale;
  const { tenantId } = request.scope;
  const { credit: amount } = plan.paid;
  addLedgerEntryInTx(db, {
    tenantId,
    deviceId: request.deviceId,
    customerId,
    kind: 'credit_sale',
    amount,
    saleId,
    staffId,
    occurredAt: plan.postedAt,
  });
  // Shared credit is counted twice on purpose: in the customer's ledger above, and against the
  // allowance here, with the same amount.
  if (plan.sharedCredit) {
    chargeCreditAllowanceInTx(db, { tenantId, customerId, amount, saleId, at: plan.postedAt });
  }
}

/** The cloud has to know a customer before it hears what they bought. */
function introduceCustomers({ db }: EngineContext, sale: NewSale, earned: PointsChange | null): void {
  const { request, plan } = sale;
  // The redeeming customer goes before the earning one. The same id can stand in both places, for
  // somebody who owes part of the sale and also collects points; it is then passed on twice.
  const customers = [carnetCustomer(sale), plan.redemption?.customerId ?? earned?.customerId];
  for (const customerId of customers) {
    if (customerId) ensureCustomerProfileQueued(db, request.scope.tenantId, request.deviceId, customerId);
  }
}

// Lines and stock

/** Gives what the cloud is told about the units that the line sold. */
function writeLine(ctx: EngineContext, sale: NewSale, line: PricedLine, index: number): SentSerialEvent[] {
  // The lines of the request, the priced basket and the serial plans run in parallel. Sorting or
  // filtering one of them alone would give a line another line's lot or serial numbers.
  const input = sale.request.lines[index]!;
  const units = sale.plan.serials[index] ?? null;
  // The line is stored first because units and stock movements refer to its id. The copies passed
  // on below carry this id in place of whatever the priced line held.
  const lineId = insertSaleLine(ctx.db, sale.saleId, line);
  const events = units ? sellUnits(ctx, sale, { ...line, lineId }, units) : [];
  takeFromStock(ctx, sale, { ...line, lineId }, input);
  return events;
}

/**
 * Takes the line's units out of stock as sold, tied to the sale, its line and its receipt number.
 * The unit's customer is the price customer, else the loyalty customer, else who owes on the
 * carnet; an empty id counts as missing. The warranty runs from the business date, not from the
 * clock, so a sale after midnight that still belongs to the previous business day counts from that
 * day.
 */
function sellUnits(
  { db }: EngineContext,
  sale: NewSale,
  { productId, lineId }: PricedLine,
  { serials, warrantyMonths }: SerialPlan,
): SentSerialEvent[] {
  const { request, plan, saleId } = sale;
  const { tenantId, outletId } = request.scope;
  return stockOut(db, {
    kind: 'sold',
    tenantId,
    outletId,
    productId,
    serials,
    staffId: sale.staffId,
    at: plan.postedAt,
    businessDate: request.businessDate,
    documentId: saleId,
    documentNumber: sale.receiptNumber,
    saleId,
    saleLineId: lineId,
    customerId: request.priceCustomerId || request.loyaltyCustomerId || carnetCustomer(sale),
    warrantyEndsOn: warrantyEnd(request.businessDate, warrantyMonths),
  });
}

/** What is made by a recipe takes its ingredients, unless the cashier chose a lot of the finished product. */
function takeFromStock(
  { db }: EngineContext,
  { request, plan, saleId }: NewSale,
  line: PricedLine,
  { lotId }: SaleLineRequest,
): void {
  const { tenantId, outletId } = request.scope;
  const { productId, lineId } = line;
  // What both ways of consuming stock need. The quantity is parsed from its decimal string at
  // QUANTITY_SCALE, so no floating-point rounding comes in.
  const sold = {
    tenantId,
    outletId,
    saleId,
    lineId,
    quantity: Fixed.fromString(line.quantity, QUANTITY_SCALE),
    businessDate: request.businessDate,
    at: plan.postedAt,
  };
  // A chosen lot wins over the recipe; an empty lotId counts as none. A product without a usable
  // recipe is taken from its own stock instead.
  const recipe = plan.recipes && !lotId ? usableRecipe(plan.recipes, productId) : null;
  if (plan.recipes && recipe) {
    const optionIds = expandOptionIds(line.modifiers);
    writeRecipeConsumptionInTx(db, { ...sold, plan: plan.recipes, recipe, optionIds });
  } else {
    consumeStockForSaleLine(db, { ...sold, productId, lotId: lotId || null });
  }
}

// Cash

function takeCash({ db }: EngineContext, { request, plan, saleId }: NewSale): void {
  const { cashGoods: amount } = plan.settlement;
  // A sale without cash for goods leaves here, before the open shift is asked for, and adds no
  // movement of zero to the till.
  if (amount.isZero()) return;
  const { tenantId, registerId } = request.scope;
  const shiftId = requireOpenShift(db, tenantId, registerId, 'selling');
  const occurredAt = plan.postedAt;
  insertCashMovement(db, { tenantId, registerId, shiftId, kind: 'cash_sale', amount, saleId, occurredAt });
}

/**
 * A tip gets its own row and audit entry, apart from the cash movement of the sale. It needs an
 * open shift whatever its method, so a tip by card is refused as well if none is open.
 */
function takeTip(ctx: EngineContext, sale: NewSale): void {
  const { request, plan, saleId, staffId, tip } = sale;
  if (!tip) return;
  const { tenantId, registerId } = request.scope;
  const { amount, method } = tip;
  insertTipRow(ctx.db, {
    saleId,
    tenantId,
    registerId,
    shiftId: requireOpenShift(ctx.db, tenantId, registerId, 'selling'),
    staffId,
    deviceId: request.deviceId,
    method,
    amount,
    businessDate: request.businessDate,
    occurredAt: plan.postedAt,
  });
  auditOnSale(ctx, sale, 'sale.tip', { amount: amount.toString(), method });
}

// Audit and authorities

function auditOnSale(ctx: EngineContext, sale: NewSale, action: string, detail: object): void {
  // Shared by the entries for points, tip and posting, which therefore name the same subject,
  // staff member and time and differ only in action and detail.
  const { request, saleId, staffId, plan } = sale;
  ctx.audit({
    tenantId: request.scope.tenantId,
    deviceId: request.deviceId,
    staffId,
    action,
    subjectType: 'sale',
    subjectId: saleId,
    detail,
    occurredAt: plan.postedAt,
  });
}

/** Whatever made the sale cheaper than the shop's own prices stands in the trail, with who gave it and why. */
function auditSale(ctx: EngineContext, sale: NewSale): void {
  const { request, plan } = sale;
  const { lines, basketTotal } = plan.basket;
  // The loose comparison leaves out both null and undefined but keeps an override of zero, so
  // goods given away are recorded too. The index must match the request's lines.
  const overridden = lines.filter((_line, index) => request.lines[index]?.unitPriceOverride != null);
  const discounted = lines.filter((line) => line.discountAmount !== null);
  const { priceGroup } = plan;
  const { basketDiscount } = request;
  // The total is always there; each other key appears only if something of its kind applied, so a
  // plain sale leaves a short entry. For a basket discount, shares lists all lines, to show how
  // the total was spread over them.
  auditOnSale(ctx, sale, 'sale.posted', {
    total: plan.totals.total.toString(),
    ...(overridden.length > 0 && {
      priceOverrides: overridden.map(({ productId, unitPrice, overrideReason: reason }) => ({
        productId,
        unitPrice,
        reason,
      })),
    }),
    ...(discounted.length > 0 && {
      discounts: discounted.map(({ productId, discountAmount, discountReason: reason }) => ({
        productId,
        discountAmount,
        reason,
      })),
    }),
    ...(priceGroup && {
      priceGroup: {
        groupId: priceGroup.groupId,
        name: priceGroup.name,
        customerId: priceGroup.customerId,
      },
    }),
    ...(basketDiscount && {
      basketDiscount: {
        kind: basketDiscount.kind,
        value: basketDiscount.value,
        reason: basketDiscount.reason,
        total: basketTotal?.toString() ?? null,
        shares: lines.map(({ productId, basketDiscountShare: share }) => ({ productId, share })),
      },
    }),
  });
}

const SET_FISCAL = 'UPDATE sale SET fiscal_json = ? WHERE sale_id = ?';

/** Null in a country that wants no report of sales. */
function reportToAuthority({ db }: EngineContext, sale: NewSale): FiscalResult | null {
  const { request, plan, saleId } = sale;
  // The country of the plan decides which adapter answers. It gets the receipt number and the
  // total as they stand on the sale row.
  const fiscal = fiscalOnIssue(countryPack(plan.country).fiscal.adapter, {
    kind: 'sale',
    id: saleId,
    tenantId: request.scope.tenantId,
    number: sale.receiptNumber,
    total: plan.totals.total.toString(),
    at: plan.postedAt,
  });
  // Without a result the column stays as the insert left it. Otherwise the row keeps the same
  // result that the caller and the cloud receive.
  if (fiscal) db.run(SET_FISCAL, JSON.stringify(fiscal), saleId);
  return fiscal;
}
