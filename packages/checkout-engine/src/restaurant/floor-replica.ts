/*
 * Carries a restaurant's floor plan from the hub till to its secondaries. floorReplicaFor reads
 * areas, tables and category courses, archived rows included, into one object under the plan's
 * version. On the receiving side validFloor checks that object field by field, then
 * applyFloorReplica writes it in one transaction and stores the hub's version last. Areas and
 * tables keep the hub's ids, while categories are matched to the receiver's own by
 * categoryHereInTx. A plan that fails the checks leaves the store as it was.
 */
import {
  AREA_NAME_MAX,
  GRID_COLS,
  GRID_ROWS,
  isHeldCourse,
  isTableShape,
  SEATS_MAX,
  TABLE_LABEL_MAX,
  TABLE_SPAN_MAX,
} from '@kavru/domain/cafe/table-service';
import { isFilledText, isRecord, isWholeNumber, type JsonRecord } from '@kavru/domain/json-values';
import {
  ensureCategory,
  type NamedCategory,
  ownCategoryId,
  withCategoryNames,
} from '../catalogue/categories.ts';
import type { Db } from '../store/db.ts';
import { withTransaction } from '../store/transaction.ts';
import {
  type CategoryCourse,
  categoryCourses,
  type DiningArea,
  type DiningTable,
  SELECT_AREAS,
  SELECT_TABLES,
  SORT_ORDER_MAX,
  type Stored,
  withKnownShape,
  writeAreaInTx,
  writeCategoryCourseInTx,
  writeTableInTx,
} from '../tables/floor-plan.ts';
import { getRestaurantSetting } from '../tables/restaurant-settings.ts';

/** The hub's whole plan, with what is archived, as its secondary tills get it. */
export interface FloorReplica {
  version: number;
  areas: Stored<DiningArea>[];
  tables: Stored<DiningTable>[];
  /**
   * The name travels beside the id because the receiving till may hold the same category under
   * another id.
   */
  categoryCourses: (CategoryCourse & NamedCategory)[];
}

const ALL_AREAS = `${SELECT_AREAS} WHERE tenant_id = ? ORDER BY sort_order, area_id`;
const ALL_TABLES = `${SELECT_TABLES} WHERE tenant_id = ? ORDER BY table_id`;

/** Null when there is no plan, or the secondary has this very version. */
export function floorReplicaFor(db: Db, tenantId: string, knownVersion = 0): FloorReplica | null {
  const version = getRestaurantSetting(db, tenantId).floorVersion;
  // Versions are compared for equality, not order: with the hub at 7, a known 7 gives null, but a
  // known 8 gets the whole plan again. The default of 0 can match no plan, since a version of 0
  // has already returned null.
  if (version <= 0 || version === knownVersion) return null;
  return {
    version,
    areas: db.all<Stored<DiningArea>>(ALL_AREAS, tenantId),
    tables: db.all<Stored<DiningTable>>(ALL_TABLES, tenantId).map(withKnownShape),
    categoryCourses: withCategoryNames(db, tenantId, categoryCourses(db, tenantId)),
  };
}

const FLOOR_VERSION_MAX = 1_000_000_000;
const FLOOR_ROWS_MAX = 2000;
const FLOOR_ID_MAX = 100;
const ARABIC_NAME_MAX = 100;
/**
 * UTC text with a final Z passes; an offset such as +01:00 or a word such as "yesterday" does not.
 */
const INSTANT = /^\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2}(\.\d{1,6})?Z$/;

const isId = (value: unknown) => isFilledText(value) && value.length <= FLOOR_ID_MAX;
const isName = (value: unknown, most: number) =>
  typeof value === 'string' && value.trim() !== '' && value.length <= most;
const isInstantOrNull = (value: unknown) =>
  value === null || (typeof value === 'string' && INSTANT.test(value));

/**
 * An empty array passes. One with 2001 entries is refused before its entries are looked at.
 */
function isListOf(value: unknown, isSound: (entry: JsonRecord) => boolean): boolean {
  return (
    Array.isArray(value) &&
    value.length <= FLOOR_ROWS_MAX &&
    value.every((entry) => isRecord(entry) && isSound(entry))
  );
}

/**
 * nameAr and archivedAt may be null but not missing, since undefined fails both of their tests.
 */
const isArea = (area: JsonRecord) =>
  isId(area.areaId) &&
  isName(area.nameFr, AREA_NAME_MAX) &&
  (area.nameAr === null || (typeof area.nameAr === 'string' && area.nameAr.length <= ARABIC_NAME_MAX)) &&
  isWholeNumber(area.sortOrder, -SORT_ORDER_MAX, SORT_ORDER_MAX) &&
  isInstantOrNull(area.archivedAt);

/**
 * Grid positions count from 0, so the last column is GRID_COLS - 1, while a span is at least 1.
 */
const isTable = (table: JsonRecord) =>
  isId(table.tableId) &&
  isId(table.areaId) &&
  isName(table.label, TABLE_LABEL_MAX) &&
  isWholeNumber(table.seats, 1, SEATS_MAX) &&
  isTableShape(table.shape) &&
  isWholeNumber(table.x, 0, GRID_COLS - 1) &&
  isWholeNumber(table.y, 0, GRID_ROWS - 1) &&
  isWholeNumber(table.w, 1, TABLE_SPAN_MAX) &&
  isWholeNumber(table.h, 1, TABLE_SPAN_MAX) &&
  isInstantOrNull(table.archivedAt);

/**
 * The name may be missing; categoryHereInTx then has the id alone to go by.
 */
const isCategoryCourse = ({ categoryId, categoryName, course }: JsonRecord) =>
  isId(categoryId) &&
  isHeldCourse(course) &&
  (categoryName === undefined || typeof categoryName === 'string');

/** What another till sent, when all of it is sound. One bad entry refuses the whole. */
function validFloor(value: unknown): FloorReplica | null {
  const sound =
    isRecord(value) &&
    isWholeNumber(value.version, 1, FLOOR_VERSION_MAX) &&
    isListOf(value.areas, isArea) &&
    isListOf(value.tables, isTable) &&
    isListOf(value.categoryCourses, isCategoryCourse);
  if (!sound) return null;
  const floor = value as unknown as FloorReplica;
  // The store would refuse two active tables with one label, and the rest of the exchange with them.
  const labels = floor.tables.filter((table) => table.archivedAt === null).map((table) => table.label);
  // The Set drops repeats: two active tables labelled T1 give size 1 against length 2, and the
  // plan is refused. Archived tables were filtered out, so one may share its label with an active
  // table.
  return new Set(labels).size === labels.length ? floor : null;
}

/**
 * The test for NULL leaves tables that were archived earlier with their first archived_at.
 */
const ARCHIVE_TABLES = `UPDATE dining_table SET archived_at = @now, updated_at = @now
  WHERE tenant_id = @tenantId AND archived_at IS NULL`;
/**
 * The ids come as one JSON array in one parameter, so the statement stays the same for however
 * many areas. An empty array archives every active area.
 */
const ARCHIVE_OTHER_AREAS = `UPDATE dining_area SET archived_at = @now, updated_at = @now
  WHERE tenant_id = @tenantId AND archived_at IS NULL AND area_id NOT IN (SELECT value FROM json_each(@listed))`;
const DELETE_CATEGORY_COURSES = 'DELETE FROM restaurant_category_course WHERE tenant_id = ?';
const SET_FLOOR_VERSION = `INSERT INTO restaurant_setting (tenant_id, floor_version, updated_at) VALUES (?, ?, ?)
  ON CONFLICT (tenant_id) DO UPDATE SET floor_version = excluded.floor_version`;

/** Makes this till's plan the hub's. False, with nothing changed, when what came is no sound plan. */
export function applyFloorReplica(
  db: Db,
  tenantId: string,
  received: unknown,
  at: number = Date.now(),
): boolean {
  const floor = validFloor(received);
  if (!floor) return false;
  const now = new Date(at).toISOString();
  const areaIds = new Set(floor.areas.map((area) => area.areaId));

  // Between the archiving and the rewriting the till has no active tables, a state that must not
  // outlast a failed write.
  withTransaction(db, () => {
    for (const area of floor.areas) writeAreaInTx(db, tenantId, area, now);
    // All tables leave first, since labels may have gone from one to another.
    db.run(ARCHIVE_TABLES, { tenantId, now });
    db.run(ARCHIVE_OTHER_AREAS, { tenantId, now, listed: JSON.stringify([...areaIds]) });
    // A table whose area is not in the plan is skipped, so if this till already had it, it stays
    // archived.
    for (const table of floor.tables) {
      if (areaIds.has(table.areaId)) writeTableInTx(db, tenantId, table, now);
    }
    // Courses are replaced as a set, so a category that the hub no longer lists loses its course
    // here.
    db.run(DELETE_CATEGORY_COURSES, tenantId);
    for (const entry of floor.categoryCourses) {
      writeCategoryCourseInTx(db, tenantId, { ...entry, categoryId: categoryHereInTx(db, tenantId, entry) });
    }
    // The hub's number is stored as received, not counted up here, so that sending it back as
    // knownVersion gets null until the hub's plan changes.
    db.run(SET_FLOOR_VERSION, tenantId, floor.version, now);
  });
  return true;
}

/** A category that is not here yet is made now: its dishes find it by its name when the cloud brings them. */
function categoryHereInTx(db: Db, tenantId: string, entry: NamedCategory): string {
  // A missing or blank name becomes undefined or empty text, and both make the next line skip
  // ensureCategory and keep the hub's id.
  const name = entry.categoryName?.trim();
  return ownCategoryId(db, tenantId, entry) ?? (name ? ensureCategory(db, tenantId, name) : entry.categoryId);
}
