import type { Db } from '@kavru/checkout-engine/store/db';
import { isFilledText, isRecord, type JsonRecord } from '@kavru/domain/json-values';

// What the stand-in's subjects are given, and how they refuse.

/** A till, and where it stands. */
export interface Till {
  deviceId: string;
  registerId: string;
  outletId: string;
}

/** A request of a till that has shown its credential. It is answered in one transaction. */
export interface Call {
  db: Db;
  till: Till;
  body: JsonRecord;
  query: URLSearchParams;
  /** What stands in the path in place of the route's ":id". */
  id: string;
  /** Whether the till has signed this very request with its own key. */
  isSigned: boolean;
}

/** By method and path, such as "GET /v1/outlets". An answer is bytes, or else sent as JSON. */
export type Routes<Given = Call> = Record<string, (call: Given) => object>;

/** By event type, what the stand-in learns from the event's payload. */
export type EventReaders = Record<string, (db: Db, payload: JsonRecord, sender: Till) => void>;

/** Nothing of a refused request is kept. */
export class Refusal extends Error {
  readonly status: number;
  readonly body: JsonRecord;

  constructor(status: number, error: string, more: JsonRecord = {}) {
    super(error);
    this.status = status;
    this.body = { error, ...more };
  }
}

export function requireSignature({ isSigned }: Call): void {
  if (!isSigned) throw new Refusal(403, 'device_proof_invalid');
}

export function textIn(record: JsonRecord, name: string): string {
  const value = record[name];
  if (isFilledText(value)) return value;
  throw new Refusal(400, 'bad_request', { detail: `${name} must be a text` });
}

export function recordIn(record: JsonRecord, name: string): JsonRecord {
  const value = record[name];
  if (isRecord(value)) return value;
  throw new Refusal(400, 'bad_request', { detail: `${name} must be a record` });
}

/** The route that answers "METHOD /path", with what stands for its ":id". */
export function findRoute<Given>(routes: Routes<Given>, asked: string) {
  const segments = asked.split('/');
  for (const [route, answer] of Object.entries(routes)) {
    const expected = route.split('/');
    const fits = expected.every((segment, at) => segment === ':id' || segment === segments[at]);
    if (fits && expected.length === segments.length) {
      return { answer, id: segments[expected.indexOf(':id')] ?? '' };
    }
  }
  return undefined;
}
