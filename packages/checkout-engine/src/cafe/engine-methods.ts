import { withDb } from '../contexts.ts';
import { getCafeLink } from './hub-link.ts';
import { currentOrderPrefix } from './order-numbers.ts';
import { getCafeSetting } from './pack-switch.ts';
import { cafeTillRole } from './till-role.ts';

export const cafeMethods = {
  getCafeSetting: withDb(getCafeSetting),
  cafeTillRole: withDb(cafeTillRole),
  currentOrderPrefix: withDb(currentOrderPrefix),
  getCafeLink: withDb(getCafeLink),
};
