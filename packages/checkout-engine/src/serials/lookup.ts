/*
 * Answers a search for a serial number with what the database holds about each matching unit. The
 * text is brought to the stored form and compared with whole serials first, then with parts of
 * them if that found nothing. Each unit found is completed from its events and, while it is sold,
 * from its sale. The events are read once per unit and serve the purchase, the buyer and the
 * history alike, so their order matters to all three.
 */
import { imeiUnverified } from '@kavru/domain/check-digits';
import { serialForm } from '@kavru/domain/serial-numbers';
import type { SerialTracking } from '../catalogue/product-record.ts';
import type { Db } from '../store/db.ts';
import type { SerialEventKind } from './events.ts';
import type { SerialStatus } from './units.ts';

/** Everything the till knows about one unit. */
export interface FoundSerial {
  serialId: string;
  serial: string;
  productId: string;
  sku: string;
  nameFr: string;
  nameAr: string | null;
  /** That of the product as it is now. */
  tracking: SerialTracking | null;
  imeiUnverified: boolean;
  status: SerialStatus;
  outletId: string;
  purchase: SerialPurchase | null;
  /** Only while the unit is sold. */
  sale: SerialSale | null;
  warrantyEndsOn: string | null;
  warrantyStatus: 'none' | 'active' | 'expired';
  /** Oldest first. */
  history: SerialHistoryEntry[];
}

interface SerialPurchase {
  occurredAt: string;
  businessDate: string | null;
  supplierId: string | null;
  supplierName: string | null;
  documentNumber: string | null;
}

interface SerialSale {
  saleId: string;
  receiptNumber: string | null;
  businessDate: string;
  postedAt: string;
  customerId: string | null;
  customerName: string | null;
}

interface SerialHistoryEntry {
  kind: SerialEventKind;
  occurredAt: string;
  businessDate: string | null;
  outletId: string;
  documentNumber: string | null;
  supplierName: string | null;
  saleId: string | null;
  returnId: string | null;
  note: string | null;
}

interface UnitRow {
  serialId: string;
  serial: string;
  productId: string;
  status: SerialStatus;
  outletId: string;
  saleId: string | null;
  warrantyEndsOn: string | null;
  sku: string | null;
  nameFr: string | null;
  nameAr: string | null;
  tracking: SerialTracking | null;
}

/**
 * The left join keeps a unit whose product has no row here. Its product columns are then null, and
 * `describeUnit` gives empty strings for `sku` and `nameFr`.
 */
const SELECT_UNITS = `SELECT s.serial_id AS serialId, s.serial, s.product_id AS productId, s.status,
    s.outlet_id AS outletId, s.sale_id AS saleId, s.warranty_ends_on AS warrantyEndsOn, p.sku, p.name_fr AS nameFr,
    p.name_ar AS nameAr, p.serial_tracking AS tracking
  FROM product_serial s LEFT JOIN product p ON p.product_id = s.product_id`;

/**
 * Two placeholders take the same text in both stored forms. "351-204770021460" keeps its hyphen as
 * a plain serial but becomes "351204770021460" as an IMEI, and the search does not know which
 * tracking applied.
 */
const EXACT_UNITS = `${SELECT_UNITS} WHERE s.tenant_id = ? AND s.serial IN (?, ?) ORDER BY s.serial`;

/**
 * Counted after normalising: "a 2" becomes "A2", two characters, and is looked up as a whole
 * serial only.
 */
const MIN_PART_LENGTH = 4;
const MAX_FOUND_BY_PART = 20;

/**
 * `instr` takes the text literally. With LIKE, the underscore that a serial may contain would
 * match any character.
 */
const UNITS_BY_PART = `${SELECT_UNITS} WHERE s.tenant_id = ? AND instr(s.serial, ?) > 0 ORDER BY s.serial LIMIT ?`;

/** Finds units by their whole serial number, or else by a part of it. `today` decides about the warranty. */
export function lookupSerials(
  db: Db,
  params: { tenantId: string; query: string; today: string },
): FoundSerial[] {
  const { tenantId, today } = params;
  const query = serialForm(params.query, 'serial');
  if (query === '') return [];
  let units = db.all<UnitRow>(EXACT_UNITS, tenantId, query, serialForm(query, 'imei'));
  // A whole match ends the search: with units A100 and A1000, the query "A100" gives the first
  // alone, while "A100" with just A1000 in the database gives that one.
  if (units.length === 0 && query.length >= MIN_PART_LENGTH) {
    units = db.all<UnitRow>(UNITS_BY_PART, tenantId, query, MAX_FOUND_BY_PART);
  }
  // Each unit costs up to three more queries (events, sale, customer), so the limit on matches by
  // part also bounds this work.
  return units.map((unit) => describeUnit(db, unit, today));
}

function describeUnit(db: Db, unit: UnitRow, today: string): FoundSerial {
  const events = db.all<EventRow>(UNIT_EVENTS, unit.serialId);
  const isSold = unit.status === 'sold';
  const warrantyEndsOn = isSold ? unit.warrantyEndsOn : null;
  return {
    serialId: unit.serialId,
    serial: unit.serial,
    productId: unit.productId,
    sku: unit.sku ?? '',
    nameFr: unit.nameFr ?? '',
    nameAr: unit.nameAr,
    tracking: unit.tracking,
    imeiUnverified: imeiUnverified(unit.serial, unit.tracking),
    status: unit.status,
    outletId: unit.outletId,
    purchase: purchaseOf(events),
    sale: isSold && unit.saleId !== null ? saleOf(db, unit.saleId, events) : null,
    warrantyEndsOn,
    warrantyStatus: warrantyStatus(warrantyEndsOn, today),
    history: events.map(({ supplierId: _, customerId: __, ...entry }) => entry),
  };
}

/**
 * Dates compare as text, so both must be written like 2026-02-28. The last day still counts: with
 * that end, 2026-02-28 is active and 2026-03-01 is expired.
 */
function warrantyStatus(endsOn: string | null, today: string): FoundSerial['warrantyStatus'] {
  if (endsOn === null) return 'none';
  return today <= endsOn ? 'active' : 'expired';
}

interface EventRow extends SerialHistoryEntry {
  supplierId: string | null;
  customerId: string | null;
}

/**
 * `rowid` settles events of the same moment in the order of their insertion. The `findLast` calls
 * below rely on this to find the latest one.
 */
const UNIT_EVENTS = `SELECT kind, occurred_at AS occurredAt, business_date AS businessDate, outlet_id AS outletId,
    document_number AS documentNumber, supplier_name AS supplierName, sale_id AS saleId, return_id AS returnId, note,
    supplier_id AS supplierId, customer_id AS customerId
  FROM serial_event WHERE serial_id = ? ORDER BY occurred_at, rowid`;

/**
 * A unit received, written off and received again shows its second receipt. Without a receipt
 * among its events it has no purchase.
 */
function purchaseOf(events: readonly EventRow[]): SerialPurchase | null {
  const received = events.findLast((event) => event.kind === 'received');
  if (!received) return null;
  const { occurredAt, businessDate, supplierId, supplierName, documentNumber } = received;
  return { occurredAt, businessDate, supplierId, supplierName, documentNumber };
}

interface SaleRow {
  saleId: string;
  receiptNumber: string | null;
  businessDate: string;
  postedAt: string;
  customerId: string | null;
}

const SALE = `SELECT sale_id AS saleId, receipt_number AS receiptNumber, business_date AS businessDate,
    posted_at AS postedAt, coalesce(customer_id, loyalty_customer_id, price_customer_id) AS customerId
  FROM sale WHERE sale_id = ?`;

const CUSTOMER_NAME = 'SELECT display_name AS name FROM customer WHERE customer_id = ?';

/** The customer is the one whose ticket sold the unit, else whoever the sale names. */
function saleOf(db: Db, saleId: string, events: readonly EventRow[]): SerialSale | null {
  const sale = db.get<SaleRow>(SALE, saleId);
  if (!sale) return null;
  // A unit can be sold, returned and sold again. Matching the sale as well as the kind keeps the
  // buyer of another sale out.
  const sold = events.findLast((event) => event.kind === 'sold' && event.saleId === saleId);
  const customerId = sold?.customerId ?? sale.customerId;
  const customer = customerId === null ? undefined : db.get<{ name: string }>(CUSTOMER_NAME, customerId);
  return { ...sale, customerId, customerName: customer?.name ?? null };
}
