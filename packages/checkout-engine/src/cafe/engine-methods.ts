import { reads } from '../contexts.ts';
import { getCafeLink } from './hub-link.ts';
import { currentOrderPrefix } from './order-numbers.ts';
import { getCafeSetting } from './pack-switch.ts';
import { cafeTillRole } from './till-role.ts';

export const cafeMethods = {
  getCafeSetting: reads(getCafeSetting),
  cafeTillRole: reads(cafeTillRole),
  currentOrderPrefix: reads(currentOrderPrefix),
  getCafeLink: reads(getCafeLink),
};
