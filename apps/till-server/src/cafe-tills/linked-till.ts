import type { CafeLink } from '@kavru/checkout-engine/cafe/hub-link';
import type { Till } from '../http/route-context.ts';
import type { Clocks } from '../shop-network/clock.ts';
import type { LanMdns } from '../shop-network/network/mdns.ts';
import type { HubCalls } from './hub-calls.ts';

/** What the steps of the link to a hub work with. */
export interface LinkedTill extends Pick<Till, 'engine' | 'config' | 'storeName'> {
  kitchen: Pick<Till['kitchen'], 'fallbackTickets' | 'fallbackCourseFires'>;
  /** Null when the till does not search the network. */
  mdns: Pick<LanMdns, 'browse'> | null;
  /** Only a till that listens on a loopback address itself takes a hub at one. */
  allowLoopback: boolean;
  clocks: Clocks;
  calls: HubCalls;
}

/**
 * To be asked after every wait: a manager may have left or joined another hub meanwhile, and the old hub's answer must
 * not touch the new link.
 */
export function isStillLinked({ engine, config }: LinkedTill, link: CafeLink): boolean {
  return engine.getCafeLink(config.tenantId)?.screenId === link.screenId;
}

export function recordFailure({ engine, config }: LinkedTill, error: string): void {
  engine.recordCafeLinkSync({ tenantId: config.tenantId, ok: false, error });
}
