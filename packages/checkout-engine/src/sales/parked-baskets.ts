/*
 * Keeps baskets that are set aside in sale_draft and moves them between four states. parkBasket
 * inserts a draft or overwrites a waiting one, resumeDraft marks it open, and closeDraftInTx ends
 * it, for cancelDraft or inside the transaction of a sale or order. Parking, resuming and
 * cancelling check the till and the staff first; the row and its audit event are then written in
 * one transaction. Rows reach callers through hydrateDraft, which parses the JSON and works out
 * the table and the staleness.
 */
import { Fixed } from '@kavru/decimal/fixed';
import type { OrderMode } from '@kavru/domain/cafe/order-modes';
import { COVERS_MAX, isCovers } from '@kavru/domain/cafe/table-service';
import { newId } from '@kavru/domain/ids-and-hashes';
import { PARKED_LABEL_MAX } from '@kavru/domain/input-limits';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { Discount, SaleLineRequest } from '../basket/requests.ts';
import { getProduct } from '../catalogue/product-record.ts';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { getCustomerRow } from '../customers/customer-records.ts';
import { groupPricingCustomer } from '../customers/price-groups.ts';
import { getDevice } from '../devices/identity.ts';
import { cutText } from '../input-rules.ts';
import { quote } from '../pricing/quotes.ts';
import { hasPermission } from '../staff/permissions.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { DraftClosedError, DraftNotFoundError } from './errors.ts';

// A basket that is set aside while somebody else is served. It is no sale: it moves no stock, no cash and no
// customer's balance. It belongs to the till, not to who parked it, and is never deleted.

type DraftStatus = 'parked' | 'open' | 'converted' | 'cancelled';

/** A parked basket older than this is shown as forgotten. */
const DRAFT_STALE_MS = 24 * 60 * 60_000;

export interface Draft {
  draftId: string;
  label: string | null;
  /** Of a café's basket. */
  orderMode: OrderMode | null;
  /** Whose order it is, while that table is on the plan. */
  table: { tableId: string; label: string; covers: number | null } | null;
  customerId: string | null;
  /**
   * The lines as they were requested, kept as JSON; the only amount worked out and kept is
   * totalSnapshot.
   */
  lines: SaleLineRequest[];
  basketDiscount: Discount | null;
  lineCount: number;
  /** What the basket cost when it was last parked; null when it could not be priced. */
  totalSnapshot: string | null;
  /**
   * A draft may go back and forth between parked and open; converted and cancelled are final.
   */
  status: DraftStatus;
  createdByStaffId: string;
  /**
   * From the first parking; parking again leaves this and the creator as they are.
   */
  createdAt: string;
  updatedAt: string;
  resolvedByStaffId: string | null;
  resolvedAt: string | null;
  /**
   * Stays null when the basket became an order: the order's id goes into the audit event, not into
   * the row.
   */
  convertedSaleId: string | null;
  cancelReason: string | null;
  /** Nobody came back for it since yesterday. */
  stale: boolean;
}

interface DraftRow {
  draft_id: string;
  tenant_id: string;
  device_id: string;
  label: string | null;
  customer_id: string | null;
  lines_json: string;
  basket_discount_json: string | null;
  line_count: number;
  total_snapshot: string | null;
  status: DraftStatus;
  created_by_staff_id: string;
  created_at: string;
  updated_at: string;
  resolved_by_staff_id: string | null;
  resolved_at: string | null;
  converted_sale_id: string | null;
  cancel_reason: string | null;
  order_mode: OrderMode | null;
  table_id: string | null;
  table_label: string | null;
  covers: number | null;
}

/**
 * The label of the table is no column of sale_draft: the subquery gives null without a table, or
 * when that table is gone or archived. The selected columns must match DraftRow.
 */
const DRAFT = `SELECT draft_id, tenant_id, device_id, label, customer_id, lines_json, basket_discount_json,
    line_count, total_snapshot, status, created_by_staff_id, created_at, updated_at, resolved_by_staff_id,
    resolved_at, converted_sale_id, cancel_reason, order_mode, table_id, covers,
    (SELECT t.label FROM dining_table t WHERE t.table_id = sale_draft.table_id AND t.archived_at IS NULL) AS table_label
  FROM sale_draft`;
/**
 * Looks across tenants and tills; findDraftRow and parkBasket compare the owner afterwards.
 */
const DRAFT_BY_ID = `${DRAFT} WHERE draft_id = ?`;

/**
 * Takes the moment from outside, so that one list measures its drafts by the same clock. Staleness
 * counts from created_at: a draft first parked 25 hours ago stays stale even if it was parked
 * again an hour ago. A closed one is never stale.
 */
function hydrateDraft(row: DraftRow, now: number): Draft {
  const { basket_discount_json: discount, table_id: tableId, table_label: tableLabel, covers } = row;
  return {
    draftId: row.draft_id,
    label: row.label,
    orderMode: row.order_mode,
    table: tableId !== null && tableLabel !== null ? { tableId, label: tableLabel, covers } : null,
    customerId: row.customer_id,
    lines: JSON.parse(row.lines_json) as SaleLineRequest[],
    basketDiscount: discount === null ? null : (JSON.parse(discount) as Discount),
    lineCount: row.line_count,
    totalSnapshot: row.total_snapshot,
    status: row.status,
    createdByStaffId: row.created_by_staff_id,
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    resolvedByStaffId: row.resolved_by_staff_id,
    resolvedAt: row.resolved_at,
    convertedSaleId: row.converted_sale_id,
    cancelReason: row.cancel_reason,
    stale: isWaiting(row) && now - Date.parse(row.created_at) > DRAFT_STALE_MS,
  };
}

/**
 * A resumed draft still waits: until it is paid or cancelled it can be parked, resumed or
 * cancelled. WAITING_DRAFTS names the same two states in SQL, so both must change together.
 */
function isWaiting({ status }: Pick<DraftRow, 'status'>): boolean {
  return status === 'parked' || status === 'open';
}

/** The till's own draft: that of another till or tenant does not exist here. */
function findDraftRow(db: Db, tenantId: string, deviceId: string, draftId: string): DraftRow | null {
  const row = db.get<DraftRow>(DRAFT_BY_ID, draftId);
  return row?.tenant_id === tenantId && row.device_id === deviceId ? row : null;
}

export function getDraft(db: Db, tenantId: string, deviceId: string, draftId: string): Draft | null {
  const row = findDraftRow(db, tenantId, deviceId, draftId);
  return row && hydrateDraft(row, Date.now());
}

/**
 * Rows changed in the same millisecond are ordered by rowid, the higher first, so that the order
 * does not vary between two reads.
 */
const WAITING_DRAFTS = `${DRAFT} WHERE tenant_id = ? AND device_id = ? AND status IN ('parked', 'open')
  ORDER BY updated_at DESC, rowid DESC LIMIT ?`;
const ALL_DRAFTS = `${DRAFT} WHERE tenant_id = ? AND device_id = ?
  ORDER BY updated_at DESC, rowid DESC LIMIT ?`;

/**
 * The limit cuts after the sort, so of 1200 drafts the 200 left out are those longest unchanged.
 */
const MAX_LISTED = 1000;

export interface ListDrafts {
  /** Also those that became a sale or were cancelled. */
  includeClosed?: boolean | undefined;
  now?: number | undefined;
}

/** The till's baskets that wait for their customer, last changed first. */
export function listDrafts(db: Db, tenantId: string, deviceId: string, options: ListDrafts = {}): Draft[] {
  const { includeClosed = false, now = Date.now() } = options;
  return db
    .all<DraftRow>(includeClosed ? ALL_DRAFTS : WAITING_DRAFTS, tenantId, deviceId, MAX_LISTED)
    .map((row) => hydrateDraft(row, now));
}

// Parking

export interface ParkBasket extends StaffRequest {
  /** The id of a waiting draft parks that one again, with its new content. */
  draftId?: string | null | undefined;
  label?: string | null | undefined;
  orderMode?: OrderMode | undefined;
  /** Of a table's first order. */
  tableId?: string | undefined;
  /**
   * Stored without a tableId too, but Draft shows it only as part of its table.
   */
  covers?: number | undefined;
  customerId?: string | null | undefined;
  lines: SaleLineRequest[];
  basketDiscount?: Discount | null | undefined;
}

const MAX_CANCEL_REASON = 200;

const INSERT_DRAFT = `INSERT INTO sale_draft
  (draft_id, tenant_id, device_id, label, customer_id, lines_json, basket_discount_json, line_count,
   total_snapshot, status, created_by_staff_id, created_at, updated_at, order_mode, table_id, covers)
  VALUES
  (@draftId, @tenantId, @deviceId, @label, @customerId, @linesJson, @discountJson, @lineCount,
   @totalSnapshot, 'parked', @staffId, @now, @now, @orderMode, @tableId, @covers)`;

/**
 * Sets parked whatever the row was, so the caller must have made sure that the draft waits. The
 * content columns are all overwritten: a label or a table that is not given this time is cleared.
 */
const REPLACE_DRAFT = `UPDATE sale_draft SET label = @label, customer_id = @customerId, lines_json = @linesJson,
    basket_discount_json = @discountJson, line_count = @lineCount, total_snapshot = @totalSnapshot,
    status = 'parked', updated_at = @now, order_mode = @orderMode,
    table_id = @tableId, covers = @covers
  WHERE draft_id = @draftId`;

/**
 * Checks the request and prices the basket before the transaction; inside it, chooses between
 * insert and replace. Without a draftId the basket becomes a new draft, and an id that no row has
 * yet is inserted as given. The answer is read back from the database, so it has the table's label
 * and the first creation time.
 */
export function parkBasket(ctx: EngineContext, params: ParkBasket): Draft {
  const { db } = ctx;
  const { tenantId, deviceId, lines, basketDiscount, customerId } = params;
  getDevice(db, deviceId, tenantId);
  const { staffId } = ctx.auth(params.sessionId, tenantId, deviceId);
  if (!Array.isArray(lines) || lines.length === 0) {
    throw new RangeError('a parked basket needs at least one line');
  }
  // The results are not used; the calls are here to throw for unknown goods or an unreadable
  // quantity. totalNow turns a failed quote into null, so without this loop such a basket would be
  // parked without a word.
  for (const line of lines) {
    getProduct(db, line.productId, tenantId);
    Fixed.fromString(line.quantity, QUANTITY_SCALE);
  }
  if (customerId) getCustomerRow(db, customerId, tenantId);
  if (params.covers !== undefined && !isCovers(params.covers)) {
    throw new RangeError(`covers is a whole number 1..${COVERS_MAX}`);
  }

  const draftId = params.draftId || newId();
  // The property names are the @ parameters of INSERT_DRAFT and REPLACE_DRAFT; the insert adds the
  // tenant, the till and the staff.
  const basket = {
    draftId,
    label: shortText(params.label, PARKED_LABEL_MAX),
    orderMode: params.orderMode ?? null,
    tableId: params.tableId ?? null,
    covers: params.covers ?? null,
    customerId: customerId || null,
    linesJson: JSON.stringify(lines),
    discountJson: basketDiscount ? JSON.stringify(basketDiscount) : null,
    lineCount: lines.length,
    totalSnapshot: totalNow(ctx, params, staffId),
    now: new Date().toISOString(),
  };
  return withTransaction(db, () => {
    // Read inside the transaction, so that the state which is checked is the state which is
    // overwritten.
    const parked = db.get<DraftRow>(DRAFT_BY_ID, draftId);
    if (parked) {
      // A draft of another till is not overwritten, and the message says no more than that it was
      // not found.
      if (parked.tenant_id !== tenantId || parked.device_id !== deviceId) {
        throw new DraftNotFoundError(`draft ${draftId} not found`);
      }
      if (!isWaiting(parked)) throw new DraftClosedError(`draft ${draftId} is ${parked.status}`);
      db.run(REPLACE_DRAFT, basket);
    } else {
      db.run(INSERT_DRAFT, { ...basket, tenantId, deviceId, staffId });
    }
    const { label, lineCount, totalSnapshot } = basket;
    const detail = { label, lineCount, totalSnapshot };
    ctx.audit(draftEvent({ tenantId, deviceId, draftId, staffId }, 'sale_draft.parked', detail));
    return getDraft(db, tenantId, deviceId, draftId)!;
  });
}

/** A basket that cannot be priced just now is set aside all the same: whoever resumes it will see why. */
function totalNow(ctx: EngineContext, params: ParkBasket, staffId: string): string | null {
  const { tenantId, deviceId, lines, basketDiscount } = params;
  // Group prices need a permission of the staff who parks; without it the quote gets no price
  // customer, even if the basket has a customer.
  const priceCustomerId = hasPermission(ctx.db, staffId, 'customer.group_pricing')
    ? groupPricingCustomer(ctx.db, tenantId, params.customerId)
    : null;
  try {
    return quote(ctx, { tenantId, deviceId, lines, basketDiscount, priceCustomerId, staffId }).total;
  } catch {
    return null;
  }
}

/**
 * Trims before the cut, so that blanks do not use up the limit; missing or blank text becomes
 * null.
 */
function shortText(text: string | null | undefined, limit: number): string | null {
  return cutText(text?.trim() ?? '', limit) || null;
}

// What becomes of a parked basket

export interface DraftAction extends StaffRequest {
  draftId: string;
}

/**
 * Finds the row by id alone and asks for no state, so requireOpenDraft has to come first.
 */
const OPEN_DRAFT = "UPDATE sale_draft SET status = 'open', updated_at = ? WHERE draft_id = ?";

/** Back on the ticket. The draft is kept until it is paid, so that a reload of the screen loses nothing. */
export function resumeDraft(ctx: EngineContext, params: DraftAction): Draft {
  const { db } = ctx;
  const { tenantId, deviceId, draftId } = params;
  const staffId = staffAt(ctx, params);
  // A draft that is already open passes, so a reloaded screen can resume it again.
  requireOpenDraft(db, tenantId, deviceId, draftId);

  return withTransaction(db, () => {
    db.run(OPEN_DRAFT, new Date().toISOString(), draftId);
    ctx.audit(draftEvent({ tenantId, deviceId, draftId, staffId }, 'sale_draft.resumed'));
    return getDraft(db, tenantId, deviceId, draftId)!;
  });
}

export interface CancelDraft extends DraftAction {
  reason?: string | null | undefined;
}

/**
 * Leaves the update and the audit event to closeDraftInTx, which checks the draft once more inside
 * the transaction.
 */
export function cancelDraft(ctx: EngineContext, params: CancelDraft): Draft {
  const { db } = ctx;
  const { tenantId, deviceId, draftId } = params;
  const staffId = staffAt(ctx, params);
  requireOpenDraft(db, tenantId, deviceId, draftId);

  return withTransaction(db, () => {
    const cancelReason = shortText(params.reason, MAX_CANCEL_REASON);
    closeDraftInTx(ctx, { tenantId, deviceId, draftId, staffId }, { cancelReason });
    return getDraft(db, tenantId, deviceId, draftId)!;
  });
}

function staffAt(ctx: EngineContext, { tenantId, deviceId, sessionId }: DraftAction): string {
  getDevice(ctx.db, deviceId, tenantId);
  return ctx.auth(sessionId, tenantId, deviceId).staffId;
}

/** Refuses a draft that is not on this till, was paid or was cancelled. Gives its label. */
export function requireOpenDraft(
  db: Db,
  tenantId: string,
  deviceId: string,
  draftId: string,
): { label: string | null } {
  const row = findDraftRow(db, tenantId, deviceId, draftId);
  if (!row) throw new DraftNotFoundError(`draft ${draftId} not found on this till`);
  if (!isWaiting(row)) throw new DraftClosedError(`draft ${draftId} is already ${row.status}`);
  return { label: row.label };
}

export interface DraftToClose {
  tenantId: string;
  deviceId: string;
  draftId: string;
  staffId: string;
}

/**
 * The key that is present tells the end, not its value: a cancelReason of null is still a
 * cancellation, just without a reason.
 */
export type DraftEnd =
  { convertedSaleId: string } | { convertedOrderId: string } | { cancelReason: string | null };

/**
 * Serves both ends; the sale id or the reason that does not apply is written as null.
 */
const CLOSE_DRAFT = `UPDATE sale_draft SET status = @status, converted_sale_id = @saleId, cancel_reason = @reason,
    resolved_by_staff_id = @staffId, resolved_at = @now, updated_at = @now
  WHERE draft_id = @draftId`;

/**
 * Only inside the transaction of the sale or order that the basket became. The draft is checked again there: of two
 * screens that pay one basket, the second loses its whole sale.
 */
export function closeDraftInTx(
  ctx: Pick<EngineContext, 'db' | 'audit'>,
  draft: DraftToClose,
  end: DraftEnd,
): void {
  const { tenantId, deviceId, draftId, staffId } = draft;
  // Must come before the update, which has no condition on the state. The throw leaves through the
  // caller's transaction and so undoes what that has written.
  requireOpenDraft(ctx.db, tenantId, deviceId, draftId);
  const cancelled = 'cancelReason' in end;
  const saleId = 'convertedSaleId' in end ? end.convertedSaleId : null;
  const reason = cancelled ? end.cancelReason : null;
  // A sale and an order both count as converted; for an order saleId is null and the audit event
  // carries the orderId.
  const status: DraftStatus = cancelled ? 'cancelled' : 'converted';
  ctx.db.run(CLOSE_DRAFT, { draftId, status, saleId, reason, staffId, now: new Date().toISOString() });

  if (cancelled) ctx.audit(draftEvent(draft, 'sale_draft.cancelled', { reason }));
  else {
    const order = 'convertedOrderId' in end ? { orderId: end.convertedOrderId } : {};
    ctx.audit(draftEvent(draft, 'sale_draft.converted', { saleId, ...order }));
  }
}

/**
 * Gives the four audit events one shape, with the draft as their subject; resuming passes no
 * detail.
 */
function draftEvent(
  { tenantId, deviceId, draftId, staffId }: DraftToClose,
  action: string,
  detail?: Record<string, unknown>,
) {
  return { tenantId, deviceId, staffId, action, subjectType: 'sale_draft', subjectId: draftId, detail };
}
