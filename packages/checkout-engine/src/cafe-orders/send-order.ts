/*
 * Turns a request into a new open order with its first revision and kitchen tickets. `sendOrder`
 * admits the request and answers a repeated one from what is stored. Otherwise `planSend` checks
 * the request and settles label, mode and line ids, and `sendInTx` prices and writes everything in
 * one transaction. A failure there leaves neither an order nor a used number. The payable amount
 * is added to the result only after the transaction.
 */
import type { OrderMode } from '@kavru/domain/cafe/order-modes';
import { newId } from '@kavru/domain/ids-and-hashes';
import type { SaleLineRequest } from '../basket/requests.ts';
import { assertCafeEnabled } from '../cafe/pack-switch.ts';
import type { EngineContext } from '../context-types.ts';
import { nextOrderNumber } from '../order-book/daily-numbers.ts';
import { recordSent } from '../order-book/order-events.ts';
import { loadOrder, type OrderLineInput } from '../order-book/order-records.ts';
import { assertMode, draftLabelPrefill, normaliseOrderLabel } from '../order-book/order-rules.ts';
import { insertOrder, insertRevision, type NewRevision } from '../order-book/order-writes.ts';
import { closeDraftInTx, requireOpenDraft } from '../sales/parked-baskets.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import { fireOnSend } from '../tables/course-fires.ts';
import { courseLines, stripCourses } from '../tables/courses.ts';
import { type OpeningRequest, resolveOpening } from '../tables/table-opening.ts';
import {
  type AdmittedRequest,
  admitOrderRequest,
  assertOrderLines,
  defaultStationOf,
  type OrderRequest,
  requireShiftToSend,
} from './order-request.ts';
import { type OrderWrite, resultFor } from './order-write.ts';
import { withPayable } from './payable.ts';
import { assignCafeLineIds, priceRevision } from './revision-lines.ts';
import { tellKitchen } from './tell-kitchen.ts';

export interface SendOrder extends OrderRequest {
  lines: readonly SaleLineRequest[];
  mode: OrderMode;
  label?: string | null | undefined;
  /** The parked basket that becomes this order. */
  draftId?: string | null | undefined;
  defaultStation?: string | null | undefined;
  /** Opens the check of a table. */
  restaurant?: OpeningRequest | null | undefined;
}

/**
 * With a `table`, the mode is 'sur_place' and the label is the table's.
 */
interface SendPlan {
  mode: OrderMode;
  label: string | null;
  table: { tableId: string; covers: number | null } | null;
  inputs: OrderLineInput[];
  defaultStation: string;
  shiftId: string;
  draftId: string | null;
}

/** Sends a new order to the kitchen. The guest pays later. */
export function sendOrder(ctx: EngineContext, p: SendOrder): OrderWrite {
  const { db } = ctx;
  const { lines, mode, label = null, draftId = null, restaurant } = p;
  // A missing label or draft becomes null and a null `restaurant` becomes undefined, so either
  // spelling gives the same body.
  const body = { lines, mode, label, draftId, restaurant: restaurant ?? undefined };
  const request = admitOrderRequest(ctx, p, { operation: 'send', orderId: null, body });
  const { earlier } = request;
  // Returns before `planSend`, so a repeat is answered even if the café was switched off since.
  if (earlier) return withPayable(db, resultFor(db, p.tenantId, earlier.orderId, earlier.revision));

  const plan = planSend(db, p, request);
  return withPayable(
    db,
    withTransaction(db, () => sendInTx(ctx, request, plan)),
  );
}

function planSend(db: Db, p: SendOrder, { device }: AdmittedRequest): SendPlan {
  const { tenantId, deviceId, lines, draftId = null } = p;
  assertCafeEnabled(db, tenantId);
  const table = p.restaurant == null ? null : resolveOpening(db, tenantId, p.restaurant);
  // With a table, `p.mode` is neither used nor checked.
  const mode = table ? 'sur_place' : p.mode;
  assertMode(mode);
  const label = table ? table.tableLabel : normaliseOrderLabel(p.label);
  assertOrderLines(lines, 'an order needs at least one line');
  const defaultStation = defaultStationOf(p.defaultStation);
  const shiftId = requireShiftToSend(db, device);
  // The parked label is a fallback for when `label` is null. A basket that was already converted
  // throws here.
  const parkedAs = draftId ? requireOpenDraft(db, tenantId, deviceId, draftId).label : null;
  const inputs = assignCafeLineIds(table ? courseLines(db, tenantId, lines) : stripCourses(lines));
  return {
    mode,
    label: label ?? draftLabelPrefill(parkedAs),
    table,
    inputs,
    defaultStation,
    shiftId,
    draftId,
  };
}

function sendInTx(ctx: EngineContext, { device, at, stamp }: AdmittedRequest, plan: SendPlan): OrderWrite {
  const { db } = ctx;
  const { tenantId, deviceId, registerId, outletId } = device;
  const { staffId, businessDate, createdAt } = stamp;
  const { mode, label, table, inputs, defaultStation, shiftId, draftId } = plan;
  // No `previous` is passed, so the availability of all lines is checked, not just of added ones.
  const content = priceRevision(db, { tenantId, outletId, at, businessDate, inputs, defaultStation });

  const orderId = newId();
  const check = table && { tableId: table.tableId, covers: table.covers, serverStaffId: staffId };
  // The number is drawn inside the transaction, after pricing, so a line that cannot be priced
  // uses none.
  insertOrder(db, {
    orderId,
    tenantId,
    deviceId,
    registerId,
    businessDate,
    orderNumber: nextOrderNumber(db, { tenantId, registerId, businessDate, now: at }),
    mode,
    label,
    payment: 'pickup',
    status: 'open',
    saleId: null,
    shiftId,
    createdByStaffId: staffId,
    createdAt,
    check: check && { ...check, seatedAt: createdAt },
  });
  // Revision 1 makes `tellKitchen` create the order's tickets rather than update them.
  const first: NewRevision = { ...stamp, ...content, orderId, revision: 1, kind: 'sent', mode, label };
  insertRevision(db, first);
  const sent = { tenantId, orderId, lines: content.lines, staffId, deviceId, at: createdAt };
  // Must come before `tellKitchen`, whose tickets show which courses are held. Without a check
  // nothing is fired.
  const restaurant = check && { ...check, firedCourses: fireOnSend(db, sent) };
  tellKitchen(db, loadOrder(db, tenantId, orderId), first);
  // Closed in the same transaction, so the basket stays parked if sending fails.
  if (draftId) closeDraftInTx(ctx, { tenantId, deviceId, draftId, staffId }, { convertedOrderId: orderId });

  // Read back last, when the tickets are written, so that the result and its event include them.
  const result = resultFor(db, tenantId, orderId, 1);
  recordSent(ctx, { deviceId, result, extra: restaurant ? { restaurant } : undefined });
  return result;
}
