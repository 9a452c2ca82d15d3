/*
 * Wraps the till's routes for outlets, their prices, join codes, sales of other tills and staff as
 * typed functions. It uses the plain `get` and `post`, so the shape of each answer is written out
 * here rather than derived from the route table, and has to be kept in step by hand.
 */
import type { RemoteSale } from './records/sales.ts';
import type { Role, StaffMember } from './records/session.ts';
import { queryString, tillRequests } from './request.ts';

const { get, post } = tillRequests({ sessionAware: false, announcing: true });

export interface Outlet {
  outletId: string;
  name: string;
  kind?: 'store' | 'warehouse';
  /**
   * Other fields may come along; they read as `unknown` and must be narrowed before use.
   */
  [more: string]: unknown;
}

export interface OutletPriceChange {
  outletId: string;
  productId: string;
  unitPrice: string | null;
  listed: boolean;
}

/** Stores, their prices and their tills, as far as this till reaches them through the cloud. */
export const multiOutletApi = {
  outletPrices: () =>
    get<{
      online: boolean;
      currentOutletId: string;
      outlets: readonly Outlet[];
      overrides: readonly OutletPriceChange[];
      products: readonly Record<string, unknown>[];
    }>('/api/outlet-prices'),
  // The rows sent and the `overrides` returned share one shape, which is also what `outletPrices`
  // reads.
  saveOutletPrices: (changes: readonly OutletPriceChange[]) =>
    post<{ changed: number; overrides: readonly OutletPriceChange[] }>('/api/outlet-prices', { changes }),
  status: () =>
    get<{
      outletId: string;
      registerId: string;
      deviceId: string;
      outletKind: 'store' | 'warehouse';
      state: Record<string, unknown> | null;
      online: boolean;
      outlets: readonly Outlet[];
    }>('/api/multi'),
  // Without a `kind` the body has no such key at all, since spreading `undefined` adds nothing.
  addOutlet: (name: string, kind?: 'store' | 'warehouse') =>
    post<Outlet>('/api/multi/outlets', { name, ...(kind && { kind }) }),
  joinCode: (outletId: string, totpCode: string) =>
    post<{ code: string; expiresAt: string }>('/api/multi/join-codes', { outletId, totpCode }),
  /** Sales of other tills by ticket number, of which at least four characters are typed. */
  remoteSales: (q: string) =>
    get<{ sales: readonly RemoteSale[] }>(`/api/multi/remote-sales${queryString({ q })}`),
  // `roleId` and `outletIds` may be null as well as absent, so pass null only where null is meant.
  // The id is escaped because it stands in the path: `a/b` becomes `a%2Fb`.
  updateStaff: (
    staffId: string,
    changes: { role?: Role; roleId?: string | null; active?: boolean; outletIds?: readonly string[] | null },
  ) => post<StaffMember>(`/api/staff/${encodeURIComponent(staffId)}`, changes),
};
