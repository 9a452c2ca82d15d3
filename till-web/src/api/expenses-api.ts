import { tillRequests } from './request.ts';

const { get } = tillRequests({ sessionAware: true, announcing: true });

/** Where the shop keeps money outside its drawers. */
export interface MoneyAccount {
  accountId: string;
  kind: 'safe' | 'bank' | 'other';
  name: string;
  active: boolean;
  balance: string;
  createdAt: string;
}

/** Money outside sales. */
export const expensesApi = {
  accounts: () => get<{ accounts: readonly MoneyAccount[] }>('/api/accounts'),
};
