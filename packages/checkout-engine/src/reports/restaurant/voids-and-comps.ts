/*
 * Finds the lines that were voided after they reached the kitchen and those that were offered, one
 * business day at a time. Voids come from the audit events of the day's orders, whose JSON detail
 * is checked line by line. Offered lines start from the discounted lines of the day's sales, and
 * the order's paid snapshot tells which of these were on the house, why, and how they were priced.
 * Both generators pause between rows and share the reading that the report passes in.
 */
import type { Fixed } from '@kavru/decimal/fixed';
import { VOID_REASON_CODES, type VoidReasonCode, voidReasonText } from '@kavru/domain/cafe/table-service';
import { type JsonRecord, jsonOrNull, membersOf, recordsIn, stringOrNull } from '@kavru/domain/json-values';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { compareCodes } from '@kavru/domain/text-order';
import { NO_QUANTITY } from '../../amounts.ts';
import { qtyText } from '../../kitchen/tickets/ticket-lines.ts';
import { mapSliced, type Sliced } from '../../slices.ts';
import type { Db } from '../../store/db.ts';
import { moneyScaleIn } from '../../store/money-scale.ts';
import type { ShopDay } from '../active-days.ts';
import { moneyOf, unitsOf, withTax } from '../cafe/figures.ts';
import { paidLinesOf } from '../cafe/line-station.ts';
import { tallyIn } from '../stored-figures.ts';
import { decimalOrNull } from '../stored-json.ts';

/** What the parts of one restaurant report share. */
export interface Reading {
  db: Db;
  /**
   * Raised in place by whichever part meets a bad record, so it must stay one object for the whole
   * report.
   */
  skipped: { clockAnomalies: number; malformedAudits: number };
  nameOf(staffId: string | null): string | null;
}

interface CheckItem {
  businessDate: string;
  orderId: string;
  orderNumber: number;
  tableLabel: string | null;
  productId: string;
  nameFr: string | null;
  quantity: string;
  reason: string;
  /**
   * For an offered line without a time of its own, this is when the sale was posted.
   */
  at: string;
}

/** Taken off a check after the kitchen had it. */
export interface VoidRow extends CheckItem {
  reasonCode: VoidReasonCode | null;
  staffId: string | null;
  staffName: string | null;
}

/** Served, and on the house. */
export interface CompRow extends CheckItem {
  /** With tax. */
  originalAmount: string;
  managerStaffId: string | null;
  managerName: string | null;
  saleId: string;
}

// Voids

// The plus signs keep SQLite on the index of the day: those of tables and replicas hold every order there ever was.
const DAYS_CHECKS = `o.tenant_id = @tenantId AND o.business_date = @date
    AND +o.table_id IS NOT NULL AND +o.replica_of IS NULL`;

const CHECK_TIMES = `SELECT o.created_at AS created, o.updated_at AS updated FROM cafe_order o WHERE ${DAYS_CHECKS}`;

/**
 * In SQLite a CROSS JOIN fixes the order of the tables: first the orders of the day, then the
 * events of each. The other way round, it would go through the voids of every day.
 */
const VOID_EVENTS = `SELECT o.order_id AS orderId, o.order_number AS orderNumber, o.label, a.detail,
    a.staff_id AS staffId, a.occurred_at AS at
  FROM cafe_order o CROSS JOIN audit_event a ON a.subject_id = o.order_id AND a.action = 'restaurant.line_voided'
  WHERE ${DAYS_CHECKS}`;

interface VoidEvent extends Pick<VoidRow, 'orderId' | 'orderNumber' | 'staffId' | 'at'> {
  label: string | null;
  detail: string | null;
}

/** Of the checks that were opened on this day, oldest first. */
export function* voidsOfDay(reading: Reading, day: ShopDay): Sliced<VoidRow[]> {
  const { db, skipped } = reading;
  for (const { created, updated } of db.all<{ created: string; updated: string }>(CHECK_TIMES, day)) {
    // Counts times and not orders: an order whose two times are both unreadable adds 2.
    skipped.clockAnomalies += [created, updated].filter((time) => Number.isNaN(Date.parse(time))).length;
  }
  const voids = yield* mapSliced(db.all<VoidEvent>(VOID_EVENTS, day), (event) =>
    voidsOf(reading, day, event),
  );
  // The query promises no order. The sort is stable, so the lines of one event, which share their
  // time, keep the order they have in its detail.
  return voids.flat().sort((a, b) => compareCodes(a.at, b.at));
}

function voidsOf({ skipped, nameOf }: Reading, { date }: ShopDay, event: VoidEvent): VoidRow[] {
  const { orderId, orderNumber, staffId, at } = event;
  const detail = membersOf(jsonOrNull(event.detail));
  // Without a list of lines the event as a whole counts as one malformed record. Further down each
  // bad line counts by itself, and the good lines beside it are still reported.
  if (!Array.isArray(detail.lines)) {
    skipped.malformedAudits += 1;
    return [];
  }
  return detail.lines.map(membersOf).flatMap((line) => {
    const quantity = voidedQuantity(line);
    if (quantity === null || typeof line.productId !== 'string') {
      skipped.malformedAudits += 1;
      return [];
    }
    // The label noted at the time of the void wins over the one the order has now.
    return {
      businessDate: date,
      orderId,
      orderNumber,
      tableLabel: stringOrNull(detail.tableLabel) ?? event.label,
      productId: line.productId,
      nameFr: stringOrNull(line.nameFr),
      quantity: qtyText(quantity),
      ...reasonOf(membersOf(detail.reason)),
      staffId,
      staffName: nameOf(staffId),
      at,
    };
  });
}

/**
 * Gives how much was taken off, or null when the line cannot be used. Quantities may be stored as
 * text or as numbers, and numbers are turned to text before they are read.
 */
function voidedQuantity({ from, to }: JsonRecord): Fixed | null {
  const read = (value: unknown) =>
    decimalOrNull(typeof value === 'number' ? String(value) : value, QUANTITY_SCALE);
  const before = read(from);
  // No `to` means that the line went completely, so 2 gives 2. A number that cannot be read is not
  // taken for that; it makes the line malformed.
  const after = read(to) ?? (typeof to === 'number' ? null : NO_QUANTITY);
  // Only a real decrease is a void: from 2 to 0.5 gives 1.5, while from 1 to 1 gives null.
  return before && after && before.cmp(after) > 0 ? before.sub(after) : null;
}

function reasonOf(reason: JsonRecord): Pick<VoidRow, 'reasonCode' | 'reason'> {
  // Looking the code up in the known list keeps an unknown one out of the report. The code `autre`
  // with the text "Tombé" reads "Autre : Tombé"; an unknown code gives null and leaves the text
  // alone.
  const code = VOID_REASON_CODES.find((known) => known === reason.code);
  const text = stringOrNull(reason.text) ?? '';
  return { reasonCode: code ?? null, reason: code ? voidReasonText({ code, text }) : text };
}

// Comps

const DISCOUNTED_LINES = `SELECT o.order_id AS orderId, o.order_number AS orderNumber, s.table_label AS tableLabel,
    l.product_id AS productId, l.name_fr AS nameFr, s.sale_id AS saleId, l.quantity, l.discount_amount AS discount,
    l.cafe_line_id AS cafeLineId, s.posted_at AS postedAt
  FROM sale s CROSS JOIN sale_line l ON l.sale_id = s.sale_id CROSS JOIN cafe_order o ON o.order_id = s.cafe_order_id
  WHERE s.tenant_id = @tenantId AND s.business_date = @date AND +s.table_id IS NOT NULL
    AND l.cafe_line_id IS NOT NULL AND l.discount_amount IS NOT NULL`;

interface DiscountedLine extends Omit<CheckItem, 'businessDate' | 'reason' | 'at'> {
  saleId: string;
  discount: string;
  cafeLineId: string;
  postedAt: string;
}

/** Of the checks that were paid on this day. A sale knows an offered line only as a discount of its whole price. */
export function* compsOfDay({ db, nameOf }: Reading, day: ShopDay): Sliced<CompRow[]> {
  // Holds the offered lines of each order for this day, so the snapshots of an order are read once
  // however many discounted lines it has.
  const checks = new Map<string, Map<string, Comp>>();
  // Tax is rounded to the decimals of the currency, while the report writes two: a tax of 1.5
  // francs on 3000 becomes 2, shown as 3002.00.
  const currencyScale = moneyScaleIn(db, day.tenantId);
  const lines = db.all<DiscountedLine>(DISCOUNTED_LINES, day);
  const comps = yield* mapSliced(
    lines,
    ({ cafeLineId, quantity, discount, postedAt, ...line }): CompRow[] => {
      const comp = tallyIn(checks, line.orderId, () => compsOfOrder(db, line.orderId)).get(cafeLineId);
      // A line that the snapshot does not mark as offered had an ordinary discount, and is left
      // out.
      if (!comp) return [];
      // The discount of an offered line is its whole price, so with tax it is what guests would
      // have paid: 30.00 at 20 percent gives 36.00.
      const row = {
        businessDate: day.date,
        ...line,
        quantity: qtyText(unitsOf(quantity)),
        originalAmount: withTax(moneyOf(discount), comp.priced, currencyScale).toString(),
        reason: comp.reason,
        managerStaffId: comp.staffId,
        managerName: nameOf(comp.staffId),
        at: comp.at ?? postedAt,
      };
      return [row];
    },
  );
  return comps.flat();
}

interface Comp {
  reason: string;
  staffId: string | null;
  at: string | null;
  /** How the line was priced. */
  priced: JsonRecord;
}

/** What was on the house when the order was paid, by the id of the line. */
function compsOfOrder(db: Db, orderId: string): Map<string, Comp> {
  const comps = new Map<string, Comp>();
  for (const snapshot of paidLinesOf(db, orderId).map(jsonOrNull)) {
    // A snapshot is either the list of lines itself or a record that holds it under `lines`.
    const lines = Array.isArray(snapshot) ? snapshot : membersOf(snapshot).lines;
    for (const line of recordsIn(lines)) {
      const { cafeLineId } = membersOf(line.input);
      const { reason, staffId, at } = membersOf(line.comp);
      // A line that was not offered has no reason here, so this also passes over the normal ones.
      if (typeof cafeLineId !== 'string' || typeof reason !== 'string') continue;
      const priced = membersOf(line.priced);
      // When several snapshots hold the same line, the last one read wins.
      comps.set(cafeLineId, { reason, staffId: stringOrNull(staffId), at: stringOrNull(at), priced });
    }
  }
  return comps;
}
