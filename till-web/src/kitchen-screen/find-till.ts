import { isTextList, membersOf } from '@kavru/domain/json-values';
import { isPrivateIPv4, lanLocalName } from '@kavru/domain/shop-network/addresses';
import { decodeBase64Url } from '@kavru/domain/shop-network/base64url';
import { KEY_BYTES } from '@kavru/domain/shop-network/channel-labels';
import { accepted, get, plainRequests, post } from './hub/hub-request.ts';
import { HubSession } from './hub/hub-session.ts';
import type { ChannelCredential } from './hub/screen-record.ts';
import { moveLink } from './screen-links.ts';

const PROBE_TIMEOUT_MS = 1500;
const PROBE_CONCURRENCY = 16;
const LAST_HOST = 254;
const ADDRESS = /^[\d.]+:\d{1,5}$/;

interface Search extends ChannelCredential {
  screenId: string;
  /** Where the page came from, and the till no longer answers. */
  host: string;
  port: string;
  fetch?: typeof fetch;
}

/** The link that takes this screen to the till's new address. */
type Found = { url: string } | null;

/** The till's name on the network, then the neighbours of its old address, the nearest first. */
export function candidateHosts(host: string, hub: string): string[] {
  const named = decodeBase64Url(hub, KEY_BYTES) ? [`${lanLocalName(hub)}.local`] : [];
  if (!isPrivateIPv4(host)) return named;
  const network = host.slice(0, host.lastIndexOf('.') + 1);
  const own = Number(host.slice(network.length));
  const neighbours = Array.from({ length: LAST_HOST }, (_, index) => index + 1)
    .filter((number) => number !== own)
    .sort((a, b) => Math.abs(a - own) - Math.abs(b - own));
  return [...named, ...neighbours.map((number) => network + number)];
}

/** Looks for a till that the router has given another address. The first find ends the search. */
export async function findHub(search: Search): Promise<Found> {
  // A till that answers under the page's own name has not moved, whatever its number is.
  const hosts = candidateHosts(search.host, search.hub).filter((host) => host !== search.host);
  const probe = (host: string) => probeHub(host, search).catch(() => null);
  const byName = hosts[0]?.endsWith('.local') ? await probe(hosts.shift()!) : null;
  if (byName) return byName;

  return new Promise((resolve) => {
    async function work(): Promise<void> {
      for (let host = hosts.shift(); host; host = hosts.shift()) {
        const found = await probe(host);
        if (!found) continue;
        hosts.length = 0;
        resolve(found);
      }
    }
    void Promise.all(Array.from({ length: PROBE_CONCURRENCY }, work)).then(() => resolve(null));
  });
}

/** Only a till that proves to hold this screen's key is followed. */
async function probeHub(host: string, search: Search): Promise<Found> {
  const { port, screenId } = search;
  const send = plainRequests({
    timeoutMs: PROBE_TIMEOUT_MS,
    fetch: (path, init) =>
      (search.fetch ?? fetch)(`http://${host}:${port}${path}`, { ...init, mode: 'cors' }),
  });
  const hello = membersOf(accepted(await send(get('hello'))));
  if (hello.hub !== search.hub) return null;

  const session = new HubSession(send, () => performance.now());
  const ask = async (body: object) =>
    membersOf(accepted(await session.request(search, post('move-ticket', body))));
  const { addrs } = await ask({});
  const listed = isTextList(addrs) ? addrs.filter((address) => ADDRESS.test(address)) : [];
  const destination =
    [`${host}:${port}`, `${hello.addr}:${port}`].find((one) => listed.includes(one)) ?? listed[0];
  if (!destination || destination === `${search.host}:${port}`) return null;

  const { to, ticket } = await ask({ to: destination });
  if (to !== destination || typeof ticket !== 'string' || !decodeBase64Url(ticket, KEY_BYTES)) return null;
  return { url: moveLink(destination, { screenId, ticket }) };
}
