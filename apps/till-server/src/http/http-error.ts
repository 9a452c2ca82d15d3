import type { JsonRecord } from '@kavru/domain/json-values';

/** A refusal that a route answers itself. What the engine refuses has its own classes. */
export class HttpError extends Error {
  override readonly name = 'HttpError';
  readonly status: number;
  /** In snake case; the browser picks its text by it. */
  readonly code: string;
  /** More fields of the answer, beside the code and the message. */
  readonly extra: JsonRecord | undefined;

  constructor(status: number, code: string, message = '', extra?: JsonRecord) {
    super(message);
    this.status = status;
    this.code = code;
    this.extra = extra;
  }
}
