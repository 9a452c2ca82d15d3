import { reads, writes } from '../contexts.ts';
import { listFloor } from './floor-plan.ts';
import {
  assertCanJoinCafeHub,
  assertRestaurantEnabled,
  getRestaurantSetting,
  setRestaurantSetting,
} from './restaurant-settings.ts';

export const tableMethods = {
  getRestaurantSetting: reads(getRestaurantSetting),
  assertRestaurantEnabled: reads(assertRestaurantEnabled),
  assertCanJoinCafeHub: reads(assertCanJoinCafeHub),
  listFloor: reads(listFloor),

  setRestaurantSetting: writes(setRestaurantSetting),
};
