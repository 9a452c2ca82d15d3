/*
 * Maps the errors that the engine throws during café setup to HTTP statuses and error codes.
 */
import {
  KitchenStationInUseError,
  KitchenStationInvalidError,
  KitchenStationLabelTakenError,
} from '@kavru/checkout-engine/cafe-setup/station-rules';
import { CafeBusyError, RestaurantPackOnError } from '@kavru/checkout-engine/cafe-setup/switch-pack';
import { CafeMenuFileInvalidError } from '@kavru/checkout-engine/cafe-setup/travelling-menus/menu-file';
import { type RefusalRow, row, rows } from '../http/refusal-rows.ts';

/**
 * After the class come the members of the error that go into the answer: a station in use gives
 * 409 with its uses. Clashes with the shop's present state are 409, unacceptable input is 422.
 */
export const cafeSetupRefusals: readonly RefusalRow[] = [
  row(409, 'cafe_pack_busy', CafeBusyError, 'openOrders', 'undeliveredTickets'),
  row(409, 'kitchen_station_label_taken', KitchenStationLabelTakenError, 'stationId'),
  row(409, 'kitchen_station_in_use', KitchenStationInUseError, 'uses'),
  row(422, 'kitchen_station_invalid', KitchenStationInvalidError, 'reason'),
  row(422, 'cafe_menu_file_invalid', CafeMenuFileInvalidError, 'reason'),
  ...rows(409, RestaurantPackOnError),
];
