import { tillRequests } from '../request.ts';
import type { Answer, Body, Item } from '../routes.ts';

const call = tillRequests({ sessionAware: false, announcing: true });

export type Outlet = Answer<'GET /api/multi'>['outlets'][number];
export type OutletPriceChange = Item<Body<'POST /api/outlet-prices'>['changes']>;

/** Stores, their prices and their tills, as far as this till reaches them through the cloud. */
export const multiOutletApi = {
  outletPrices: () => call('GET /api/outlet-prices'),
  saveOutletPrices: (changes: readonly OutletPriceChange[]) => call('POST /api/outlet-prices', { changes }),
  status: () => call('GET /api/multi'),
  addOutlet: (outlet: Body<'POST /api/multi/outlets'>, requestId?: string) =>
    call('POST /api/multi/outlets', outlet, { requestId }),
  joinCode: (outletId: string, totpCode: string) =>
    call('POST /api/multi/join-codes', { outletId, totpCode }),
  /** Sales of other tills by ticket number, of which at least four characters are typed. */
  remoteSales: (q: string) => call('GET /api/multi/remote-sales', { q }),
  updateStaff: (staffId: string, changes: Body<'POST /api/staff/:staffId'>) =>
    call('POST /api/staff/:staffId', { ...changes, staffId }),
};
