import { isLoopbackHost, parseIPv4 } from '../network/subnets.ts';

const HOST = /^([^:]+)(?::(\d{1,5}))?$/;
/** A kitchen page that some till served: at a private address, or under a till's local name. */
const SHOP_ORIGIN =
  /^http:\/\/(?:(?:(?:10|127)\.\d{1,3}|172\.(?:1[6-9]|2\d|3[01])|192\.168)\.\d{1,3}\.\d{1,3}|kavru-[0-9a-f]{12}\.local)(?::\d{1,5})?$/;

/** No name of the internet is the till's: a page out there could have pointed its own name at the till's address. */
export function hostAllowed(header: string | undefined, localName: string, onLoopback: boolean): boolean {
  const [, name, port = '0'] = HOST.exec(header?.toLowerCase() ?? '') ?? [];
  if (name === undefined || Number(port) > 65535) return false;
  if (name === `${localName}.local`) return true;
  if (name !== 'localhost' && parseIPv4(name) === null) return false;
  return onLoopback || !isLoopbackHost(name);
}

/** A tablet whose till has moved looks for it from the page that it still has. */
export function corsHeaders(origin: string | undefined): Record<string, string> {
  const allowed = origin !== undefined && SHOP_ORIGIN.test(origin);
  return { ...(allowed && { 'access-control-allow-origin': origin }), vary: 'Origin' };
}
