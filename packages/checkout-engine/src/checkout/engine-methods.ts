import { withContext } from '../contexts.ts';
import { checkout } from './checkout.ts';

export const checkoutMethods = {
  checkout: withContext(checkout),
};
