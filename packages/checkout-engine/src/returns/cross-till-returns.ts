import { Fixed } from '@kavru/decimal/fixed';
import { DEFAULT_CURRENCY } from '@kavru/domain/country-packs';
import { storedAmount } from '@kavru/domain/money';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { MINUTE_MS } from '@kavru/domain/time/spans';
import { NO_QUANTITY } from '../amounts.ts';
import { CafeSaleUseCafeRefundError } from '../order-book/order-errors.ts';
import type { Sale } from '../sales/sale-types.ts';
import { isRefTenant, refTenant } from '../shared-tills/reference-tenant.ts';
import { insertClaims } from '../shared-tills/return-claims.ts';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { moneyScaleIn } from '../store/money-scale.ts';
import { withTransaction } from '../store/transaction.ts';

// An item bought at another till may be brought back here. The cloud then reserves the lines for this one return and
// sends the sale, which is kept as a copy under a tenant id of its own: nothing that asks for the tenant's sales
// ever counts it.

/** Such a sale is only returned on the till that sold it. */
export class CrossTillReturnNotAllowedError extends Error {}
/** Without the cloud's reservation, two tills could take back the same item. */
export class CrossTillReturnRequiresCloudError extends Error {}

interface ReturnedQuantity {
  originalLineId: string;
  quantity: string;
}

/** What the cloud answers when this till asks to take back lines of another till's sale. */
export interface CrossTillReservation {
  tenantId: string;
  returnId: string;
  reservationId: string;
  expiresAt: string;
  lines: readonly ReturnedQuantity[];
  sale: Sale | null | undefined;
  /** What other tills returned of the sale already, as the cloud sent it. */
  priorReturns: readonly unknown[];
}

/** Keeps the cloud's consent, with a copy of the sale that the return will refer to. */
export function acceptCrossTillReservation(db: Db, answer: CrossTillReservation): void {
  const { tenantId, returnId, reservationId, expiresAt } = answer;
  const sale = returnableSale(answer);
  withTransaction(db, () => {
    const now = new Date().toISOString();
    if (!hasReferenceCopy(db, tenantId, sale.saleId)) insertReferenceCopy(db, tenantId, sale);
    insertClaims(db, answer.priorReturns, now);
    db.run(SAVE_RESERVATION, {
      reservationId,
      tenantId,
      returnId,
      originalSaleId: sale.saleId,
      linesJson: JSON.stringify(answer.lines),
      expiresAt,
      now,
    });
  });
}

/** Refuses what only the till that sold it can take back: its own records are part of the refund. */
function returnableSale({ tenantId, sale }: CrossTillReservation): Sale {
  if (!sale || sale.scope.tenantId !== tenantId) {
    throw new CrossTillReturnNotAllowedError('the cloud returned a sale of another tenant');
  }
  if (sale.cafeOrderId) throw new CafeSaleUseCafeRefundError(sale.saleId, sale.cafeOrderId);
  if (sale.tenders.some((tender) => tender.method === 'loyalty')) {
    throw new CrossTillReturnNotAllowedError(
      "a sale paid partly with loyalty points is returned on the till that sold it (its points refund is that till's ledger)",
    );
  }
  if (sale.lines.some((line) => line.serials?.length)) {
    throw new CrossTillReturnNotAllowedError(
      "a sale of items with serial numbers is returned on the till that sold it (the serials' stock is that till's)",
    );
  }
  return sale;
}

const TENANT_OF_SALE = 'SELECT tenant_id AS tenantId FROM sale WHERE sale_id = ?';

function hasReferenceCopy(db: Db, tenantId: string, saleId: string): boolean {
  const stored = db.get<{ tenantId: string }>(TENANT_OF_SALE, saleId);
  if (!stored) return false;
  if (stored.tenantId === tenantId) {
    throw new CrossTillReturnNotAllowedError('this sale was posted on this till: return it locally');
  }
  if (!isRefTenant(tenantId, stored.tenantId)) {
    throw new CrossTillReturnNotAllowedError('sale id collision');
  }
  return true;
}

/** The sale and its lines only: payments, stock and accounts stay with the till that sold. */
function insertReferenceCopy(db: Db, tenantId: string, sale: Sale): void {
  const { legalEntityId, outletId, registerId } = sale.scope;
  insertRecord(db, 'sale', {
    saleId: sale.saleId,
    checkoutId: sale.checkoutId,
    tenantId: refTenant(tenantId),
    entityId: legalEntityId,
    outletId,
    registerId,
    deviceId: sale.deviceId,
    deviceEpoch: sale.deviceEpoch,
    staffId: sale.staffId,
    businessDate: sale.businessDate,
    postedAt: sale.postedAt,
    calculationVersion: sale.calculationVersion,
    subtotal: sale.subtotal,
    taxTotal: sale.taxTotal,
    total: sale.total,
    cashTendered: sale.cashTendered,
    changeGiven: sale.changeGiven,
    receivableAmount: sale.receivableAmount,
    receiptNumber: sale.receiptNumber ?? null,
    currency: sale.currency ?? DEFAULT_CURRENCY,
    utcOffsetMinutes: sale.utcOffsetMinutes ?? null,
  });
  for (const line of sale.lines) {
    insertRecord(db, 'sale_line', {
      lineId: line.lineId,
      saleId: sale.saleId,
      productId: line.productId,
      quantity: line.quantity,
      unitPrice: line.unitPrice,
      lineSubtotal: line.lineSubtotal,
      taxCategoryId: line.taxCategoryId,
      taxRatePercent: line.taxRatePercent,
      taxAmount: line.taxAmount,
      lineTotal: line.lineTotal,
      overrideReason: line.overrideReason ?? null,
    });
  }
}

// Asking again after a reservation ran out brings another one for the same return, which then counts. The same one once
// more is confirmed anew.
const SAVE_RESERVATION = `INSERT INTO cross_till_reservation
  (reservation_id, tenant_id, return_id, original_sale_id, lines_json, expires_at, created_at)
  VALUES (@reservationId, @tenantId, @returnId, @originalSaleId, @linesJson, @expiresAt, @now)
  ON CONFLICT (reservation_id) DO UPDATE SET created_at = excluded.created_at
  ON CONFLICT (return_id) DO UPDATE SET reservation_id = excluded.reservation_id,
    original_sale_id = excluded.original_sale_id, lines_json = excluded.lines_json,
    expires_at = excluded.expires_at, created_at = excluded.created_at`;

const RESERVATION = `SELECT reservation_id, original_sale_id, lines_json, expires_at, created_at FROM cross_till_reservation
  WHERE return_id = ? AND tenant_id = ?`;

interface ReservationRow {
  reservation_id: string;
  original_sale_id: string;
  lines_json: string;
  /** By the cloud's clock. */
  expires_at: string;
  /** When the cloud answered, by this till's clock. */
  created_at: string;
}

/** The return follows the cloud's answer within the same request. */
const JUST_ANSWERED_MS = MINUTE_MS;

export interface CrossTillReturn {
  tenantId: string;
  returnId: string;
  originalSaleId: string;
  lines: readonly ReturnedQuantity[];
  /** What of the sale went on a customer's carnet. */
  receivableAmount: string;
  /** Whether the refund is asked by mobile money. */
  refundMobileMoney: boolean;
}

/** Checks a return of another till's sale before it is posted, and gives the reservation that covers it. */
export function requireCrossTillReservation(db: Db, p: CrossTillReturn): string {
  if (!storedAmount(p.receivableAmount, moneyScaleIn(db, p.tenantId)).isZero()) {
    throw new CrossTillReturnNotAllowedError(
      "a sale bought on the customer's carnet is returned on the till that sold it (its credit refund is that till's ledger)",
    );
  }
  if (p.refundMobileMoney) {
    throw new CrossTillReturnNotAllowedError(
      "a mobile-money refund is made on the till that sold it (its mobile-money payments and refunds are that till's)",
    );
  }
  const reservation = db.get<ReservationRow>(RESERVATION, p.returnId, p.tenantId);
  if (reservation?.original_sale_id !== p.originalSaleId) {
    throw new CrossTillReturnRequiresCloudError(
      "this sale was made on another till: returning it needs the cloud's confirmation (connect to the internet, or return it on the till that sold it)",
    );
  }
  if (!isInForce(reservation)) {
    throw new CrossTillReturnRequiresCloudError(
      "the cloud's confirmation for this return has expired: ask again",
    );
  }
  assertReserved(p.lines, JSON.parse(reservation.lines_json) as ReturnedQuantity[]);
  return reservation.reservation_id;
}

/** On a till whose clock is ahead, a reservation that has just begun looks as if it were over. */
function isInForce({ expires_at, created_at }: ReservationRow): boolean {
  const now = Date.now();
  return Date.parse(expires_at) > now || now - Date.parse(created_at) < JUST_ANSWERED_MS;
}

function assertReserved(asked: readonly ReturnedQuantity[], reserved: readonly ReturnedQuantity[]): void {
  const reservedByLine = quantitiesByLine(reserved);
  for (const [lineId, quantity] of quantitiesByLine(asked)) {
    const covered = reservedByLine.get(lineId);
    if (!covered || quantity.cmp(covered) > 0) {
      throw new CrossTillReturnRequiresCloudError(
        `line ${lineId}: the cloud reserved ${covered ?? NO_QUANTITY}, the return asks for ${quantity}`,
      );
    }
  }
}

/** A line may be returned in several parts. */
function quantitiesByLine(lines: readonly ReturnedQuantity[]): Map<string, Fixed> {
  const quantities = new Map<string, Fixed>();
  for (const { originalLineId, quantity } of lines) {
    const before = quantities.get(originalLineId) ?? NO_QUANTITY;
    quantities.set(originalLineId, before.add(Fixed.fromString(quantity, QUANTITY_SCALE)));
  }
  return quantities;
}

/** A sale of another till, as far as a return needs it. */
export interface ReferenceSale {
  saleId: string;
  receiptNumber: string | null;
  registerId: string;
  outletId: string;
  deviceId: string;
  businessDate: string;
  postedAt: string;
  total: string;
  receivableAmount: string;
  lines: {
    lineId: string;
    productId: string;
    quantity: string;
    unitPrice: string;
    lineTotal: string;
    taxAmount: string;
  }[];
}

const REFERENCE_SALE = `SELECT sale_id AS saleId, receipt_number AS receiptNumber, register_id AS registerId,
    outlet_id AS outletId, device_id AS deviceId, business_date AS businessDate, posted_at AS postedAt, total,
    receivable_amount AS receivableAmount
  FROM sale WHERE sale_id = ? AND tenant_id = ?`;
const REFERENCE_LINES = `SELECT line_id AS lineId, product_id AS productId, quantity, unit_price AS unitPrice,
    line_total AS lineTotal, tax_amount AS taxAmount
  FROM sale_line WHERE sale_id = ? ORDER BY rowid`;

/** Null for a sale that this till posted itself, or that it has no copy of. */
export function getReferenceSale(db: Db, tenantId: string, saleId: string): ReferenceSale | null {
  const sale = db.get<Omit<ReferenceSale, 'lines'>>(REFERENCE_SALE, saleId, refTenant(tenantId));
  return sale ? { ...sale, lines: db.all<ReferenceSale['lines'][number]>(REFERENCE_LINES, saleId) } : null;
}

const LOCAL_SALE = 'SELECT 1 FROM sale WHERE sale_id = ? AND tenant_id = ?';

/** Whether this till posted the sale itself. */
export function isLocalSale(db: Db, tenantId: string, saleId: string): boolean {
  return db.get(LOCAL_SALE, saleId, tenantId) !== undefined;
}
