/** A long file comes in the pieces in which it was made: joined, it would take its memory twice. */
export type RawBody = string | Uint8Array | Uint8Array[];

/** What a route answers instead of JSON: a file, a picture. It is written as it is. */
export class RawResponse {
  readonly body: RawBody;
  /** Names in lower case. */
  readonly headers: Readonly<Record<string, string>>;
  readonly status: number;

  constructor(body: RawBody, headers: Readonly<Record<string, string>>, status = 200) {
    this.body = body;
    this.headers = headers;
    this.status = status;
  }
}

/** Text that is the JSON of a `Value` already. */
export class JsonResponse<Value = unknown> extends RawResponse {
  declare readonly written: Value;

  constructor(body: RawBody, status = 200) {
    const headers = {
      'content-type': 'application/json; charset=utf-8',
      'cache-control': 'no-store',
      'x-content-type-options': 'nosniff',
    };
    super(body, headers, status);
  }
}

/** A file that a JSON route answers when a link asks for it. Who calls the route gets the JSON, so its type stays. */
export function asFileInstead(file: RawResponse): never {
  return file as never;
}
