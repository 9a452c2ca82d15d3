/*
 * Builds the request body of each key exchange and checks the answer to it. Each exchange makes a
 * fresh X25519 pair, sends the public half and mixes the shared secret with one that the hub must
 * already know: the code, the channel key, the token's secret or the ticket. Pairing and moving
 * accept an answer whose envelope opens to valid screen facts; the handshake and the upgrade
 * compare a MAC. A malformed key, token or ticket throws while the exchange is built, whereas an
 * answer that fails its checks gives null.
 */
import { jsonOrNull, membersOf } from '@kavru/domain/json-values';
import { b64, decodeBase64Url } from '@kavru/domain/shop-network/base64url';
import type { Envelope, SessionKeys } from '@kavru/domain/shop-network/channel-keys';
import { isLabelId, KEY_BYTES, PROTOCOL_VERSION } from '@kavru/domain/shop-network/channel-labels';
import { channel, kdsCodeKey } from './ciphers.ts';
import { type ChannelCredential, type ScreenFacts, screenFactsOf } from './screen-record.ts';

// The four ways in which a tablet comes by a key. None of them sends anything.

const SESSION_ID = /^[\w-]{16,32}$/;

/**
 * `open` uses the private key held in its closure, so an answer must go to the same exchange whose
 * `body` was sent.
 */
export interface Exchange<Outcome> {
  body: object;
  /** Null unless the answer can only have come from the hub. */
  open(answer: unknown): Outcome | null;
}

export interface Paired extends ChannelCredential {
  screen: ScreenFacts;
}

export interface SessionGrant extends SessionKeys {
  sid: string;
}

/** A key pair for one exchange, and the secret that it shares with the public key `e` of an answer. */
function ephemeral() {
  // `eT` is the tablet's public key and `eH` the hub's, kept as the text that was sent because
  // that text enters the key derivations.
  const { privateKey, e: eT } = channel.x25519Pair();
  const meet = (answer: unknown) => {
    const eH = membersOf(answer).e;
    const dh = channel.x25519(privateKey, decodeBase64Url(eH, KEY_BYTES));
    return dh && typeof eH === 'string' ? { dh, eH } : null;
  };
  return { eT, meet };
}

/** What the field `c` of an answer holds. */
export function unsealed(envelope: Envelope, answer: unknown) {
  // Callers test the fields that they need, and that test decides whether the answer counts.
  const sealed = decodeBase64Url(membersOf(answer).c);
  return membersOf(sealed && jsonOrNull(envelope.open(sealed)));
}

function proves(sent: unknown, expected: Uint8Array): boolean {
  return channel.macEqual(decodeBase64Url(sent, KEY_BYTES), expected);
}

export async function pairingExchange(
  code: string,
  hub: string,
): Promise<Exchange<Paired & { verifyNumber: number }>> {
  // The code itself is not in the body: its key makes the proof, and later enters both the
  // envelope key and the screen key.
  const codeKey = await kdsCodeKey(code, hub);
  const { eT, meet } = ephemeral();
  return {
    body: { v: PROTOCOL_VERSION, e: eT, mac: b64(channel.pairProof(codeKey, { hub, eT })) },
    open(answer) {
      const met = meet(answer);
      if (!met) return null;
      const pairing = { hub, eT, eH: met.eH };
      const told = unsealed(
        channel.pairEnvelope(channel.pairAnswerKey(met.dh, codeKey, pairing), hub),
        answer,
      );
      const screen = screenFactsOf(told);
      // The id goes into the derivation of the screen key, so it must be a valid label first.
      if (!screen || !isLabelId(screen.screenId)) return null;
      // The key is derived here and not read from the answer; the hub has to derive the same one.
      const key = b64(channel.pairScreenKey(met.dh, codeKey, { ...pairing, screenId: screen.screenId }));
      return {
        screen,
        key,
        hub,
        verifyNumber: typeof told.verifyNumber === 'number' ? told.verifyNumber : 0,
      };
    },
  };
}

export function handshakeExchange(
  { screenId, key, hub }: ChannelCredential & { screenId: string },
  challenge: string,
): Exchange<SessionGrant> & { provesRevocation(refusal: unknown): boolean } {
  const channelKey = decodeBase64Url(key, KEY_BYTES);
  // A plain Error, not a KdsApiError, so a damaged key is not taken for an unpaired screen.
  if (!channelKey || !isLabelId(screenId) || !isLabelId(challenge)) throw new Error('bad_key');
  const { eT, meet } = ephemeral();
  const opening = { hub, screenId, eT };
  const authKey = channel.authKey(channelKey, opening);
  const mac = b64(channel.handshakeProof(authKey, opening, challenge));
  return {
    body: { v: PROTOCOL_VERSION, s: screenId, ch: challenge, e: eT, mac },
    // The proof is bound to this opening with its fresh `eT`, so one from an earlier handshake
    // does not fit. HubSession reports a 401 to the handshake as unpaired only when this holds.
    provesRevocation: (refusal) => proves(membersOf(refusal).proof, channel.revokedProof(authKey, opening)),
    open(answer) {
      const met = meet(answer);
      const { sid, mac: proof } = membersOf(answer);
      if (!met || typeof sid !== 'string' || !SESSION_ID.test(sid)) return null;
      const meeting = { ...opening, eH: met.eH };
      // The proof covers the session id and both public keys, so none of them can be exchanged on
      // the way.
      if (!proves(proof, channel.handshakeAnswer(authKey, meeting, sid))) return null;
      return { sid, ...channel.sessionKeys(met.dh, authKey, meeting) };
    },
  };
}

/** From the token of an old screen to the key of a channel. */
export function upgradeExchange(token: string, hub: string): Exchange<ChannelCredential> {
  // Exactly three parts: "a.b.c" gives the id "b" and the secret "c", while "a.b" and "a.b.c.d"
  // throw.
  const [, screenId, secret, ...surplus] = token.split('.');
  if (!isLabelId(screenId) || secret === undefined || surplus.length > 0) throw new Error('bad_token');
  const { eT, meet } = ephemeral();
  return {
    body: { v: PROTOCOL_VERSION, e: eT },
    open(answer) {
      const met = meet(answer);
      if (!met) return null;
      const meeting = { hub, screenId, eT, eH: met.eH };
      const key = channel.upgradeKey(met.dh, secret, meeting);
      // The MAC is made with the new key itself, so a match shows that the hub has derived the
      // same one.
      return proves(membersOf(answer).mac, channel.upgradeAnswer(key, meeting))
        ? { key: b64(key), hub }
        : null;
    },
  };
}

/** What a tablet takes along to the hub's new address, where its browser has nothing stored. */
export interface MoveTicket {
  screenId: string;
  ticket: string;
}

/**
 * The destination enters the proof but not the body, so the hub must know the same host and port
 * by itself.
 */
export function moveExchange(
  { screenId, ticket: text }: MoveTicket,
  hub: string,
  destination: string,
): Exchange<Paired> {
  const ticket = decodeBase64Url(text, KEY_BYTES);
  if (!ticket || !isLabelId(screenId)) throw new Error('bad_ticket');
  const { eT, meet } = ephemeral();
  const opening = { hub, screenId, eT };
  return {
    body: {
      v: PROTOCOL_VERSION,
      s: screenId,
      e: eT,
      mac: b64(channel.moveProof(ticket, opening, destination)),
    },
    open(answer) {
      const met = meet(answer);
      if (!met) return null;
      const meeting = { ...opening, eH: met.eH };
      const envelope = channel.moveEnvelope(channel.moveAnswerKey(met.dh, ticket, meeting), meeting);
      const screen = screenFactsOf(unsealed(envelope, answer));
      // Facts about another screen than the ticket's are refused, even from an envelope that
      // opened.
      if (screen?.screenId !== screenId) return null;
      return { screen, key: b64(channel.moveScreenKey(met.dh, ticket, meeting)), hub };
    },
  };
}
