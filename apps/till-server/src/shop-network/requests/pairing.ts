import { KdsPairingCodeInvalidError } from '@kavru/checkout-engine/kitchen/screens/errors';
import type { JsonRecord } from '@kavru/domain/json-values';
import { b64 } from '@kavru/domain/shop-network/base64url';
import { channel, DUMMY_KEY } from '../channel-ciphers.ts';
import type { Caller, Hub } from '../listener/hub.ts';
import { ApiFail } from '../listener/refusals.ts';
import { agreeWith, assertVersion, bytesField, keyField } from './key-exchange.ts';
import { publicScreen } from './public-screen.ts';

// The pairing code never travels. Each side proves that it knows it, in a proof that names the keys of both.

type Pairing = Pick<Parameters<Hub['engine']['pairKdsScreenSecure']>[0], 'secure' | 'till'>;

/** Only who knows the code can open the answer, and the tablet's key is never sent at all. */
export function pairTablet(hub: Hub, caller: Caller, body: JsonRecord) {
  assertVersion(body);
  const eT = keyField(body.e);
  const proof = codeProof(body.mac, (codeKey) => channel.pairProof(codeKey, { hub: hub.hubId, eT }));
  const { dh, eH } = agreeWith(eT);
  const meeting = { hub: hub.hubId, eT, eH };

  const paired = redeemCode(hub, caller, {
    secure: {
      transport: 'sealed',
      verify: proof.verify,
      channelKey: (codeKey, screenId) => channel.pairScreenKey(dh, codeKey, { ...meeting, screenId }),
    },
  });
  const envelope = channel.pairEnvelope(channel.pairAnswerKey(dh, proof.codeKey, meeting), hub.hubId);
  const answer = { ...publicScreen(paired), verifyNumber: paired.verifyNumber };
  return { e: eH, c: b64(envelope.seal(JSON.stringify(answer))) };
}

/** The proofs name both certificates, so nobody can stand between the two tills. */
export function pairTill(hub: Hub, caller: Caller, body: JsonRecord, peerCertFp: string | null) {
  const { hubId, device } = hub;
  if (peerCertFp === null) throw new ApiFail(403, 'tls_required');
  assertVersion(body);
  const proof = codeProof(body.mac, (codeKey) => channel.tillPairProof(codeKey, hubId, peerCertFp));

  const paired = redeemCode(hub, caller, {
    secure: { transport: 'mtls', verify: proof.verify, peerCertFp },
    till: body.till,
  });
  const { token, verifyNumber, status, macKey } = paired;
  return {
    token,
    screen: publicScreen(paired),
    verifyNumber,
    status,
    hub: { tenantId: device.tenantId, deviceId: device.deviceId, name: hub.storeName },
    macKey,
    mac: b64(channel.tillPairAnswer(proof.codeKey, hubId, peerCertFp, paired.screenId)),
  };
}

/** The engine shows the code's key only to `verify`. It is kept there for the till's own half of the proof. */
function codeProof(sent: unknown, expected: (codeKey: Uint8Array) => Uint8Array) {
  const mac = bytesField(sent);
  const proof = {
    codeKey: DUMMY_KEY,
    verify(codeKey: Uint8Array): boolean {
      proof.codeKey = codeKey;
      return channel.macEqual(mac, expected(codeKey));
    },
  };
  return proof;
}

function redeemCode(hub: Hub, caller: Caller, pairing: Pairing) {
  try {
    return hub.engine.pairKdsScreenSecure({ ...hub.device, ...caller, ...pairing });
  } catch (error) {
    if (error instanceof KdsPairingCodeInvalidError) hub.limits.pairFailed(caller.ip);
    throw error;
  }
}
