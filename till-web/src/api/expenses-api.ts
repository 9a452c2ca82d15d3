import { tillRequests } from './request.ts';
import type { Answer } from './routes.ts';

const call = tillRequests({ sessionAware: true, announcing: true });

/** Where the shop keeps money outside its drawers. */
export type MoneyAccount = Answer<'GET /api/accounts'>['accounts'][number];

/** Money outside sales. */
export const expensesApi = {
  accounts: () => call('GET /api/accounts'),
};
