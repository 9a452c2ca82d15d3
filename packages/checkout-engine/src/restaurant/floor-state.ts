/*
 * Builds the live view of the dining floor. floorState loads the active tables and the open
 * checks, turns each row into a FloorCheck and files it under its table, or among the orphans when
 * the plan has no such table. A check's status comes from its current lines, its printed bill and
 * its fired courses, and a table's status is then picked from those of its checks. Nothing is kept
 * between calls, so the result is worked out anew from the store each time.
 */
import { formatOrderNumber } from '@kavru/domain/cafe/order-numbers';
import {
  type CheckStatus,
  type HeldCourse,
  heldCourses,
  TABLE_STATUSES,
  type TableStatus,
} from '@kavru/domain/cafe/table-service';
import { isRecord } from '@kavru/domain/json-values';
import { MINUTE_MS } from '@kavru/domain/time/spans';
import { holderPrefix } from '../cafe/order-numbers.ts';
import { cafePayable } from '../cafe-orders/payable.ts';
import type { RevisionLine } from '../order-book/order-records.ts';
import type { Db } from '../store/db.ts';
import { type CourseProgress, courseProgress } from '../tables/course-fires.ts';
import { activeTables } from '../tables/floor-plan.ts';
import { assertRestaurantEnabled } from '../tables/restaurant-settings.ts';

interface FloorCheck extends CourseProgress {
  orderId: string;
  orderRef: string;
  status: CheckStatus;
  covers: number | null;
  total: string;
  serverStaffId: string | null;
  serverName: string | null;
  seatedAt: string | null;
  /**
   * Full minutes, rounded down, and null without a seating time. A seatedAt later than now gives
   * 0, not a negative number.
   */
  minutesSeated: number | null;
  currentRevision: number;
  /**
   * The bill counts as current while this equals currentRevision, so any newer revision makes it
   * stale; null matches no revision.
   */
  billPrintedRevision: number | null;
  /** Of the till that holds the check, when that is another. */
  holderPrefix: string | null;
  orderNumber: number;
  /**
   * True when the order row names no till that it is a replica of. Then holderPrefix is null and
   * payable is present.
   */
  heldHere: boolean;
  /** Only on a check that is held here; null when it cannot be paid as it stands. */
  payable?: string | null;
}

interface FloorTable {
  tableId: string;
  label: string;
  areaId: string;
  status: TableStatus;
  checkCount: number;
  longStay: boolean;
  checks: FloorCheck[];
}

export interface FloorState {
  floorVersion: number;
  longStayMinutes: number;
  /** Only when checks stand at tables that the plan no longer has. */
  orphanChecks?: (FloorCheck & { tableId: string; tableLabel: string })[];
  tables: FloorTable[];
}

/**
 * The row as OPEN_CHECKS returns it, before its JSON columns are parsed and its gaps filled.
 */
interface CheckRow
  extends Pick<
    FloorCheck,
    | 'orderId'
    | 'orderNumber'
    | 'covers'
    | 'serverStaffId'
    | 'serverName'
    | 'seatedAt'
    | 'currentRevision'
    | 'billPrintedRevision'
  > {
  tableId: string;
  label: string | null;
  orderPrefix: string | null;
  replicaOf: string | null;
  /**
   * Null when the order has no row for its current revision; the check then shows 0.00.
   */
  total: string | null;
  /**
   * Null when the revision is missing, its JSON is broken or its lines are no array. The check is
   * then treated as having no lines, so one bad row does not stop the whole floor from loading.
   */
  linesJson: string | null;
  /**
   * Not null even when nothing was fired, since json_group_array gives [] for no rows.
   */
  firedJson: string;
}

// Screens ask all day, so this reads only open orders, by their index.
const OPEN_CHECKS = `SELECT o.order_id AS orderId, o.order_number AS orderNumber, o.order_prefix AS orderPrefix,
    o.table_id AS tableId, o.label, o.covers, o.server_staff_id AS serverStaffId, s.display_name AS serverName,
    o.seated_at AS seatedAt, o.current_revision AS currentRevision, o.bill_printed_revision AS billPrintedRevision,
    o.replica_of AS replicaOf, r.total,
    CASE WHEN json_valid(r.lines_json) AND json_type(r.lines_json, '$.lines') = 'array'
      THEN r.lines_json -> '$.lines' END AS linesJson,
    (SELECT json_group_array(course ORDER BY course) FROM restaurant_course_fire f
      WHERE f.order_id = o.order_id AND course BETWEEN 1 AND 3) AS firedJson
  FROM cafe_order o
  LEFT JOIN cafe_order_revision r ON r.order_id = o.order_id AND r.revision = o.current_revision
  LEFT JOIN staff s ON s.staff_id = o.server_staff_id
  WHERE o.tenant_id = ? AND o.status = 'open' AND o.table_id IS NOT NULL
  ORDER BY coalesce(o.seated_at, o.created_at), o.created_at, o.order_id`;

/** Every table of the plan with the checks that are open at it, whichever till holds them. */
export function floorState(
  db: Db,
  tenantId: string,
  { now = Date.now() }: { now?: number } = {},
): FloorState {
  const { floorVersion, longStayMinutes } = assertRestaurantEnabled(db, tenantId);
  const plan = activeTables(db, tenantId);
  // Each active table starts with an empty list, so a lookup that finds nothing means that the
  // table is not in the plan, not that it is free.
  const checksAt = new Map(plan.map(({ tableId }): [string, FloorCheck[]] => [tableId, []]));
  const orphanChecks: FloorState['orphanChecks'] = [];
  // Rows come by seating time, or creation time where that is null, and pushing them in turn keeps
  // this order within each table.
  for (const row of db.all<CheckRow>(OPEN_CHECKS, tenantId)) {
    const check = floorCheck(db, tenantId, row, now);
    const atTable = checksAt.get(row.tableId);
    if (atTable) atTable.push(check);
    else orphanChecks.push({ ...check, tableId: row.tableId, tableLabel: row.label ?? '' });
  }

  // A limit of 0 turns the flag off. With a limit of 90, a check seated 89 minutes is not flagged
  // and one seated 90 is; a check without a seating time counts as 0 minutes.
  const staysLong = (check: FloorCheck) =>
    longStayMinutes > 0 && (check.minutesSeated ?? 0) >= longStayMinutes;
  const tables = plan.map(({ tableId, label, areaId }) => {
    const checks = checksAt.get(tableId) ?? [];
    const status = tableStatus(checks.map((check) => check.status));
    return {
      tableId,
      label,
      areaId,
      status,
      checkCount: checks.length,
      longStay: checks.some(staysLong),
      checks,
    };
  });
  // Spreading false adds nothing, so without orphans the key is absent rather than an empty list.
  return { floorVersion, longStayMinutes, ...(orphanChecks.length > 0 && { orphanChecks }), tables };
}

function floorCheck(db: Db, tenantId: string, row: CheckRow, now: number): FloorCheck {
  const { orderId, orderNumber, seatedAt, currentRevision, billPrintedRevision, replicaOf } = row;
  // Entries that are not objects are dropped here, before the status and course helpers read their
  // fields.
  const lines = (JSON.parse(row.linesJson ?? '[]') as RevisionLine[]).filter(isRecord);
  const fired = JSON.parse(row.firedJson) as HeldCourse[];
  return {
    orderId,
    orderRef: formatOrderNumber(orderNumber, row.orderPrefix),
    status: checkStatus(lines, billPrintedRevision === currentRevision, fired),
    covers: row.covers,
    total: row.total ?? '0.00',
    serverStaffId: row.serverStaffId,
    serverName: row.serverName,
    seatedAt,
    minutesSeated:
      seatedAt === null ? null : Math.max(0, Math.floor((now - Date.parse(seatedAt)) / MINUTE_MS)),
    currentRevision,
    billPrintedRevision,
    holderPrefix: replicaOf === null ? null : holderPrefix(db, tenantId, replicaOf),
    orderNumber,
    heldHere: replicaOf === null,
    ...courseProgress(lines, fired),
    ...(replicaOf === null && { payable: cafePayable(db, tenantId, orderId) }),
  };
}

/**
 * The order of the tests decides. A check without lines is "ouverte" even if its bill was printed,
 * and a current bill hides courses that are still held. If the bill was printed at revision 2 and
 * a held dish makes revision 3, the check goes from "addition" back to "suite".
 */
function checkStatus(
  lines: readonly RevisionLine[],
  billIsCurrent: boolean,
  fired: HeldCourse[],
): CheckStatus {
  if (lines.length === 0) return 'ouverte';
  if (billIsCurrent) return 'addition';
  return heldCourses(lines, fired).length > 0 ? 'suite' : 'en_cuisine';
}

/**
 * TABLE_STATUSES doubles as a ranking: the last of its entries that some check has wins, so
 * reordering it changes what tables show. One check at "addition" and one at "en_cuisine" make the
 * table "addition"; no checks make it "libre".
 */
function tableStatus(ofChecks: readonly TableStatus[]): TableStatus {
  return TABLE_STATUSES.findLast((status) => ofChecks.includes(status)) ?? 'libre';
}
