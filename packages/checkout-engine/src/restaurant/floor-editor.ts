import {
  AREA_NAME_MAX,
  COURSE_RULE,
  GRID_COLS,
  GRID_ROWS,
  isCourse,
  isTableShape,
  type Placement,
  placementFault,
  SEATS_MAX,
  TABLE_LABEL_MAX,
  TABLE_SPAN_MAX,
} from '@kavru/domain/cafe/table-service';
import { newId } from '@kavru/domain/ids-and-hashes';
import { isWholeNumber } from '@kavru/domain/json-values';
import { categoryExists } from '../catalogue/categories.ts';
import type { EngineContext, StaffRequest } from '../context-types.ts';
import { permittedAuthor } from '../input-rules.ts';
import { type SynchronousChange, withTransaction } from '../store/transaction.ts';
import {
  activeArea,
  activeTable,
  activeTables,
  categoryCourses,
  type DiningArea,
  type DiningTable,
  type FloorPlan,
  floorManagedByHub,
  listFloor,
  SORT_ORDER_MAX,
  writeAreaInTx,
  writeCategoryCourseInTx,
  writeTableInTx,
} from '../tables/floor-plan.ts';
import { assertRestaurantEnabled, bumpFloorVersion } from '../tables/restaurant-settings.ts';
import {
  RestaurantAreaNotEmptyError,
  RestaurantFloorInvalidError,
  RestaurantFloorManagedByHubError,
  RestaurantTableBusyError,
  TableLabelTakenError,
} from './errors.ts';

type RecordChange = (action: string, subjectType: string, subjectId: string, detail: object) => void;

/** Runs one edit in its transaction. What it records raises the floor's version and is audited. */
function editFloor<Result>(
  ctx: EngineContext,
  request: StaffRequest,
  edit: (record: RecordChange, now: string) => ReturnType<SynchronousChange<Result>>,
  purpose = 'edit the floor plan',
): Result {
  const { tenantId } = request;
  const author = permittedAuthor(ctx, request, 'restaurant.settings', purpose);
  assertRestaurantEnabled(ctx.db, tenantId);
  if (floorManagedByHub(ctx.db, tenantId)) throw new RestaurantFloorManagedByHubError();
  const record: RecordChange = (action, subjectType, subjectId, detail) => {
    bumpFloorVersion(ctx.db, tenantId);
    ctx.audit({ ...author, action, subjectType, subjectId, detail });
  };
  return withTransaction(ctx.db, () => edit(record, new Date().toISOString()));
}

// Areas

export interface SaveArea extends StaffRequest {
  /** Absent for a new area. */
  areaId?: string | undefined;
  nameFr: string;
  /** Absent keeps it; null or empty clears it. */
  nameAr?: string | null | undefined;
  sortOrder?: number | undefined;
}

const NEXT_SORT_ORDER = `SELECT min(coalesce(max(sort_order) + 1, 0), ${SORT_ORDER_MAX}) AS next
  FROM dining_area WHERE tenant_id = ?`;

export function saveArea(ctx: EngineContext, params: SaveArea): DiningArea {
  const { db } = ctx;
  const { tenantId } = params;
  return editFloor(ctx, params, (record, now) => {
    const nameFr = nameWithin(params.nameFr, AREA_NAME_MAX, 'area_name', 'a zone name');
    if (params.sortOrder !== undefined && !isWholeNumber(params.sortOrder, -SORT_ORDER_MAX, SORT_ORDER_MAX)) {
      throw new RestaurantFloorInvalidError('area_name', 'sortOrder must be a whole number');
    }
    const before = params.areaId === undefined ? null : activeArea(db, tenantId, params.areaId);
    const areaId = before?.areaId ?? newId();
    const nameAr = (params.nameAr === undefined ? before?.nameAr : params.nameAr?.trim()) || null;
    const sortOrder =
      params.sortOrder ?? before?.sortOrder ?? db.get<{ next: number }>(NEXT_SORT_ORDER, tenantId)?.next ?? 0;

    writeAreaInTx(db, tenantId, { areaId, nameFr, nameAr, sortOrder, archivedAt: null }, now);
    record('restaurant.area_saved', 'dining_area', areaId, { nameFr, nameAr, sortOrder, created: !before });
    return activeArea(db, tenantId, areaId);
  });
}

export function archiveArea(ctx: EngineContext, params: StaffRequest & { areaId: string }): DiningArea {
  const { tenantId, areaId } = params;
  return editFloor(ctx, params, (record, now) => {
    const area = activeArea(ctx.db, tenantId, areaId);
    const tables = activeTables(ctx.db, tenantId).filter((table) => table.areaId === areaId).length;
    if (tables > 0) throw new RestaurantAreaNotEmptyError(tables);

    writeAreaInTx(ctx.db, tenantId, { ...area, archivedAt: now }, now);
    record('restaurant.area_archived', 'dining_area', areaId, { nameFr: area.nameFr });
    return { ...area, archived: true };
  });
}

// Tables

export interface SaveTable extends StaffRequest, Omit<DiningTable, 'tableId' | 'archived'> {
  /** Absent for a new table. */
  tableId?: string | undefined;
}

export function saveTable(ctx: EngineContext, params: SaveTable): DiningTable {
  const { db } = ctx;
  const { tenantId, areaId, seats, shape, x, y, w, h } = params;
  return editFloor(ctx, params, (record, now) => {
    const label = nameWithin(params.label, TABLE_LABEL_MAX, 'label', 'a table label');
    if (!isWholeNumber(seats, 1, SEATS_MAX))
      throw new RestaurantFloorInvalidError('seats', `seats is 1..${SEATS_MAX}`);
    if (!isTableShape(shape))
      throw new RestaurantFloorInvalidError('shape', 'shape is square, round or rect');
    assertPlacement(params);
    const created = params.tableId === undefined;
    const tableId = created ? newId() : activeTable(db, tenantId, params.tableId).tableId;
    activeArea(db, tenantId, areaId);
    const namesake = activeTables(db, tenantId).find(
      (other) =>
        other.tableId !== tableId && other.label.toLocaleLowerCase('fr') === label.toLocaleLowerCase('fr'),
    );
    if (namesake) throw new TableLabelTakenError(namesake.tableId);

    const fields = { label, areaId, seats, shape, x, y, w, h };
    writeTableInTx(db, tenantId, { ...fields, tableId, archivedAt: null }, now);
    record('restaurant.table_saved', 'dining_table', tableId, { ...fields, created });
    return activeTable(db, tenantId, tableId);
  });
}

const OPEN_CHECK_AT_TABLE =
  "SELECT 1 FROM cafe_order WHERE tenant_id = ? AND table_id = ? AND status = 'open'";

export function archiveTable(ctx: EngineContext, params: StaffRequest & { tableId: string }): DiningTable {
  const { tenantId, tableId } = params;
  return editFloor(ctx, params, (record, now) => {
    const table = activeTable(ctx.db, tenantId, tableId);
    if (ctx.db.get(OPEN_CHECK_AT_TABLE, tenantId, tableId)) throw new RestaurantTableBusyError(tableId);

    writeTableInTx(ctx.db, tenantId, { ...table, archivedAt: now }, now);
    record('restaurant.table_archived', 'dining_table', tableId, { label: table.label });
    return { ...table, archived: true };
  });
}

export interface TablePosition {
  tableId: string;
  x: number;
  y: number;
  /** Absent while the table stays in its area. */
  areaId?: string | undefined;
}

const POSITIONS_MAX = 500;

export function moveTables(
  ctx: EngineContext,
  params: StaffRequest & { positions: TablePosition[] },
): FloorPlan {
  const { db } = ctx;
  const { tenantId, positions } = params;
  return editFloor(ctx, params, (record, now) => {
    if (!Array.isArray(positions) || positions.length < 1 || positions.length > POSITIONS_MAX) {
      throw new RestaurantFloorInvalidError('positions', `positions must list 1..${POSITIONS_MAX} tables`);
    }
    const moved = positions.map(({ tableId, x, y, areaId }) => {
      const table = activeTable(db, tenantId, tableId);
      if (areaId !== undefined) activeArea(db, tenantId, areaId);
      assertPlacement({ ...table, x, y });
      return { ...table, x, y, areaId: areaId ?? table.areaId, archivedAt: null };
    });

    for (const table of moved) writeTableInTx(db, tenantId, table, now);
    record('restaurant.tables_moved', 'restaurant_setting', tenantId, { count: moved.length });
    return listFloor(db, tenantId);
  });
}

function assertPlacement(placement: Placement): void {
  const fault = placementFault(placement);
  if (fault === 'position') {
    throw new RestaurantFloorInvalidError(fault, `x is 0..${GRID_COLS - 1} and y 0..${GRID_ROWS - 1}`);
  }
  if (fault === 'size') {
    throw new RestaurantFloorInvalidError(
      fault,
      `w and h are 1..${TABLE_SPAN_MAX} and the table lies inside the grid`,
    );
  }
}

function nameWithin(value: unknown, most: number, reason: 'area_name' | 'label', what: string): string {
  const name = typeof value === 'string' ? value.trim() : '';
  if (name === '' || name.length > most) {
    throw new RestaurantFloorInvalidError(reason, `${what} is 1..${most} characters`);
  }
  return name;
}

// The course of a category

const DELETE_CATEGORY_COURSE =
  'DELETE FROM restaurant_category_course WHERE tenant_id = ? AND category_id = ?';

export function setCategoryCourse(
  ctx: EngineContext,
  params: StaffRequest & { categoryId: string; course: number },
): void {
  const { db } = ctx;
  const { tenantId, categoryId, course } = params;
  const edit = (record: RecordChange) => {
    if (!isCourse(course)) throw new RestaurantFloorInvalidError('course', COURSE_RULE);
    if (!categoryExists(db, tenantId, categoryId)) {
      throw new RestaurantFloorInvalidError('category', `unknown category ${categoryId}`);
    }
    const stored = categoryCourses(db, tenantId).find((entry) => entry.categoryId === categoryId);
    if (course === (stored?.course ?? 0)) return;

    if (course === 0) db.run(DELETE_CATEGORY_COURSE, tenantId, categoryId);
    else writeCategoryCourseInTx(db, tenantId, { categoryId, course });
    record('restaurant.category_course_set', 'category', categoryId, { course });
  };
  editFloor(ctx, params, edit, "set a category's course");
}
