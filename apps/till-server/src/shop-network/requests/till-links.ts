import type { JsonRecord } from '@kavru/domain/json-values';
import { b64 } from '@kavru/domain/shop-network/base64url';
import { channel } from '../channel-ciphers.ts';
import { authFailure, type Bearer, isPinnedTill } from '../listener/admission.ts';
import type { Caller, Hub } from '../listener/hub.ts';
import { ApiFail, invalidValue } from '../listener/refusals.ts';
import { jsonReply, type Reply } from '../listener/replies.ts';
import { assertVersion, bytesField } from './key-exchange.ts';

// What a secondary till asks of its hub once it is paired and admitted.

const NONCE = /^[\w-]{16,64}$/;

/** Pins the certificate of a till that has only a token. The link's key, which its requests never carry, vouches. */
export function secureTill(hub: Hub, caller: Caller, { screen, peerFp }: Bearer, body: JsonRecord) {
  const { tenantId, screenId } = screen;
  assertVersion(body);
  const mac = bytesField(body.mac);
  if (peerFp === null) throw new ApiFail(403, 'tls_required');
  const macKey = hub.engine.cafeTillMacKey(tenantId, screenId);
  if (!macKey || !channel.macEqual(mac, channel.tillUpgradeProof(macKey, hub.hubId, peerFp))) {
    throw authFailure(hub, caller.ip);
  }
  hub.engine.secureKdsScreen({ ...hub.device, ...caller, screenId, transport: 'mtls', peerCertFp: peerFp });
  return { mac: b64(channel.tillUpgradeAnswer(macKey, hub.hubId, peerFp)) };
}

/** One round of the exchange. The answer is signed together with the till's nonce, so no old one can be played to it. */
export function syncTill(hub: Hub, { now }: Caller, { screen, peerFp }: Bearer, body: JsonRecord): Reply {
  const { tenantId, screenId } = screen;
  const { nonce } = body;
  if (typeof nonce !== 'string' || !NONCE.test(nonce)) throw invalidValue();
  const macKey = hub.engine.cafeTillMacKey(tenantId, screenId);
  if (!macKey) throw new ApiFail(401, 'screen_unauthorized');

  const answer = JSON.stringify(
    hub.engine.cafeHubSync({ ...hub.device, screenId, body, hubName: hub.storeName, now }),
  );
  // A till that missed the answer to its upgrade still comes over plain HTTP. To confirm then would lock it out.
  if (screen.upgradePending && isPinnedTill(hub, screen, peerFp)) {
    hub.engine.confirmKdsChannel({ ...hub.device, screenId, now });
  }
  return jsonReply(200, answer, { 'x-kavru-mac': b64(channel.tillSyncMac(macKey, nonce, answer)) });
}
