import type { CafeLink } from '@kavru/checkout-engine/cafe/hub-link';
import type { LanIdentity } from '@kavru/checkout-engine/kitchen/screens/till-certificate';
import { type JsonRecord, membersOf } from '@kavru/domain/json-values';
import { unb64 } from '@kavru/domain/shop-network/base64url';
import { channel } from '../shop-network/channel-ciphers.ts';
import { jsonOf, type PinnedRequest, tlsRequest } from '../shop-network/network/pinned-request.ts';
import type { HubAddress } from './hub-address.ts';

const HUB_ANSWER_MAX_BYTES = 1_200_000;

export interface HubAnswer {
  status: number;
  /** Empty when the body is no JSON object. */
  json: JsonRecord;
  text: string;
  /** The hub's signature over `text`. */
  mac: string | null;
}

/** The link of now, or one that this till has left. */
type LinkToHub = Pick<CafeLink, 'hubHost' | 'hubPort' | 'hubToken' | 'hubCertFp'>;

/** How a secondary till reaches a hub. A call fails when no whole answer comes in time. */
export class HubCalls {
  private readonly loadIdentity: () => LanIdentity;
  private readonly timeoutMs: number;
  private loadedIdentity: LanIdentity | undefined;

  constructor(loadIdentity: () => LanIdentity, timeoutMs: number) {
    this.loadIdentity = loadIdentity;
    this.timeoutMs = timeoutMs;
  }

  /** This till's key and certificate. A till that never calls a hub never makes one. */
  get identity(): LanIdentity {
    this.loadedIdentity ??= this.loadIdentity();
    return this.loadedIdentity;
  }

  /** `hubId` is null unless the hub names itself by the very certificate that it showed. */
  async hello(to: HubAddress, pin: string | null): Promise<HubAnswer & { hubId: string | null }> {
    const { peerFp, ...answer } = await this.overTls({ ...to, pin, method: 'GET', path: '/kds/api/hello' });
    return { ...answer, hubId: answer.status === 200 && answer.json.hub === peerFp ? peerFp : null };
  }

  post(to: HubAddress, pin: string, path: string, body: object, token?: string): Promise<HubAnswer> {
    return this.overTls({ ...to, pin, method: 'POST', path, body, token });
  }

  /** Over plain HTTP only on a link from before hubs had certificates. */
  overLink(link: LinkToHub, path: string, body: object): Promise<HubAnswer> {
    if (link.hubCertFp === null) return this.overPlainHttp(link, path, body);
    return this.post(addressOf(link), link.hubCertFp, path, body, link.hubToken);
  }

  /** Asks the hub to let this till go, and gives its last answer. Null when there is none. */
  async unpair(link: LinkToHub): Promise<HubAnswer | null> {
    const ask = () => this.overLink(link, '/kds/api/unpair', {}).catch(() => null);
    const answer = await ask();
    // Only a till that it has let go hears from the hub which orders are its own.
    return answer?.status === 200 ? ask() : answer;
  }

  private async overTls(request: Omit<PinnedRequest, 'identity' | 'timeoutMs' | 'maxBytes'>) {
    const limits = { timeoutMs: this.timeoutMs, maxBytes: HUB_ANSWER_MAX_BYTES };
    const answer = await tlsRequest({ ...request, ...limits, identity: this.identity });
    return { ...answer, json: membersOf(answer.json) };
  }

  private async overPlainHttp(link: LinkToHub, path: string, body: object): Promise<HubAnswer> {
    const answer = await fetch(`http://${link.hubHost}:${link.hubPort}${path}`, {
      method: 'POST',
      headers: { 'content-type': 'application/json', authorization: `Bearer ${link.hubToken}` },
      body: JSON.stringify(body),
      redirect: 'error',
      signal: AbortSignal.timeout(this.timeoutMs),
    });
    const text = await cappedText(answer, HUB_ANSWER_MAX_BYTES);
    return {
      status: answer.status,
      json: membersOf(jsonOf(text)),
      text,
      mac: answer.headers.get('x-kavru-mac'),
    };
  }
}

export function hasLetGo({ status, json }: HubAnswer): boolean {
  return status === 401 && json.error === 'screen_unauthorized';
}

/** The orders that a hub leaves to a till which it has unpaired. Over plain HTTP anybody could have said so. */
export function ordersLeftByHub(link: LinkToHub, answer: HubAnswer | null): unknown {
  return link.hubCertFp === null ? null : answer?.json.ownOrders;
}

export function addressOf(link: LinkToHub): HubAddress {
  return { host: link.hubHost, port: link.hubPort };
}

/** Whether what the hub sent is the proof that only the holder of the key can make. */
export function proves(sent: unknown, expected: Uint8Array): boolean {
  return channel.macEqual(unb64(sent), expected);
}

export async function cappedText({ headers, body }: Response, maxBytes: number): Promise<string> {
  if (Number(headers.get('content-length')) > maxBytes) {
    await body?.cancel();
    throw new Error('answer_too_large');
  }
  const chunks: Uint8Array[] = [];
  let bytes = 0;
  // Leaving the loop cancels the read.
  for await (const chunk of body ?? []) {
    bytes += chunk.length;
    if (bytes > maxBytes) throw new Error('answer_too_large');
    chunks.push(chunk);
  }
  return Buffer.concat(chunks).toString('utf8');
}
