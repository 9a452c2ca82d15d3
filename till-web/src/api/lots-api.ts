/*
 * Asks the till for its product families through one typed call.
 */
import { tillRequests } from './request.ts';

const call = tillRequests({ sessionAware: false, announcing: true });

export const lotsApi = {
  families: () => call('GET /api/families'),
};
