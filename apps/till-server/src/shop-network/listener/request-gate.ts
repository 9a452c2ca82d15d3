import type { IncomingMessage, RequestListener } from 'node:http';
import { TLSSocket } from 'node:tls';
import { normalizeIPv4 } from '../network/subnets.ts';
import { answerApiRequest } from '../requests/dispatch.ts';
import { type MatchedRoute, matchRoute, pathOf, type RouteName } from '../requests/route-table.ts';
import type { Hub } from './hub.ts';
import { corsHeaders, hostAllowed } from './origins.ts';
import { ApiFail, apiError, notFound, passGate } from './refusals.ts';
import { jsonReply, type Reply, sendReply, textReply } from './replies.ts';
import { type AppFiles, serveStatic } from './screen-app-files.ts';

const METHODS = ['GET', 'HEAD', 'POST'];
const PREFLIGHT_HEADERS = {
  'access-control-allow-methods': 'POST',
  'access-control-allow-headers': 'content-type',
  'access-control-max-age': '600',
};
const TRIES_A_CODE: readonly RouteName[] = ['pair2', 'tillPair'];
const TRIES_A_KEY: readonly RouteName[] = ['hs', 'sealed', 'move'];

/** All that is checked before a body is read or the database is asked. */
export function requestGate(hub: Hub, files: AppFiles | null): RequestListener {
  return (req, res) => {
    const ip = normalizeIPv4(req.socket.remoteAddress) ?? '';
    const report = (error: unknown): void =>
      hub.log(`kds ${req.method} ${pathOf(req.url ?? '')} from ${ip}`, error);
    const refuse = (error: unknown): Reply => {
      const { status, body, headers } = apiError(error, report);
      return jsonReply(status, JSON.stringify(body), headers);
    };
    replyTo(hub, files, req, { ip, refuse })
      .catch(refuse)
      .then((reply) => sendReply(res, reply))
      .catch(() => req.socket.destroy());
  };
}

async function replyTo(
  hub: Hub,
  files: AppFiles | null,
  req: IncomingMessage,
  { ip, refuse }: { ip: string; refuse(error: unknown): Reply },
): Promise<Reply> {
  const { method = '', url = '', headers } = req;
  const path = pathOf(url);
  if (!hostAllowed(headers.host, hub.localName, hub.onLoopback)) throw new ApiFail(421, 'host_not_allowed');
  if (method === 'OPTIONS' && matchRoute('POST', path)?.cors) {
    return { status: 204, headers: { ...corsHeaders(headers.origin), ...PREFLIGHT_HEADERS }, body: '' };
  }
  if (!METHODS.includes(method))
    throw new ApiFail(405, 'method_not_allowed', {}, { allow: METHODS.join(', ') });
  if (!path.startsWith('/kds/api/'))
    return method === 'POST' ? textReply(404, 'Not found') : serveStatic(files, path);

  const route = matchRoute(method, url);
  if (!route || route.sealedOnly) throw notFound();
  const reply = await passApiGate(hub, req, route, ip).catch(refuse);
  // A page at another address must be able to read a refusal too.
  return route.cors ? { ...reply, headers: { ...reply.headers, ...corsHeaders(headers.origin) } } : reply;
}

async function passApiGate(hub: Hub, req: IncomingMessage, route: MatchedRoute, ip: string): Promise<Reply> {
  if (route.tlsOnly && !(req.socket instanceof TLSSocket)) throw new ApiFail(403, 'tls_required');
  if (req.method === 'POST') assertNoForeignForm(req, route);
  const passLimits = (): void => {
    if (TRIES_A_CODE.includes(route.name)) passGate(hub.limits.pairGate(ip));
    if (route.kinds || TRIES_A_KEY.includes(route.name)) passGate(hub.limits.lockedOut(ip));
  };
  passLimits();
  return answerApiRequest(hub, { req, route, ip, passLimits });
}

/** A page of another site can send a form without asking first, but neither JSON nor another origin than its own. */
function assertNoForeignForm({ headers }: IncomingMessage, { cors }: MatchedRoute): void {
  const type = headers['content-type']?.split(';', 1)[0]?.trim().toLowerCase();
  if (type !== 'application/json') throw new ApiFail(415, 'unsupported_media_type');
  const foreign = headers.origin !== undefined && headers.origin !== `http://${headers.host}`;
  if (foreign && !cors) throw new ApiFail(403, 'bad_origin');
}
