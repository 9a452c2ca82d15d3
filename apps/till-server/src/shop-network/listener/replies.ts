import type { ServerResponse } from 'node:http';

type Headers = Readonly<Record<string, string>>;

/** An answer as it goes over the wire. */
export interface Reply {
  status: number;
  headers: Headers;
  body: Buffer | string;
}

const KDS_CSP =
  "default-src 'self'; img-src 'self' data:; style-src 'self' 'unsafe-inline'; connect-src 'self' http:; " +
  "frame-ancestors 'none'; base-uri 'none'; form-action 'none'";

const STATIC_HEADERS = {
  'content-security-policy': KDS_CSP,
  'x-frame-options': 'DENY',
  'referrer-policy': 'no-referrer',
  'x-content-type-options': 'nosniff',
};

const JSON_HEADERS = {
  'content-type': 'application/json; charset=utf-8',
  'cache-control': 'no-store',
  'x-content-type-options': 'nosniff',
};

/** Takes the text, not the value: a signed answer must leave exactly as it was signed. */
export function jsonReply(status: number, json: string, headers: Headers = {}): Reply {
  return { status, headers: { ...JSON_HEADERS, ...headers }, body: json };
}

export function pageReply(status: number, body: Buffer | string, headers: Headers): Reply {
  return { status, headers: { ...STATIC_HEADERS, ...headers }, body };
}

export function textReply(status: number, text: string, headers: Headers = {}): Reply {
  return pageReply(status, text, { 'content-type': 'text/plain; charset=utf-8', ...headers });
}

export function sendReply(res: ServerResponse, { status, headers, body }: Reply): void {
  res.writeHead(status, { ...headers, 'content-length': Buffer.byteLength(body) }).end(body);
}
