import { writes } from '../contexts.ts';
import { checkout } from './checkout.ts';

export const checkoutMethods = {
  checkout: writes(checkout),
};
