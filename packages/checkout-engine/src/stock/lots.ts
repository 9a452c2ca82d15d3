import { newId } from '@kavru/domain/ids-and-hashes';
import { addDays, isCalendarDate } from '@kavru/domain/time/local-time';
import { milliToQuantity } from '../amounts.ts';
import { getProduct } from '../catalogue/product-record.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { LotExpiryMismatchError, LotNotFoundError, LotRequiredError } from './errors.ts';

/** One delivery of a product, known by the number printed on it. */
export interface Lot {
  lotId: string;
  productId: string;
  lotNumber: string;
  /** YYYY-MM-DD; the lot may still be sold on that day. */
  expiryDate: string | null;
  receivedAt: string;
  recalledAt: string | null;
  recallReason: string | null;
  /** What is left, in thousandths: the sum of the movements that name the lot. */
  onHandMilli: number;
}

export const LOT_COLUMNS = `l.lot_id AS lotId, l.product_id AS productId, l.lot_number AS lotNumber,
  l.expiry_date AS expiryDate, l.received_at AS receivedAt, l.recalled_at AS recalledAt,
  l.recall_reason AS recallReason,
  coalesce((SELECT h.on_hand_milli FROM stock_lot_on_hand h WHERE h.lot_id = l.lot_id), 0) AS onHandMilli`;

/** The lot to sell first comes first: by expiry date, then by age. */
const IN_SELLING_ORDER = 'ORDER BY l.expiry_date IS NULL, l.expiry_date, l.received_at, l.lot_number';

// A shop empties hundreds of lots a year: CROSS JOIN makes the few with goods left lead.
const LOTS_WITH_GOODS = `SELECT ${LOT_COLUMNS}
  FROM stock_lot_on_hand held CROSS JOIN stock_lot l ON l.lot_id = held.lot_id
  WHERE held.product_id = ? AND held.on_hand_milli > 0 AND l.tenant_id = ? AND l.outlet_id = ?
  ${IN_SELLING_ORDER}`;

/** The lots of a product that a sale may find goods in, recalled ones included. */
export function lotsWithGoods(db: Db, tenantId: string, outletId: string, productId: string): Lot[] {
  return db.all<Lot>(LOTS_WITH_GOODS, productId, tenantId, outletId);
}

const LOT_OF_PRODUCT = `SELECT ${LOT_COLUMNS} FROM stock_lot l
  WHERE l.lot_id = ? AND l.tenant_id = ? AND l.product_id = ?`;

/** A lot that somebody named for a product. */
export function lotOfProduct(db: Db, tenantId: string, productId: string, lotId: string): Lot {
  const lot = db.get<Lot>(LOT_OF_PRODUCT, lotId, tenantId, productId);
  if (!lot) throw new LotNotFoundError(`lot ${lotId} is not a lot of this product`);
  return lot;
}

/** The lot that an adjustment corrects, if it names one. */
export function lotForAdjustment(
  db: Db,
  p: { tenantId: string; productId: string; lotId: string | null },
): string | null {
  return p.lotId === null ? null : lotOfProduct(db, p.tenantId, p.productId, p.lotId).lotId;
}

// Receiving

export interface ReceivedLot {
  tenantId: string;
  outletId: string;
  productId: string;
  lotNumber?: string | null | undefined;
  expiryDate?: string | null | undefined;
  /** When the goods were received. */
  at: string;
}

const MAX_LOT_NUMBER_LENGTH = 64;

const LOT_BY_NUMBER = `SELECT ${LOT_COLUMNS} FROM stock_lot l
  WHERE l.tenant_id = @tenantId AND l.outlet_id = @outletId AND l.product_id = @productId
    AND l.lot_number = @lotNumber`;

const SET_EXPIRY = 'UPDATE stock_lot SET expiry_date = ? WHERE lot_id = ?';

/**
 * The lot that received goods belong to, made when its number is new; none for goods without a lot number.
 * Runs inside the transaction of the receipt.
 */
export function lotForReceipt(db: Db, received: ReceivedLot): string | null {
  const product = getProduct(db, received.productId, received.tenantId);
  const lotNumber = received.lotNumber?.trim() ?? '';
  const expiryDate = received.expiryDate || null;
  if (lotNumber === '') {
    if (product.trackLots) {
      throw new LotRequiredError(
        `product ${product.sku} is lot-tracked: a lot number is required to receive it`,
      );
    }
    if (expiryDate !== null) throw new LotRequiredError('an expiry date needs a lot number');
    return null;
  }
  if (lotNumber.length > MAX_LOT_NUMBER_LENGTH) throw new RangeError('lot number too long');
  if (expiryDate !== null && !isCalendarDate(expiryDate)) {
    throw new RangeError(`invalid expiry date ${expiryDate} (YYYY-MM-DD)`);
  }
  return findOrMakeLot(db, received, lotNumber, expiryDate);
}

function findOrMakeLot(
  db: Db,
  { tenantId, outletId, productId, at }: ReceivedLot,
  lotNumber: string,
  expiryDate: string | null,
): string {
  const known = db.get<Lot>(LOT_BY_NUMBER, { tenantId, outletId, productId, lotNumber });
  if (!known) {
    const lotId = newId();
    const lot = { lotId, tenantId, outletId, productId, lotNumber, expiryDate, receivedAt: at };
    insertRecord(db, 'stock_lot', lot);
    return lotId;
  }
  if (expiryDate !== null && known.expiryDate === null) db.run(SET_EXPIRY, expiryDate, known.lotId);
  else if (expiryDate !== null && expiryDate !== known.expiryDate) {
    throw new LotExpiryMismatchError(`lot ${lotNumber} already has expiry ${known.expiryDate}`);
  }
  return known.lotId;
}

// Status

type LotStatus = 'ok' | 'expiring' | 'expired' | 'recalled';

/** Lots that expire within so many days are shown as expiring, unless asked otherwise. */
export const EXPIRY_WINDOW_DAYS = 30;

export interface LotView extends Omit<Lot, 'onHandMilli'> {
  onHand: string;
  status: LotStatus;
}

/** As the shop sees the lot on `today`, a date. */
export function viewLot<Row extends Lot>(
  { onHandMilli, ...lot }: Row,
  today: string,
  withinDays: number,
): Omit<Row, 'onHandMilli'> & Pick<LotView, 'onHand' | 'status'> {
  return { onHand: milliToQuantity(onHandMilli), status: lotStatus(lot, today, withinDays), ...lot };
}

function lotStatus(
  { recalledAt, expiryDate }: Pick<Lot, 'recalledAt' | 'expiryDate'>,
  today: string,
  withinDays: number,
): LotStatus {
  if (recalledAt !== null) return 'recalled';
  if (expiryDate === null) return 'ok';
  if (expiryDate < today) return 'expired';
  return expiryDate <= addDays(today, withinDays) ? 'expiring' : 'ok';
}

export interface ListLots {
  tenantId: string;
  outletId: string;
  productId: string;
  today: string;
  withinDays?: number | undefined;
}

const LOTS_OF_PRODUCT = `SELECT ${LOT_COLUMNS} FROM stock_lot l
  WHERE l.tenant_id = ? AND l.outlet_id = ? AND l.product_id = ? ${IN_SELLING_ORDER}`;

/** All lots of a product, the empty ones included, in the order in which they are sold. */
export function listLots(db: Db, p: ListLots): LotView[] {
  const { today, withinDays = EXPIRY_WINDOW_DAYS } = p;
  return db
    .all<Lot>(LOTS_OF_PRODUCT, p.tenantId, p.outletId, p.productId)
    .map((lot) => viewLot(lot, today, withinDays));
}

// Alerts

/** With the product's names, for lists that mix products. */
export interface NamedLotView extends LotView {
  sku: string;
  nameFr: string;
}

export interface ExpiryAlerts {
  expired: NamedLotView[];
  expiring: NamedLotView[];
  recalled: NamedLotView[];
}

const LOTS_TO_WATCH = `SELECT ${LOT_COLUMNS}, p.sku, p.name_fr AS nameFr
  FROM stock_lot_on_hand held CROSS JOIN stock_lot l ON l.lot_id = held.lot_id
    JOIN product p ON p.product_id = l.product_id
  WHERE held.on_hand_milli > 0 AND l.tenant_id = ? AND l.outlet_id = ?
    AND (l.recalled_at IS NOT NULL OR l.expiry_date <= ?)
  ORDER BY l.expiry_date IS NULL, l.expiry_date, p.name_fr`;

/** Lots with goods left that expired, expire within `withinDays`, or were recalled. */
export function expiryAlerts(
  db: Db,
  p: { tenantId: string; outletId: string; today: string; withinDays: number },
): ExpiryAlerts {
  const lastDay = addDays(p.today, p.withinDays);
  const lots = db
    .all<Lot & { sku: string; nameFr: string }>(LOTS_TO_WATCH, p.tenantId, p.outletId, lastDay)
    .map((lot) => viewLot(lot, p.today, p.withinDays));
  const having = (status: LotStatus) => lots.filter((lot) => lot.status === status);
  return { expired: having('expired'), expiring: having('expiring'), recalled: having('recalled') };
}
