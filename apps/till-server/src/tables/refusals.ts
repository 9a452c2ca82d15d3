import {
  AreaNotFoundError,
  CourseLockedError,
  RestaurantBusyError,
  RestaurantCourseInvalidError,
  RestaurantCoversInvalidError,
  RestaurantJoinOpenChecksError,
  RestaurantNeedsCafeError,
  RestaurantPackDisabledError,
  TableNotFoundError,
  VoidReasonRequiredError,
} from '@kavru/checkout-engine/tables/errors';
import { CheckNotYoursError } from '@kavru/checkout-engine/tables/own-tables';
import { type RefusalRow, row, rows } from '../http/refusal-rows.ts';

export const tableRefusals: readonly RefusalRow[] = [
  ...rows(409, RestaurantPackDisabledError, RestaurantNeedsCafeError),
  row(409, 'restaurant_pack_busy', RestaurantBusyError, 'openChecks'),
  row(409, 'restaurant_join_open_checks', RestaurantJoinOpenChecksError, 'openChecks'),
  row(404, 'restaurant_area_not_found', AreaNotFoundError, 'areaId'),
  row(404, 'restaurant_table_not_found', TableNotFoundError, 'tableId'),
  row(422, 'restaurant_covers_invalid', RestaurantCoversInvalidError, 'reason'),
  row(422, 'restaurant_course_invalid', RestaurantCourseInvalidError, 'reason'),
  row(409, 'restaurant_course_locked', CourseLockedError, 'cafeLineId'),
  row(422, 'restaurant_void_reason_required', VoidReasonRequiredError, 'cafeLineIds'),
  row(403, 'restaurant_check_not_yours', CheckNotYoursError, 'orderId', 'serverStaffId'),
];
