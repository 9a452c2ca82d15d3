import { isRecord, type JsonRecord } from '@kavru/domain/json-values';

export interface HubAnswer {
  status: number;
  body: unknown;
  retryAfterS: number | null;
}

/** A refusal of the hub or, with status 0, a failure on the screen's side. */
export class KdsApiError extends Error {
  override readonly name = 'KdsApiError';
  readonly status: number;
  readonly code: string;
  readonly body: JsonRecord | null;
  readonly retryAfterS: number | null;

  constructor(
    status: number,
    code: string,
    body: JsonRecord | null = null,
    retryAfterS: number | null = null,
  ) {
    super(code);
    this.status = status;
    this.code = code;
    this.body = body;
    this.retryAfterS = retryAfterS;
  }

  /** The hub no longer knows this screen. */
  get unpaired(): boolean {
    return this.status === 401 && this.code !== 'screen_pending' && !this.conflict;
  }

  /** The same screen is in use at another address. */
  get conflict(): boolean {
    return this.status === 401 && this.code === 'screen_conflict';
  }
}

export function errorOf({ status, body, retryAfterS }: HubAnswer): KdsApiError {
  const fields = isRecord(body) ? body : null;
  const code = typeof fields?.error === 'string' ? fields.error : `http_${status}`;
  return new KdsApiError(status, code, fields, retryAfterS);
}

/** Somebody answers, and cannot prove to be the hub. */
export function hubUnauthenticated(): KdsApiError {
  return new KdsApiError(0, 'hub_unauthenticated');
}

export function isUnpaired(error: unknown): boolean {
  return error instanceof KdsApiError && error.unpaired;
}
