import { DEFAULT_BRAND_ID } from '@kavru/domain/brands';
import type { JsonRecord } from '@kavru/domain/json-values';
import { b64 } from '@kavru/domain/shop-network/base64url';
import type { Meeting } from '@kavru/domain/shop-network/channel-keys';
import { PROTOCOL_VERSION } from '@kavru/domain/shop-network/channel-labels';
import { channel, DUMMY_KEY } from '../channel-ciphers.ts';
import { assertAtOneAddress, authFailure } from '../listener/admission.ts';
import type { Caller, Hub } from '../listener/hub.ts';
import { ApiFail, invalidValue, passGate } from '../listener/refusals.ts';
import { normalizeIPv4 } from '../network/subnets.ts';
import { agreeWith, assertVersion, bytesField, keyField, screenIdField } from './key-exchange.ts';

const CHALLENGE_TEXT_MAX = 32;

/** All that anybody may learn: which till this is. */
export function hello({ hubId, challenges, brandId }: Hub, localAddress: string | undefined) {
  return {
    app: 'kavru-kds',
    api: PROTOCOL_VERSION,
    hub: hubId,
    addr: normalizeIPv4(localAddress),
    ch: challenges.issue(),
    ...(brandId !== DEFAULT_BRAND_ID && { brand: brandId }),
  };
}

/** Opens a session. Its keys are fresh, so a tablet that is stolen later opens nothing that was overheard. */
export function handshake(hub: Hub, { ip, now }: Caller, body: JsonRecord) {
  assertVersion(body);
  const opening = { hub: hub.hubId, screenId: screenIdField(body.s), eT: keyField(body.e) };
  const { screenId } = opening;
  const mac = bytesField(body.mac);
  const { ch } = body;
  if (typeof ch !== 'string' || ch.length > CHALLENGE_TEXT_MAX || ch.includes('|')) throw invalidValue();

  const paired = hub.engine.kdsChannelOf({ tenantId: hub.device.tenantId, screenId, now });
  // Also for a screen that does not exist: the time of the answer must not tell.
  const authKey = channel.authKey(paired?.key ?? DUMMY_KEY, opening);
  const proven = channel.macEqual(mac, channel.handshakeProof(authKey, opening, ch));
  if (!paired) throw authFailure(hub, ip, revokedRefusal(hub, opening));
  if (!proven || !hub.challenges.isLive(ch)) throw authFailure(hub, ip);
  hub.challenges.spend(ch);
  passGate(hub.limits.handshake(ip));
  assertAtOneAddress(hub, screenId, ip);

  const { dh, eH } = agreeWith(opening.eT);
  const meeting = { ...opening, eH };
  const { sid } = hub.sessions.create(screenId, channel.sessionKeys(dh, authKey, meeting));
  if (paired.screen.upgradePending) hub.engine.confirmKdsChannel({ ...hub.device, screenId, now });
  return { sid, e: eH, mac: b64(channel.handshakeAnswer(authKey, meeting, sid)) };
}

/** A tablet gives up its pairing only for a proof that nobody but its own till can make. */
function revokedRefusal({ engine, device }: Hub, opening: Omit<Meeting, 'eH'>): ApiFail | undefined {
  const lastKey = engine.kdsRevokedChannelKey({ tenantId: device.tenantId, screenId: opening.screenId });
  if (!lastKey) return undefined;
  const proof = b64(channel.revokedProof(channel.authKey(lastKey, opening), opening));
  return new ApiFail(401, 'screen_unauthorized', { proof });
}
