import {
  CompRefusedError,
  NothingToFireError,
  RestaurantAreaNotEmptyError,
  RestaurantFloorInvalidError,
  RestaurantFloorManagedByHubError,
  RestaurantNotACheckError,
  RestaurantServerNotFoundError,
  RestaurantTableBusyError,
  TableLabelTakenError,
  TransferRefusedError,
} from '@kavru/checkout-engine/restaurant/errors';
import { type RefusalRow, row } from '../http/refusal-rows.ts';

export const restaurantRefusals: readonly RefusalRow[] = [
  row(409, 'restaurant_floor_managed_by_hub', RestaurantFloorManagedByHubError),
  row(422, 'restaurant_floor_invalid', RestaurantFloorInvalidError, 'reason'),
  row(409, 'restaurant_table_label_taken', TableLabelTakenError, 'tableId'),
  row(409, 'restaurant_table_busy', RestaurantTableBusyError, 'tableId'),
  row(409, 'restaurant_area_not_empty', RestaurantAreaNotEmptyError, 'tables'),
  row(409, 'restaurant_not_a_check', RestaurantNotACheckError, 'orderId'),
  row(409, 'restaurant_nothing_to_fire', NothingToFireError, 'orderId'),
  row(404, 'restaurant_server_not_found', RestaurantServerNotFoundError, 'staffId'),
  row(409, 'restaurant_transfer_refused', TransferRefusedError, 'reason'),
  row(409, 'restaurant_comp_refused', CompRefusedError, 'reason'),
];
