import { expect } from 'vitest';
import type { Answer } from '../screen.ts';
import { codeKeyOf, derive, ephemeral, openAnswer, proof, sealRequest, step } from './channel-by-hand.ts';

/** Asks the till's listener from one address. A body that is a text is sent as it is. */
export type Peer = (route: string, body?: unknown, headers?: Record<string, string>) => Promise<Answer>;

export interface Pairing {
  hubId: string;
  screenId: string;
  channelKey: Uint8Array;
  verifyNumber?: number;
}

type Envelope = { sid: string; n: number; c: string };
type HandshakeRequest = Awaited<ReturnType<Tablet['handshakeRequest']>>;

export function pairingRequest(hubId: string, code: string) {
  const codeKey = codeKeyOf(hubId, code);
  const { e, agree } = ephemeral();
  return { codeKey, agree, body: { v: 2, e, mac: proof(codeKey, step('pair-req', hubId, e)) } };
}

/** It is pending until a manager confirms it. */
export async function pairTablet(peer: Peer, code: string): Promise<Tablet> {
  const hubId = (await peer('GET /kds/api/hello')).body.hub;
  const { codeKey, agree, body } = pairingRequest(hubId, code);
  const { e, c } = (await peer('POST /kds/api/pair2', body)).body;
  const answerKey = derive(agree(e), codeKey, step('pair-ans', hubId, body.e, e));
  const { screenId, verifyNumber } = openAnswer(answerKey, 0, step('pair-ans', hubId), c);
  const channelKey = derive(agree(e), codeKey, step('pair-key', hubId, screenId, body.e, e));
  return new Tablet(peer, { hubId, screenId, channelKey, verifyNumber });
}

/** A paired tablet that takes every step apart, so that a test can hold a message back or send it twice. */
export class Tablet {
  readonly pairing: Pairing;
  readonly screenId: string;
  private readonly peer: Peer;
  private readonly authKey: Uint8Array;
  private session: { sid: string; keys: Buffer; counter: number } | null = null;

  constructor(peer: Peer, pairing: Pairing) {
    this.pairing = pairing;
    this.screenId = pairing.screenId;
    this.peer = peer;
    this.authKey = derive(pairing.channelKey, '', step('auth', pairing.hubId, pairing.screenId));
  }

  /** Shakes hands before its first request, and never again by itself. */
  async call(route: string, body?: object) {
    if (!this.session) await this.handshake();
    return this.deliver(this.seal(route, body));
  }

  async handshakeRequest() {
    const { hubId, screenId: s } = this.pairing;
    const { ch } = (await this.peer('GET /kds/api/hello')).body;
    const { e, agree } = ephemeral();
    const body = { v: 2, s, ch, e, mac: proof(this.authKey, step('hs1', hubId, s, ch, e)) };
    return { body, agree, revokedProof: proof(this.authKey, step('revoked', hubId, s, e)) };
  }

  async handshake(prepared?: HandshakeRequest): Promise<Answer> {
    const { body, agree } = prepared ?? (await this.handshakeRequest());
    const answer = await this.peer('POST /kds/api/hs', body);
    if (answer.status !== 200) return answer;
    const { sid, e, mac } = answer.body;
    const exchanged = [this.pairing.hubId, this.screenId, body.e, e];
    expect(mac).toBe(proof(this.authKey, step('hs2', ...exchanged, sid)));
    this.session = {
      sid,
      keys: derive(agree(e), this.authKey, step('session', ...exchanged), 64),
      counter: 0,
    };
    return answer;
  }

  seal(route: string, b?: object, n = ++this.session!.counter): Envelope {
    const { sid, keys } = this.session!;
    const [m, p] = route.split(' ');
    return {
      sid,
      n,
      c: sealRequest(keys.subarray(0, 32), n, step('req', sid, n), JSON.stringify({ m, p, b })),
    };
  }

  /** The answer inside the envelope, or the plain refusal of one that was not opened. */
  async deliver(envelope: Envelope): Promise<Omit<Answer, 'headers'> & { retryAfterS?: number }> {
    const answer = await this.peer('POST /kds/api/s', envelope);
    if (answer.status !== 200) return answer;
    const { sid, n } = envelope;
    expect(answer.body.n).toBe(n);
    const { s, b, r } = openAnswer(this.session!.keys.subarray(32), n, step('res', sid, n), answer.body.c);
    return { status: s, body: b, retryAfterS: r };
  }
}
