import { RestaurantJoinOpenChecksError } from '@kavru/checkout-engine/tables/errors';
import { CheckNotYoursError } from '@kavru/checkout-engine/tables/own-tables';
import { type RefusalRow, row } from '../http/refusal-rows.ts';

export const tableRefusals: readonly RefusalRow[] = [
  row(409, 'restaurant_join_open_checks', RestaurantJoinOpenChecksError, 'openChecks'),
  row(403, 'restaurant_check_not_yours', CheckNotYoursError, 'orderId', 'serverStaffId'),
];
