import { b64 } from './base64url.ts';
import {
  DIR_C2S,
  DIR_S2C,
  type Direction,
  KEY_BYTES,
  label,
  nonce,
  STEP,
  TAG_BYTES,
  utf8,
} from './channel-labels.ts';

// Every key, proof and sealed message of the shop's network, written once for both of its ends.

type Bytes = Uint8Array;

/** What the till takes from Node, and a tablet from a library. */
export interface Ciphers {
  sha256(message: Bytes): Bytes;
  /** Both with SHA-256. */
  hmac(key: Bytes, message: Bytes): Bytes;
  hkdf(inputKey: Bytes, salt: Bytes, info: Bytes, length: number): Bytes;
  /** Of values of one length, in constant time. */
  equal(a: Bytes, b: Bytes): boolean;
  /** X25519 on raw keys. `agree` may throw. */
  publicKeyOf(privateKey: Bytes): Bytes;
  agree(privateKey: Bytes, peerKey: Bytes): Bytes;
  /** ChaCha20-Poly1305, the tag last. `decrypt` throws on a forgery. */
  encrypt(key: Bytes, iv: Bytes, aad: Bytes, plain: Bytes): Bytes;
  decrypt(key: Bytes, iv: Bytes, aad: Bytes, sealed: Bytes): Bytes;
}

/** Who meets: the hub's id, the screen's, and the public keys that tablet and hub drew for this once, as texts. */
export interface Meeting {
  hub: string;
  screenId: string;
  eT: string;
  eH: string;
}

type Pairing = Omit<Meeting, 'screenId'>;
type Opening = Omit<Meeting, 'eH'>;

export interface SessionKeys {
  c2s: Bytes;
  s2c: Bytes;
}

/** The place of one sealed message: one end seals it, and the other opens it. */
export interface Envelope {
  seal(text: string): Bytes;
  /** Null for what was cut short, changed, or sealed for another place. */
  open(sealed: Bytes): string | null;
}

export type Channel = ReturnType<typeof channelOver>;

export function channelOver(ciphers: Ciphers) {
  return { ...agreement(ciphers), ...keys(ciphers), ...proofs(ciphers), ...envelopes(ciphers) };
}

function agreement({ publicKeyOf, agree }: Ciphers) {
  return {
    /** `e` is the public key as it travels. */
    x25519Pair(privateKey: Bytes = crypto.getRandomValues(new Uint8Array(KEY_BYTES))) {
      return { privateKey, e: b64(publicKeyOf(privateKey)) };
    },
    /** Null for a key with which the other end would decide the secret alone. */
    x25519(privateKey: Bytes, peerKey: Bytes | null): Bytes | null {
      if (peerKey?.length !== KEY_BYTES) return null;
      const shared = orNull(() => agree(privateKey, peerKey));
      return shared?.some((byte) => byte !== 0) ? shared : null;
    },
  };
}

function keys({ hkdf, sha256 }: Ciphers) {
  const derive = (inputKey: Bytes, salt: Bytes, info: Bytes) => hkdf(inputKey, salt, info, KEY_BYTES);
  return {
    pairAnswerKey: (dh: Bytes, codeKey: Bytes, { hub, eT, eH }: Pairing) =>
      derive(dh, codeKey, label(STEP.PairAnswer, hub, eT, eH)),
    pairScreenKey: (dh: Bytes, codeKey: Bytes, meeting: Meeting) =>
      derive(dh, codeKey, label(STEP.PairChannel, ...partsOf(meeting))),
    authKey: (channelKey: Bytes, { hub, screenId }: Pick<Meeting, 'hub' | 'screenId'>) =>
      derive(channelKey, new Uint8Array(), label(STEP.AuthDerive, hub, screenId)),
    sessionKeys(dh: Bytes, authKey: Bytes, meeting: Meeting): SessionKeys {
      const both = hkdf(dh, authKey, label(STEP.SessionDerive, ...partsOf(meeting)), 2 * KEY_BYTES);
      return { c2s: both.subarray(0, KEY_BYTES), s2c: both.subarray(KEY_BYTES) };
    },
    /** `secret` is the last part of the bearer token. */
    upgradeKey: (dh: Bytes, secret: string, meeting: Meeting) =>
      derive(dh, sha256(utf8(secret)), label(STEP.UpgradeDerive, ...partsOf(meeting))),
    moveAnswerKey: (dh: Bytes, ticket: Bytes, meeting: Meeting) =>
      derive(dh, ticket, label(STEP.MoveAnswer, ...partsOf(meeting))),
    moveScreenKey: (dh: Bytes, ticket: Bytes, meeting: Meeting) =>
      derive(dh, ticket, label(STEP.MoveChannel, ...partsOf(meeting))),
  };
}

function proofs({ hmac, equal }: Ciphers) {
  return {
    macEqual(a: Bytes | null | undefined, b: Bytes | null | undefined): boolean {
      return !!a && !!b && a.length > 0 && a.length === b.length && equal(a, b);
    },
    pairProof: (codeKey: Bytes, { hub, eT }: Pick<Meeting, 'hub' | 'eT'>) =>
      hmac(codeKey, label(STEP.PairProof, hub, eT)),
    handshakeProof: (authKey: Bytes, { hub, screenId, eT }: Opening, challenge: string) =>
      hmac(authKey, label(STEP.HandshakeProof, hub, screenId, challenge, eT)),
    handshakeAnswer: (authKey: Bytes, meeting: Meeting, sid: string) =>
      hmac(authKey, label(STEP.HandshakeAnswer, ...partsOf(meeting), sid)),
    revokedProof: (authKey: Bytes, { hub, screenId, eT }: Opening) =>
      hmac(authKey, label(STEP.RevokedProof, hub, screenId, eT)),
    upgradeAnswer: (upgradeKey: Bytes, meeting: Meeting) =>
      hmac(upgradeKey, label(STEP.UpgradeAnswer, ...partsOf(meeting))),
    moveProof: (ticket: Bytes, { hub, screenId, eT }: Opening, destination: string) =>
      hmac(ticket, label(STEP.MoveProof, hub, screenId, destination.toLowerCase(), eT)),

    // Between tills. `till` is the fingerprint of the secondary's certificate; the link's key counts as its text.
    tillPairProof: (codeKey: Bytes, hub: string, till: string) =>
      hmac(codeKey, label(STEP.TillPairProof, hub, till)),
    tillPairAnswer: (codeKey: Bytes, hub: string, till: string, screenId: string) =>
      hmac(codeKey, label(STEP.TillPairAnswer, hub, till, screenId)),
    tillUpgradeProof: (macKey: string, hub: string, till: string) =>
      hmac(utf8(macKey), label(STEP.TillUpgradeProof, hub, till)),
    tillUpgradeAnswer: (macKey: string, hub: string, till: string) =>
      hmac(utf8(macKey), label(STEP.TillUpgradeAnswer, hub, till)),
    tillSyncMac: (macKey: string, requestNonce: string, body: string) =>
      hmac(utf8(macKey), utf8(`${requestNonce}\n${body}`)),
  };
}

function envelopes({ encrypt, decrypt }: Ciphers) {
  const envelope = (key: Bytes, direction: Direction, counter: number, aad: Bytes): Envelope => ({
    seal: (text) => encrypt(key, nonce(direction, counter), aad, utf8(text)),
    open(sealed) {
      if (sealed.length < TAG_BYTES) return null;
      return orNull(() => new TextDecoder().decode(decrypt(key, nonce(direction, counter), aad, sealed)));
    },
  });
  return {
    // The keys of these two serve one message each, so their counter is 0.
    pairEnvelope: (answerKey: Bytes, hub: string) =>
      envelope(answerKey, DIR_S2C, 0, label(STEP.PairAnswer, hub)),
    moveEnvelope: (answerKey: Bytes, { hub, screenId }: Pick<Meeting, 'hub' | 'screenId'>) =>
      envelope(answerKey, DIR_S2C, 0, label(STEP.MoveAnswer, hub, screenId)),
    requestEnvelope: ({ sid, c2s }: { sid: string; c2s: Bytes }, n: number) =>
      envelope(c2s, DIR_C2S, n, label(STEP.RequestAad, sid, String(n))),
    answerEnvelope: ({ sid, s2c }: { sid: string; s2c: Bytes }, n: number) =>
      envelope(s2c, DIR_S2C, n, label(STEP.AnswerAad, sid, String(n))),
  };
}

function partsOf({ hub, screenId, eT, eH }: Meeting): string[] {
  return [hub, screenId, eT, eH];
}

function orNull<Result>(attempt: () => Result): Result | null {
  try {
    return attempt();
  } catch {
    return null;
  }
}
