import { isWholeNumber } from '../json-values.ts';

const KDS_PROTO = 'kavru-kds/2';
/** What a device says that it speaks, and the till answers. */
export const PROTOCOL_VERSION = 2;

/** From a device to the hub, and back. */
export const DIR_C2S = 0;
export const DIR_S2C = 1;
export type Direction = typeof DIR_C2S | typeof DIR_S2C;

/** Every counter of a sealed message is below it. */
export const SEAL_COUNTER_MAX = 2 ** 48;
/** Of every key, proof, ticket and fingerprint. */
export const KEY_BYTES = 32;
export const TAG_BYTES = 16;

/** Each use of a key has a word of its own, so that no proof can stand in for another. Paired devices rely on them. */
export const STEP = {
  CodeKey: 'pair',
  PairProof: 'pair-req',
  PairAnswer: 'pair-ans',
  PairChannel: 'pair-key',
  AuthDerive: 'auth',
  HandshakeProof: 'hs1',
  HandshakeAnswer: 'hs2',
  SessionDerive: 'session',
  RequestAad: 'req',
  AnswerAad: 'res',
  UpgradeDerive: 'upgrade',
  UpgradeAnswer: 'upgrade-ans',
  MoveProof: 'move',
  MoveAnswer: 'move-ans',
  MoveChannel: 'move-key',
  RevokedProof: 'revoked',
  TillPairProof: 'till-pair',
  TillPairAnswer: 'till-pair-ans',
  TillUpgradeProof: 'till-up',
  TillUpgradeAnswer: 'till-up-ans',
} as const;
type Step = (typeof STEP)[keyof typeof STEP];

const LABEL_ID_MAX = 64;

export function utf8(text: string): Uint8Array {
  return new TextEncoder().encode(text);
}

/** Binds a key or proof to its step and to who meets. Parts are never escaped: none may hold the bar. */
export function label(step: Step, ...parts: string[]): Uint8Array {
  if (parts.some((part) => part.includes('|'))) throw new RangeError('transcript part');
  return utf8([`${KDS_PROTO} ${step}`, ...parts].join('|'));
}

/** Whether an id from the other end may enter a label. */
export function isLabelId(id: unknown): id is string {
  return typeof id === 'string' && id !== '' && id.length <= LABEL_ID_MAX && !id.includes('|');
}

/** Four bytes of direction and eight of counter, big-endian. */
export function nonce(direction: Direction, counter: number): Uint8Array {
  if (!isWholeNumber(counter, 0, SEAL_COUNTER_MAX - 1)) throw new RangeError('counter');
  const view = new DataView(new ArrayBuffer(12));
  view.setUint32(0, direction);
  view.setUint32(4, Math.floor(counter / 2 ** 32));
  view.setUint32(8, counter % 2 ** 32);
  return new Uint8Array(view.buffer);
}
