import type { JsonRecord } from '@kavru/domain/json-values';

/** The status of a request that got no answer. */
export const UNREACHABLE_STATUS = 0;
export const UNREACHABLE = 'unreachable';

/** A device call that the cloud refused, or that did not reach it. */
export class CloudCallError extends Error {
  readonly status: number;
  readonly code: string;
  /** What the cloud answered: empty when it did not. */
  readonly body: JsonRecord;

  constructor(status: number, code: string, body: JsonRecord = {}) {
    super(`cloud call failed: ${status} ${code}${bracketedDetail(body)}`);
    this.status = status;
    this.code = code;
    this.body = body;
  }
}

/** A catalogue or image request that the cloud refused, or that did not reach it. */
export class CatalogueHttpError extends Error {
  readonly status: number;
  readonly code: string;

  constructor(status: number, code: string) {
    super(`catalogue sync failed: ${status} ${code}`);
    this.status = status;
    this.code = code;
  }
}

/** The cloud did not take this device in: by activation, by joining or by enrolment. */
export class EnrollmentError extends Error {
  readonly status: number;
  readonly code: string;

  constructor(status: number, code: string, message: string) {
    super(message);
    this.status = status;
    this.code = code;
  }
}

/** The cloud's own explanation, as the end of a message. */
export function bracketedDetail(answer: JsonRecord): string {
  return answer.detail ? ` (${answer.detail})` : '';
}
