import {
  type HeldCourse,
  isTableShape,
  type Placement,
  type TableShape,
} from '@kavru/domain/cafe/table-service';
import { asText } from '@kavru/domain/json-values';
import { cafeTillRole } from '../cafe/till-role.ts';
import type { Db } from '../store/db.ts';
import { AreaNotFoundError, TableNotFoundError } from './errors.ts';
import { getRestaurantSetting } from './restaurant-settings.ts';

// Areas and tables are archived, never deleted: past checks and sales still name them.

export const SORT_ORDER_MAX = 9999;

/** A zone of the floor, such as the main room or the terrace. */
export interface DiningArea {
  areaId: string;
  nameFr: string;
  nameAr: string | null;
  sortOrder: number;
  archived: boolean;
}

export interface DiningTable extends Placement {
  tableId: string;
  areaId: string;
  label: string;
  seats: number;
  shape: TableShape;
  archived: boolean;
}

/** The course in which a category's products are served. Those of the other categories go out at once. */
export interface CategoryCourse {
  categoryId: string;
  course: HeldCourse;
}

export interface FloorPlan {
  areas: DiningArea[];
  tables: DiningTable[];
  categoryCourses: CategoryCourse[];
  floorVersion: number;
  /** Only on a secondary till, which follows its hub's plan. */
  managedByHub?: true;
}

/** An area or table as it is stored and travels to other tills. */
export type Stored<Piece> = Omit<Piece, 'archived'> & { archivedAt: string | null };

export const SELECT_AREAS = `SELECT area_id AS areaId, name_fr AS nameFr, name_ar AS nameAr, sort_order AS sortOrder,
  archived_at AS archivedAt FROM dining_area`;

export const SELECT_TABLES = `SELECT t.table_id AS tableId, t.area_id AS areaId, t.label, t.seats, t.shape,
  t.x, t.y, t.w, t.h, t.archived_at AS archivedAt FROM dining_table t`;

function areaFromRow({ archivedAt, ...area }: Stored<DiningArea>): DiningArea {
  return { ...area, archived: archivedAt !== null };
}

export function withKnownShape<Table extends { shape: TableShape }>(table: Table): Table {
  return isTableShape(table.shape) ? table : { ...table, shape: 'square' };
}

function tableFromRow({ archivedAt, ...table }: Stored<DiningTable>): DiningTable {
  return withKnownShape({ ...table, archived: archivedAt !== null });
}

const ACTIVE_AREA = `${SELECT_AREAS} WHERE area_id = ? AND tenant_id = ? AND archived_at IS NULL`;
const ACTIVE_TABLE = `${SELECT_TABLES} WHERE table_id = ? AND tenant_id = ? AND archived_at IS NULL`;

export function activeArea(db: Db, tenantId: string, areaId: unknown): DiningArea {
  const row = typeof areaId === 'string' && db.get<Stored<DiningArea>>(ACTIVE_AREA, areaId, tenantId);
  if (!row) throw new AreaNotFoundError(asText(areaId));
  return areaFromRow(row);
}

export function activeTable(db: Db, tenantId: string, tableId: unknown): DiningTable {
  const row = typeof tableId === 'string' && db.get<Stored<DiningTable>>(ACTIVE_TABLE, tableId, tenantId);
  if (!row) throw new TableNotFoundError(asText(tableId));
  return tableFromRow(row);
}

const ACTIVE_AREAS = `${SELECT_AREAS} WHERE tenant_id = ? AND archived_at IS NULL ORDER BY sort_order, name_fr`;
const ACTIVE_TABLES = `${SELECT_TABLES} LEFT JOIN dining_area a ON a.area_id = t.area_id
  WHERE t.tenant_id = ? AND t.archived_at IS NULL ORDER BY a.sort_order, a.name_fr, t.y, t.x, t.label`;
const CATEGORY_COURSES = `SELECT category_id AS categoryId, course FROM restaurant_category_course
  WHERE tenant_id = ? ORDER BY category_id`;

/** Area by area, and in each as one reads a page. */
export function activeTables(db: Db, tenantId: string): DiningTable[] {
  return db.all<Stored<DiningTable>>(ACTIVE_TABLES, tenantId).map(tableFromRow);
}

export function categoryCourses(db: Db, tenantId: string): CategoryCourse[] {
  return db.all<CategoryCourse>(CATEGORY_COURSES, tenantId);
}

export function floorManagedByHub(db: Db, tenantId: string): boolean {
  return cafeTillRole(db, tenantId) === 'secondary';
}

export function listFloor(db: Db, tenantId: string): FloorPlan {
  return {
    areas: db.all<Stored<DiningArea>>(ACTIVE_AREAS, tenantId).map(areaFromRow),
    tables: activeTables(db, tenantId),
    categoryCourses: categoryCourses(db, tenantId),
    floorVersion: getRestaurantSetting(db, tenantId).floorVersion,
    ...(floorManagedByHub(db, tenantId) && { managedByHub: true }),
  };
}

// The writers leave a row of another tenant alone.

const WRITE_AREA = `INSERT INTO dining_area (area_id, tenant_id, name_fr, name_ar, sort_order, archived_at, updated_at)
  VALUES (@areaId, @tenantId, @nameFr, @nameAr, @sortOrder, @archivedAt, @now)
  ON CONFLICT (area_id) DO UPDATE SET name_fr = @nameFr, name_ar = @nameAr, sort_order = @sortOrder,
    archived_at = @archivedAt, updated_at = @now
  WHERE tenant_id = @tenantId`;

export function writeAreaInTx(db: Db, tenantId: string, area: Stored<DiningArea>, now: string): void {
  const { areaId, nameFr, nameAr, sortOrder, archivedAt } = area;
  db.run(WRITE_AREA, { areaId, tenantId, nameFr, nameAr, sortOrder, archivedAt, now });
}

const WRITE_TABLE = `INSERT INTO dining_table
    (table_id, tenant_id, area_id, label, seats, shape, x, y, w, h, archived_at, updated_at)
  VALUES (@tableId, @tenantId, @areaId, @label, @seats, @shape, @x, @y, @w, @h, @archivedAt, @now)
  ON CONFLICT (table_id) DO UPDATE SET area_id = @areaId, label = @label, seats = @seats, shape = @shape,
    x = @x, y = @y, w = @w, h = @h, archived_at = @archivedAt, updated_at = @now
  WHERE tenant_id = @tenantId`;

export function writeTableInTx(db: Db, tenantId: string, table: Stored<DiningTable>, now: string): void {
  const { tableId, areaId, label, seats, shape, x, y, w, h, archivedAt } = table;
  db.run(WRITE_TABLE, { tableId, tenantId, areaId, label, seats, shape, x, y, w, h, archivedAt, now });
}

const WRITE_CATEGORY_COURSE = `INSERT INTO restaurant_category_course (tenant_id, category_id, course) VALUES (?, ?, ?)
  ON CONFLICT (tenant_id, category_id) DO UPDATE SET course = excluded.course`;

export function writeCategoryCourseInTx(
  db: Db,
  tenantId: string,
  { categoryId, course }: CategoryCourse,
): void {
  db.run(WRITE_CATEGORY_COURSE, tenantId, categoryId, course);
}
