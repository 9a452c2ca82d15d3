import type { Socket } from 'node:net';
import { TLSSocket } from 'node:tls';
import type { KdsScreen } from '@kavru/checkout-engine/kitchen/screens/screen-record';
import { lanIdentityFingerprint } from '@kavru/checkout-engine/kitchen/screens/till-certificate';
import type { MatchedRoute } from '../requests/route-table.ts';
import type { Caller, Hub } from './hub.ts';
import { ApiFail, notFound, passGate } from './refusals.ts';

const KDS_CONFLICT_WRITE_MS = 10_000;

/** The fingerprint of the certificate that the other end showed; null without one, and on plain HTTP. */
export function peerFpOf(socket: Socket): string | null {
  const certificate = socket instanceof TLSSocket ? socket.getPeerX509Certificate() : undefined;
  return certificate ? lanIdentityFingerprint(certificate.raw) : null;
}

/** Counts a wrong credential or proof against its address, and gives the refusal for it. */
export function authFailure(
  hub: Hub,
  ip: string,
  refusal = new ApiFail(401, 'screen_unauthorized'),
): ApiFail {
  passGate(hub.limits.authFailure(ip));
  return refusal;
}

export interface Bearer {
  screen: KdsScreen;
  token: string;
  peerFp: string | null;
}

/** Who holds the token of this request, where a token is enough for that device. */
export function authenticate(
  hub: Hub,
  { ip, now }: Caller,
  header: string | undefined,
  socket: Socket,
): Bearer {
  const token = /^Bearer (\S+)$/.exec(header ?? '')?.[1] ?? '';
  const { tenantId } = hub.device;
  const screen = hub.engine.authenticateKdsScreen({ tenantId, token, now });
  const peerFp = peerFpOf(socket);
  if (!screen || !bearerAllowed(hub, screen, peerFp)) {
    const ownOrders = hub.engine.ordersOfUnpairedTill({ tenantId, token, peerFp });
    throw authFailure(hub, ip, new ApiFail(401, 'screen_unauthorized', ownOrders ? { ownOrders } : {}));
  }
  return { screen, token, peerFp };
}

/** A token can be overheard. Alone it serves only a device that has nothing better yet. */
function bearerAllowed(hub: Hub, screen: KdsScreen, peerFp: string | null): boolean {
  if (!screen.transport || screen.upgradePending)
    return !hub.engine.getKdsSecurity(screen.tenantId).requireSecure;
  return screen.transport === 'mtls' && isPinnedTill(hub, screen, peerFp);
}

export function isPinnedTill(
  { engine }: Hub,
  { tenantId, screenId }: KdsScreen,
  peerFp: string | null,
): boolean {
  return peerFp !== null && peerFp === engine.kdsTillPeer(tenantId, screenId);
}

/** Lets a device that has proved who it is use the route. */
export function admit(hub: Hub, caller: Caller, screen: KdsScreen, route: MatchedRoute): void {
  const { tenantId, screenId } = screen;
  if (screen.status === 'pending') throw new ApiFail(401, 'screen_pending');
  const address = hub.presence.stickyCheck(screenId, caller.ip);
  if (!address.ok) {
    recordConflict(hub, caller, screenId, address.currentIp);
    throw new ApiFail(401, 'screen_conflict');
  }
  passGate(hub.limits.screen(screenId));

  hub.presence.recordRequest(screen, caller.ip);
  hub.engine.touchKdsScreen({ tenantId, screenId, ...caller });
  if (!route.kinds?.includes(screen.kind)) throw notFound();
}

export function assertAtOneAddress(hub: Hub, screenId: string, ip: string): void {
  if (!hub.presence.stickyCheck(screenId, ip).ok) throw new ApiFail(401, 'screen_conflict');
}

function recordConflict(hub: Hub, { ip, now }: Caller, screenId: string, earlierIp: string): void {
  const at = hub.clocks.mono();
  if (at - (hub.conflictWrittenAt.get(screenId) ?? Number.NEGATIVE_INFINITY) < KDS_CONFLICT_WRITE_MS) return;
  hub.conflictWrittenAt.set(screenId, at);
  try {
    hub.engine.recordKdsCredentialConflict({ ...hub.device, screenId, ips: [earlierIp, ip], now });
  } catch {
    // The copy is refused whether or not that could be written down.
  }
}
