/** What a route answers instead of JSON: a file, a picture. It is written as it is. */
export class RawResponse {
  readonly body: string | Uint8Array;
  /** Names in lower case. */
  readonly headers: Readonly<Record<string, string>>;
  readonly status: number;

  constructor(body: string | Uint8Array, headers: Readonly<Record<string, string>>, status = 200) {
    this.body = body;
    this.headers = headers;
    this.status = status;
  }
}

/** Text that is JSON already. */
export function jsonResponse(body: string | Uint8Array, status = 200): RawResponse {
  const headers = {
    'content-type': 'application/json; charset=utf-8',
    'cache-control': 'no-store',
    'x-content-type-options': 'nosniff',
  };
  return new RawResponse(body, headers, status);
}
