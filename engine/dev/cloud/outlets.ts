import type { Db } from '@kavru/checkout-engine/store/db';
import { newId } from '@kavru/domain/ids-and-hashes';
import { type EventReaders, Refusal, type Routes, recordIn, textIn } from './calls.ts';
import { devices } from './devices.ts';
import { shelf } from './memory.ts';

// The one shop that the stand-in knows, and its outlets.

interface Shop {
  tenantId: string;
  tenantName: string;
  legalEntityId: string;
  country: string;
  timeZone: string;
  /** When a till last chose the time zone. */
  changedAt: string | null;
}

export interface Outlet {
  outletId: string;
  name: string;
  kind: 'store' | 'warehouse';
}

const shops = shelf<Shop>('shop');
const outlets = shelf<Outlet>('outlets');

export const findShop = (db: Db) => shops.get(db, 'shop');
export const saveShop = (db: Db, shop: Shop) => shops.put(db, 'shop', shop);

export function addOutlet(db: Db, outlet: Outlet): Outlet {
  outlets.put(db, outlet.outletId, outlet);
  return outlet;
}

export function getOutlet(db: Db, outletId: string): Outlet {
  const outlet = outlets.get(db, outletId);
  if (!outlet) throw new Refusal(404, 'outlet_not_found');
  return outlet;
}

/** In the order in which they were opened. */
export function listOutlets(db: Db): Outlet[] {
  return outlets
    .newest(db)
    .reverse()
    .map(({ outletId, name, kind }) => ({ outletId, name, kind }));
}

/** The screens number an outlet's tills as they stand here, so the first one stays "Caisse 1". */
export function outletsWithTills(db: Db) {
  const tills = devices.list(db).sort((one, other) => one.place - other.place);
  return listOutlets(db).map((outlet) => ({
    ...outlet,
    registers: tills
      .filter((till) => till.outletId === outlet.outletId)
      .map(({ registerId, deviceId, lastSeenAt, pending }) => {
        return { registerId, deviceId, lastSeenAt, pending, revoked: false };
      }),
  }));
}

export const outletRoutes: Routes = {
  'GET /v1/outlets': ({ db }) => ({ outlets: outletsWithTills(db) }),

  'POST /v1/outlets': ({ db, body }) => {
    const kind = body.kind === 'warehouse' ? 'warehouse' : 'store';
    return addOutlet(db, { outletId: newId(), name: textIn(body, 'name'), kind });
  },

  // No outlet has a time zone of its own: only a back office could give it one.
  'GET /v1/devices/locale': ({ db, till }) => {
    const { country, timeZone, changedAt } = findShop(db)!;
    const { outletId, kind } = getOutlet(db, till.outletId);
    return {
      tenant: { country, timeZone, changedAt },
      outlet: { outletId, kind, timeZone: null, version: 0 },
    };
  },
};

export const localeEvents: EventReaders = {
  'tenant.locale_set': (db, payload) => {
    const locale = recordIn(payload, 'locale');
    const shop = findShop(db)!;
    const changedAt = textIn(locale, 'changedAt');
    if (changedAt > (shop.changedAt ?? ''))
      saveShop(db, { ...shop, timeZone: textIn(locale, 'timeZone'), changedAt });
  },
};
