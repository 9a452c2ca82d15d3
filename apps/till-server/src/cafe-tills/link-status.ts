import { type CafeLink, cafeLinkFresh } from '@kavru/checkout-engine/cafe/hub-link';
import { HUB_PREFIX } from '@kavru/checkout-engine/cafe/order-numbers';
import { activeTillScreens } from '@kavru/checkout-engine/cafe/till-role';
import type { Till } from '../http/route-context.ts';

const HUB_ID_BYTES = 6;

/** What this till is in its café. Neither the link's token and key nor any device's id is in it. */
export function linkStatus({ engine, config: { tenantId } }: Till) {
  const link = engine.getCafeLink(tenantId);
  const unheard = engine.ordersReleasedUnheard(tenantId);
  return {
    role: engine.cafeTillRole(tenantId),
    prefix: engine.currentOrderPrefix(tenantId),
    link: link && linkView(link),
    ...(unheard.length > 0 && { releasedUnheard: unheard.map(({ orderRef }) => orderRef) }),
  };
}

function linkView(link: CafeLink) {
  const { status, hubName, prefix, lastOkAt, lastError, hubState, hubCertFp } = link;
  return {
    status,
    hubAddress: `${link.hubHost}:${link.hubPort}`,
    hubName,
    prefix,
    lastOkAt,
    lastError,
    online: cafeLinkFresh(link),
    verifyNumber: status === 'pending' ? link.verifyNumber : null,
    tills: (hubState?.tills ?? []).map((till) => ({ prefix: till.prefix, name: till.name })),
    ...(hubState?.cloudMenu && { hubCloudMenu: hubState.cloudMenu }),
    secure: hubCertFp !== null,
    /** The same characters as in the hub's name on the network. */
    hubId: hubCertFp && Buffer.from(hubCertFp, 'base64url').toString('hex', 0, HUB_ID_BYTES),
  };
}

interface TillInCafe {
  prefix: string | null;
  name: string | null;
  self: boolean;
  online: boolean;
}

/** A secondary sees the others only through the hub, so they are all as online as its link. */
export function tillsOfCafe(till: Till, { role, prefix, link }: ReturnType<typeof linkStatus>): TillInCafe[] {
  if (link)
    return link.tills.map((other) => ({ ...other, self: other.prefix === prefix, online: link.online }));
  if (role !== 'hub') return [];
  const paired = activeTillScreens(till.engine.db, till.config.tenantId).map((screen) => ({
    prefix: screen.prefix,
    name: screen.name ?? screen.label,
    self: false,
    online: till.shopNetwork.screenOnline(screen.screenId),
  }));
  return [{ prefix: HUB_PREFIX, name: till.storeName, self: true, online: true }, ...paired];
}
