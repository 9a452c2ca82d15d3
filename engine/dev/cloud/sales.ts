import { sumOfStored } from '@kavru/checkout-engine/amounts';
import type { Return } from '@kavru/checkout-engine/returns/return-record';
import type { Sale } from '@kavru/checkout-engine/sales/sale-types';
import type { Db } from '@kavru/checkout-engine/store/db';
import { newId } from '@kavru/domain/ids-and-hashes';
import { recordsIn } from '@kavru/domain/json-values';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { type Call, type EventReaders, Refusal, type Routes, recordIn, textIn } from './calls.ts';
import { devices } from './devices.ts';
import { shelf } from './memory.ts';
import { addTo, CREDIT, POINTS, spend } from './shares.ts';

// The sales of all tills, so that one can take back what another sold, and nothing is taken back twice.

const RESERVATION_LIFE_MS = 10 * 60_000;
const MAX_FOUND = 20;

interface Goods {
  originalLineId: string;
  quantity: string;
}

interface ReturnedLine extends Goods {
  returnId: string;
  originalSaleId: string;
  deviceId: string;
  lineTotal: string;
  taxAmount: string;
}

/** A return that a till is about to make. */
interface Reservation {
  returnId: string;
  originalSaleId: string;
  deviceId: string;
  expiresAt: string;
  lines: Goods[];
}

const sales = shelf<{ sale: Sale }>('sales');
/** Boxed by ticket number: every till counts its own, so several sales may have one. */
const tickets = shelf<{ saleId: string; deviceId: string; number: string }>('tickets');
/** Boxed by sale. */
const returnedLines = shelf<ReturnedLine>('returned-lines');
const reservations = shelf<Reservation>('reservations');

export const saleEvents: EventReaders = {
  'sale.posted': (db, payload, { deviceId }) => {
    const saleId = textIn(recordIn(payload, 'sale'), 'saleId');
    const sale = payload.sale as Sale & { creditAllowance?: true; loyaltyAllowance?: true };
    const number = sale.receiptNumber?.toUpperCase() ?? '';
    sales.put(db, saleId, { sale });
    tickets.put(db, saleId, { saleId, deviceId, number }, number);

    if (sale.customerId) {
      const { customerId, receivableAmount: amount, creditAllowance = false } = sale;
      spend(db, CREDIT, { customerId, deviceId, amount, isFromShare: creditAllowance });
    }
    if (sale.loyalty) addTo(db, POINTS, sale.loyalty.customerId, sale.loyalty.points);
    const isFromShare = sale.loyaltyAllowance ?? false;
    for (const { customerId, points } of sale.tenders) {
      if (customerId && points) spend(db, POINTS, { customerId, deviceId, amount: points, isFromShare });
    }
  },

  'sale.returned': (db, payload, { deviceId }) => {
    const returnId = textIn(recordIn(payload, 'return'), 'returnId');
    const { originalSaleId, lines, loyaltyRefund, loyaltyReversal } = payload.return as Return;
    // A till knows another's return by the sale's line, so parts of one line become one.
    for (const originalLineId of new Set(lines.map((line) => line.originalLineId))) {
      const parts = lines.filter((line) => line.originalLineId === originalLineId);
      const sums = {
        quantity: quantityOf(originalLineId, parts).toString(),
        lineTotal: sumOfStored(parts, 'lineTotal', CREDIT.scale).toString(),
        taxAmount: sumOfStored(parts, 'taxAmount', CREDIT.scale).toString(),
      };
      const line = { returnId, originalSaleId, originalLineId, deviceId, ...sums };
      returnedLines.put(db, `${returnId} ${originalLineId}`, line, originalSaleId);
    }
    reservations.remove(db, returnId);
    if (loyaltyRefund) addTo(db, POINTS, loyaltyRefund.customerId, loyaltyRefund.points);
    if (loyaltyReversal) addTo(db, POINTS, loyaltyReversal.customerId, -loyaltyReversal.points);
  },
};

function quantityOf(lineId: string, goods: readonly Goods[]) {
  const ofLine = goods.filter(({ originalLineId }) => originalLineId === lineId);
  return sumOfStored(ofLine, 'quantity', QUANTITY_SCALE);
}

/** What the other tills are about to take back. The asking till counts its own returns itself. */
function heldByOthers(db: Db, deviceId: string): (Goods & { originalSaleId: string })[] {
  return reservations.list(db).flatMap(({ returnId, originalSaleId, lines, ...reservation }) => {
    const isOver = Date.parse(reservation.expiresAt) <= Date.now();
    if (isOver) reservations.remove(db, returnId);
    return isOver || reservation.deviceId === deviceId
      ? []
      : lines.map((line) => ({ ...line, originalSaleId }));
  });
}

/** No other till can take these goods back, so holding them would only keep the seller from doing it. */
function isReturnedWhereSold({ lines, tenders }: Sale): boolean {
  return lines.some(({ serials }) => serials?.length) || tenders.some(({ method }) => method === 'loyalty');
}

function reserve({ db, till: { deviceId }, body }: Call): object {
  const returnId = textIn(body, 'returnId');
  const originalSaleId = textIn(body, 'originalSaleId');
  const sale = sales.get(db, originalSaleId)?.sale;
  if (!sale) throw new Refusal(404, 'sale_not_found');
  if (sale.deviceId === deviceId) throw new Refusal(409, 'same_till');
  if (isReturnedWhereSold(sale)) throw new Refusal(409, 'cross_till_return_not_allowed');
  // Among what the seller has yet to send may be a return of these very goods.
  if (devices.get(db, sale.deviceId)?.pending) throw new Refusal(409, 'origin_till_not_synced');
  const lines = recordsIn(body.lines).map((line) => ({
    originalLineId: textIn(line, 'originalLineId'),
    quantity: textIn(line, 'quantity'),
  }));

  const priorReturns = returnedLines.list(db, originalSaleId);
  const gone = [...priorReturns, ...heldByOthers(db, deviceId), ...lines];
  for (const { originalLineId } of lines) {
    const sold = sale.lines.filter(({ lineId }) => lineId === originalLineId);
    if (sold.length === 0) throw new Refusal(404, 'return_line_not_found');
    if (quantityOf(originalLineId, gone).cmp(sumOfStored(sold, 'quantity', QUANTITY_SCALE)) > 0) {
      throw new Refusal(409, 'return_exceeds_remaining');
    }
  }
  const expiresAt = new Date(Date.now() + RESERVATION_LIFE_MS).toISOString();
  // The asking till refuses a café's sale once it sees it, and a hold would keep the seller from refunding the order.
  if (!sale.cafeOrderId)
    reservations.put(db, returnId, { returnId, originalSaleId, deviceId, expiresAt, lines });
  return { reservationId: newId(), expiresAt, lines, sale, priorReturns };
}

/** A whole ticket number is found however old it is; a part of one, or the start of an id, among the latest sales. */
function lookUp({ db, till, query }: Call): object {
  const typed = (query.get('q') ?? '').toUpperCase();
  const like = tickets
    .newest(db)
    .filter(({ number, saleId }) => number.includes(typed) || saleId.toUpperCase().startsWith(typed));
  const ofOthers = [...tickets.list(db, typed), ...like].filter(({ deviceId }) => deviceId !== till.deviceId);
  const saleIds = [...new Set(ofOthers.map(({ saleId }) => saleId))].slice(0, MAX_FOUND);
  return { sales: saleIds.map((saleId) => summaryOf(db, sales.get(db, saleId)!.sale)) };
}

function summaryOf(db: Db, sale: Sale): object {
  const { saleId, receiptNumber, postedAt, businessDate, total, receivableAmount, scope } = sale;
  const returned = returnedLines.list(db, saleId);
  const lines = sale.lines.map(({ lineId, productId, quantity, unitPrice, lineTotal }) => {
    const returnedQuantity = quantityOf(lineId, returned).toString();
    return { lineId, productId, quantity, unitPrice, lineTotal, returnedQuantity };
  });
  const { registerId } = scope;
  return { saleId, receiptNumber, postedAt, businessDate, registerId, total, receivableAmount, lines };
}

export const saleRoutes: Routes = {
  'GET /v1/sales/lookup': lookUp,
  'POST /v1/returns/reserve': reserve,

  'GET /v1/returns/claims': ({ db, till, query }) => {
    const { records, cursor, more } = returnedLines.page(db, query.get('since'));
    const claims = records.filter(({ deviceId }) => deviceId !== till.deviceId);
    return { claims, reservations: heldByOthers(db, till.deviceId), cursor: String(cursor), more };
  },
};
