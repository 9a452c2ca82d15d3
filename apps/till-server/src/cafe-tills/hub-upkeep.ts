import type { CafeLink } from '@kavru/checkout-engine/cafe/hub-link';
import type { FallbackCandidate } from '@kavru/checkout-engine/kitchen/routing/paper-fallback';
import { KDS_AWAITED_MS } from '@kavru/domain/cafe/kitchen-fallback';
import { b64 } from '@kavru/domain/shop-network/base64url';
import { channel } from '../shop-network/channel-ciphers.ts';
import { type HubAddress, shopAddress } from './hub-address.ts';
import { addressOf, proves } from './hub-calls.ts';
import { isStillLinked, type LinkedTill, recordFailure } from './linked-till.ts';

// What a secondary does beside its rounds.

const BROWSE_MS = 3000;
/** Each one that is tried may take the whole time-out. */
const ADDRESSES_TO_TRY_MAX = 8;

/** Prints what this till has for the kitchen's screens, which it reaches only through the hub: what is meant, or all. */
function printHeldTickets(
  { engine, config, kitchen, clocks }: LinkedTill,
  isMeant: (ticket: FallbackCandidate) => boolean = () => true,
): void {
  // In the morning the hub may be switched on last: nobody waits for last night's dishes.
  const since = new Date(clocks.wall() - KDS_AWAITED_MS).toISOString();
  const ticketIds = engine
    .listScreenFallbackCandidates(config.tenantId, { heldOnly: true, since })
    .filter(isMeant)
    .map(({ ticketId }) => ticketId);
  if (ticketIds.length > 0) kitchen.fallbackTickets(ticketIds, 'hub_offline');
}

/** Orders that the hub does not take reach no kitchen screen, and neither do the courses that are called on them. */
export function printRefused(till: LinkedTill, orderIds: readonly string[]): void {
  printHeldTickets(till, ({ orderId }) => orderIds.includes(orderId));
  till.kitchen.fallbackCourseFires((_station, orderId) =>
    orderIds.includes(orderId) ? { reason: 'hub_offline', since: 0 } : null,
  );
}

/**
 * The hub has just heard of these tickets, and its screens put them aside as left from earlier. They do show what this
 * till dated before its clock fell behind. The courses of what is on paper are called by the hub.
 */
export function printPutAside(till: LinkedTill, { cursorOut }: CafeLink): void {
  const now = new Date(till.clocks.wall()).toISOString();
  printHeldTickets(till, ({ changeSeq, createdAt }) => changeSeq > cursorOut && createdAt <= now);
}

// No clock tells whether a call that crossed the hub's last answer has reached it.
const UNHEARD_CALL = `SELECT 1 FROM restaurant_course_fire f JOIN cafe_link l ON l.tenant_id = f.tenant_id
  WHERE f.order_id = ? AND f.course = ? AND f.device_id = ? AND f.change_seq > coalesce(l.cursor_out, 0)`;

/** The courses that the hub has heard of are on its screens, or its paper. */
export function printWhileOffline(till: LinkedTill): void {
  const { engine, config, kitchen } = till;
  printHeldTickets(till);
  kitchen.fallbackCourseFires((_station, orderId, course) =>
    engine.db.get(UNHEARD_CALL, orderId, course, config.deviceId)
      ? { reason: 'hub_offline', since: 0 }
      : null,
  );
}

/** Pins the hub of a link that still speaks plain HTTP, once the hub has proven that it knows the link's key. */
export async function upgradeLink(till: LinkedTill, link: CafeLink, macKey: string): Promise<void> {
  const { engine, config, calls } = till;
  const to = addressOf(link);
  const hello = await calls.hello(to, null).catch(() => null);
  if (!hello || !isStillLinked(till, link)) return;
  const { hubId } = hello;
  if (!hubId) return recordFailure(till, 'hub_mismatch');

  const { fingerprint } = calls.identity;
  const request = { v: 2, mac: b64(channel.tillUpgradeProof(macKey, hubId, fingerprint)) };
  const answer = await calls
    .post(to, hubId, '/kds/api/till/secure', request, link.hubToken)
    .catch(() => null);
  if (answer?.status !== 200 || !isStillLinked(till, link)) return;
  if (proves(answer.json.mac, channel.tillUpgradeAnswer(macKey, hubId, fingerprint))) {
    engine.pinCafeLinkHub(config.tenantId, hubId);
  }
}

/** The router may have given the hub another address. These are announced for it, and anybody can announce one. */
export async function announcedElsewhere(
  { mdns, allowLoopback }: LinkedTill,
  link: Pick<CafeLink, 'hubHost' | 'hubPort'>,
  pin: string,
): Promise<HubAddress[]> {
  const found = (await mdns?.browse(BROWSE_MS).catch(() => null)) ?? [];
  return found
    .filter(({ id }) => id === pin)
    .flatMap(({ addresses, port }) =>
      addresses.flatMap((host) => shopAddress(host, port, allowLoopback) ?? []),
    )
    .filter(({ host, port }) => host !== link.hubHost || port !== link.hubPort)
    .slice(0, ADDRESSES_TO_TRY_MAX);
}

/** The link follows only where the pinned certificate answers. */
export async function searchForHub(till: LinkedTill, link: CafeLink, pin: string): Promise<void> {
  const { engine, config, calls } = till;
  for (const address of await announcedElsewhere(till, link, pin)) {
    const hello = await calls.hello(address, pin).catch(() => null);
    if (!isStillLinked(till, link)) return;
    if (!hello?.hubId) continue;
    engine.moveCafeLink({ tenantId: config.tenantId, deviceId: config.deviceId, ...address });
    return;
  }
}
