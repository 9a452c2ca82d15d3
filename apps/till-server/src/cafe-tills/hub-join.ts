import { cutText } from '@kavru/checkout-engine/input-rules';
import { TILL_NAME_MAX } from '@kavru/checkout-engine/kitchen/screens/paired-tills';
import { kdsCodeKey } from '@kavru/checkout-engine/kitchen/screens/pairing-codes';
import { asText, membersOf, stringOrNull } from '@kavru/domain/json-values';
import { b64 } from '@kavru/domain/shop-network/base64url';
import { isLabelId } from '@kavru/domain/shop-network/channel-labels';
import { thisTill } from '../devices/this-till.ts';
import { invalidValue } from '../http/bad-input.ts';
import { HttpError } from '../http/http-error.ts';
import { channel } from '../shop-network/channel-ciphers.ts';
import { HubPinError } from '../shop-network/network/pinned-request.ts';
import { type HubAddress, parseHubAddress } from './hub-address.ts';
import { type HubAnswer, ordersLeftByHub, proves } from './hub-calls.ts';
import { isStillLinked, type LinkedTill } from './linked-till.ts';
import { endOldLink } from './old-links.ts';

const CODE_MAX = 64;
const REASON_MAX = 20;
const NO_HUB = 'no café hub answers at this address';

export interface JoinRequest {
  address: unknown;
  code: unknown;
  sessionId: string;
}

const unreachable = (message = NO_HUB) => new HttpError(502, 'hub_unreachable', message);
const mismatch = (message: string) => new HttpError(502, 'hub_mismatch', message);
const notATillCode = () =>
  new HttpError(409, 'not_a_till_code', 'this code pairs a kitchen screen, not a till');

/** Pairs with the hub, whose manager then compares the check number and confirms. A refusal stores nothing. */
export async function joinHub(till: LinkedTill, { address, code, sessionId }: JoinRequest) {
  const { engine, config } = till;
  const to = parseHubAddress(address, till);
  if (typeof code !== 'string' || code.trim() === '' || code.length > CODE_MAX) {
    throw invalidValue('a pairing code is required');
  }
  if (engine.getKdsSetting(config.tenantId).enabled) {
    throw new HttpError(409, 'cafe_till_is_hub', 'this till runs its own kitchen screen');
  }
  engine.assertCanJoinCafeHub(config.tenantId);

  const hubId = await greet(till, to);
  await endLinkWith(till, to, hubId);
  const { hubName, ...paired } = await pair(till, to, hubId, code);
  engine.saveCafeLink({
    ...thisTill(till),
    ...paired,
    sessionId,
    hubHost: to.host,
    hubPort: to.port,
    hubName: hubName && cutText(hubName, TILL_NAME_MAX),
    hubCertFp: hubId,
  });
  return { verifyNumber: paired.verifyNumber, hubName };
}

/** Gives the fingerprint of whoever answers. Only the pairing code can tell whether that is the café's hub. */
async function greet({ calls }: LinkedTill, to: HubAddress): Promise<string> {
  const { status, json, hubId } = await calls.hello(to, null).catch(() => {
    throw unreachable(`${NO_HUB} (or it needs the update)`);
  });
  if (status !== 200 || json.app !== 'kavru-kds') throw unreachable();
  if (!hubId) throw mismatch("the hub's identity does not match its connection");
  return hubId;
}

/** A till that this hub still lists has no place in its café, and the orders that it may get back decide whether it can join. */
async function endLinkWith(till: LinkedTill, to: HubAddress, hubId: string): Promise<void> {
  const { tenantId } = till.config;
  for (const link of till.engine.oldCafeLinks(tenantId).filter(({ hubCertFp }) => hubCertFp === hubId)) {
    const isLetGo = await endOldLink(till, { ...link, hubHost: to.host, hubPort: to.port });
    if (!isLetGo) throw unreachable();
    till.engine.assertCanJoinCafeHub(tenantId);
  }
}

/** The code itself never leaves the till: each side proves that it knows it, for these two certificates. */
async function pair({ calls, config, storeName }: LinkedTill, to: HubAddress, hubId: string, code: string) {
  const { tenantId, deviceId, registerId, outletId } = config;
  const { fingerprint } = calls.identity;
  const codeKey = kdsCodeKey(code, hubId);
  const request = {
    v: 2,
    till: { tenantId, deviceId, registerId, outletId, storeName },
    mac: b64(channel.tillPairProof(codeKey, hubId, fingerprint)),
  };
  const answer = await calls.post(to, hubId, '/kds/api/till/pair', request).catch((error) => {
    throw error instanceof HubPinError
      ? mismatch("the hub's identity changed during pairing")
      : unreachable();
  });
  if (answer.status !== 200) throw refusalOf(answer);

  const { token, mac, macKey, verifyNumber } = answer.json;
  const { kind, screenId } = membersOf(answer.json.screen);
  const hub = membersOf(answer.json.hub);
  if (kind !== 'till' || !answer.json.hub || typeof token !== 'string') throw notATillCode();
  if (!isLabelId(screenId) || !proves(mac, channel.tillPairAnswer(codeKey, hubId, fingerprint, screenId))) {
    throw mismatch('the hub could not prove it issued this code');
  }
  if (typeof macKey !== 'string') throw unreachable('the hub gave no link key');
  if (hub.tenantId !== tenantId) {
    throw new HttpError(409, 'till_refused', 'this hub belongs to another business', { reason: 'tenant' });
  }
  return {
    hubToken: token,
    hubMacKey: macKey,
    screenId,
    hubDeviceId: stringOrNull(hub.deviceId),
    hubName: stringOrNull(hub.name),
    verifyNumber: Number(asText(verifyNumber)) || null,
  };
}

function refusalOf({ status, json }: HubAnswer): HttpError {
  if (status === 403 && json.error === 'till_refused') {
    const reason = cutText(asText(json.reason ?? ''), REASON_MAX);
    return new HttpError(409, 'till_refused', `the hub refused this till (${reason})`, { reason });
  }
  if (status === 409 && json.error === 'cafe_till_limit') {
    return new HttpError(409, 'cafe_till_limit', 'the café already has four tills');
  }
  if (status === 409 && json.error === 'pairing_kind_mismatch') return notATillCode();
  if (status === 429)
    return new HttpError(429, 'too_many_requests', 'too many pairing attempts; wait a minute');
  return new HttpError(409, 'pairing_code_invalid', 'invalid or expired pairing code');
}

/** Ends the link, also when the hub cannot be told. The till keeps the orders that it holds. */
export async function leaveHub(till: LinkedTill, sessionId: string): Promise<void> {
  const { engine, config, calls } = till;
  const link = engine.getCafeLink(config.tenantId);
  if (!link) return;
  const request = { ...thisTill(till), sessionId };
  // The hub forgets a till for good, so whoever may not leave is refused before it is told.
  engine.cafeLinkRemover(request);
  const unpairingAnswer = link.status === 'active' ? await calls.unpair(link) : null;
  if (!isStillLinked(till, link)) return;
  engine.removeCafeLink({ ...request, reason: 'left', ownOrders: ordersLeftByHub(link, unpairingAnswer) });
}
