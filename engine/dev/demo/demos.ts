import { furnishGrocery } from './grocery.ts';
import { furnishRestaurant } from './restaurant.ts';
import type { Furnished } from './staff.ts';

interface Demo {
  tenantName: string;
  /** Each has its own, so that they run side by side and a browser never takes one for another. */
  port: number;
  /** Fills the shop that the cloud has just taken in. */
  furnish?(tillUrl: string, ownerPin: string, ports: Ports): Promise<Furnished>;
}

export type DemoName = 'shop' | 'restaurant' | 'empty';

export const DEMOS: Readonly<Record<DemoName, Demo>> = {
  shop: { tenantName: 'Épicerie Al Baraka', port: 4317, furnish: furnishGrocery },
  restaurant: {
    tenantName: 'Dar Yasmine',
    port: 4327,
    furnish: (tillUrl, ownerPin, { kitchen }) => furnishRestaurant(tillUrl, ownerPin, kitchen),
  },
  empty: { tenantName: 'Boutique de démonstration', port: 4337 },
};

export const JOINED_TILL_PORT = 4417;

/** Where each is tried first; 0 is any free port. */
type Ports = Record<'authenticator' | 'cloud' | 'till' | 'kitchen', number>;

export function portsAround(till: number): Ports {
  const beside = (distance: number) => (till === 0 ? 0 : till + distance);
  return { authenticator: beside(-2), cloud: beside(-1), till, kitchen: beside(1) };
}

/** Where a joining till looks for the cloud unless it is told. */
export const USUAL_CLOUD_URL = `http://127.0.0.1:${portsAround(DEMOS.shop.port).cloud}`;
