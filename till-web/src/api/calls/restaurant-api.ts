/*
 * Sends the requests of table service: settings, the floor plan with its areas and tables, and the
 * work on an open check. Checks are named by `orderId`. What moves or changes lines of a check
 * demands a `requestId` in the body, while saving an area or a table takes an optional one in the
 * call options. Fields that the caller leaves out are mostly dropped from the body, not sent
 * empty.
 */
import type { Course, HeldCourse } from '@kavru/domain/cafe/table-service';
import type { MoveItem, TablePosition } from '../records/restaurant.ts';
import { tillRequests } from '../request.ts';
import type { Body } from '../routes.ts';

const call = tillRequests({ sessionAware: false, announcing: true });

/** Table service: its settings, the floor plan, and what is done with the check of a table. */
export const restaurantApi = {
  save: (fields: Body<'POST /api/restaurant'>) => call('POST /api/restaurant', fields),

  floor: () => call('GET /api/restaurant/floor'),
  state: () => call('GET /api/restaurant/state'),
  saveArea: (area: Body<'POST /api/restaurant/areas'>, requestId?: string) =>
    call('POST /api/restaurant/areas', area, { requestId }),
  archiveArea: (areaId: string) => call('POST /api/restaurant/areas/:areaId/archive', { areaId }),
  saveTable: (table: Body<'POST /api/restaurant/tables'>, requestId?: string) =>
    call('POST /api/restaurant/tables', table, { requestId }),
  archiveTable: (tableId: string) => call('POST /api/restaurant/tables/:tableId/archive', { tableId }),
  // Sends many positions in one request, so that a rearranged floor does not need one call per
  // table.
  moveTables: (positions: readonly TablePosition[]) =>
    call('POST /api/restaurant/tables/positions', { positions }),
  setCategoryCourse: (categoryId: string, course: Course) =>
    call('POST /api/restaurant/categories/:categoryId/course', { categoryId, course }),

  /** Without a course, the next one that is held. */
  fire: (orderId: string, course?: HeldCourse, reprint = false) =>
    call('POST /api/restaurant/checks/:orderId/fire', {
      orderId,
      ...(course && { course }),
      ...(reprint && { reprint }),
    }),
  bill: (orderId: string) => call('POST /api/restaurant/checks/:orderId/bill', { orderId }),
  /** While they do, no other till may take the check over. */
  guestsPaying: (orderId: string, paying: boolean) =>
    call('POST /api/restaurant/checks/:orderId/guests-paying', { orderId, paying }),
  changeServer: (orderId: string, serverStaffId: string) =>
    call('POST /api/restaurant/checks/:orderId/server', { orderId, serverStaffId }),
  move: (orderId: string, tableId: string) =>
    call('POST /api/restaurant/checks/:orderId/move', { orderId, tableId }),
  // `orderId` is the check that gives the items and `toOrderId` the one that gets them; swapped,
  // the move runs the wrong way.
  transfer: (orderId: string, toOrderId: string, items: readonly MoveItem[], requestId: string) =>
    call('POST /api/restaurant/checks/:orderId/transfer', { orderId, toOrderId, items, requestId }),
  // The first check goes into the second, so the order of the two ids matters here as well.
  merge: (orderId: string, intoOrderId: string, requestId: string) =>
    call('POST /api/restaurant/checks/:orderId/merge', { orderId, intoOrderId, requestId }),
  // `covers` is compared with `null` and not tested for truth, so 0 is still sent: 0 gives
  // `covers: 0`, `null` gives no such field.
  split: (orderId: string, items: readonly MoveItem[], covers: number | null, requestId: string) =>
    call('POST /api/restaurant/checks/:orderId/split', {
      orderId,
      items,
      requestId,
      ...(covers !== null && { covers }),
    }),
  /** Without a quantity, the whole line. */
  comp: (orderId: string, cafeLineId: string, reason: string, requestId: string, quantity?: string) =>
    call('POST /api/restaurant/checks/:orderId/comp', {
      orderId,
      cafeLineId,
      reason,
      requestId,
      ...(quantity && { quantity }),
    }),
  // Takes no quantity, unlike `comp`, so part of a line cannot be asked for here.
  uncomp: (orderId: string, cafeLineId: string, requestId: string) =>
    call('POST /api/restaurant/checks/:orderId/uncomp', { orderId, cafeLineId, requestId }),
};
