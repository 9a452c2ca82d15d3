import { withContext, withDb } from '../contexts.ts';
import { listFloor } from './floor-plan.ts';
import {
  assertCanJoinCafeHub,
  assertRestaurantEnabled,
  getRestaurantSetting,
  setRestaurantSetting,
} from './restaurant-settings.ts';

export const tableMethods = {
  getRestaurantSetting: withDb(getRestaurantSetting),
  assertRestaurantEnabled: withDb(assertRestaurantEnabled),
  assertCanJoinCafeHub: withDb(assertCanJoinCafeHub),
  listFloor: withDb(listFloor),

  setRestaurantSetting: withContext(setRestaurantSetting),
};
