import { isDiskFull, StorageFullError } from '@kavru/checkout-engine/store/transaction';
import type { JsonRecord } from '@kavru/domain/json-values';
import { ERROR_ANSWERS } from '../error-tables.ts';
import { HttpError } from './http-error.ts';
import type { ErrorAnswer } from './refusal-rows.ts';

export interface ApiError {
  status: number;
  code: string;
  message: string;
  /** More fields of the answer. */
  extra?: JsonRecord | undefined;
}

/**
 * What the browser learns about a failure. An error that no table knows keeps its message to itself: it may quote
 * what a customer is called.
 */
export function toApiError(error: unknown): ApiError {
  if (error instanceof HttpError) {
    const { status, code, message, extra } = error;
    return { status, code, message, extra };
  }
  // A single statement needs no transaction around it, which would have said so.
  if (isDiskFull(error)) return toApiError(new StorageFullError(error));
  const answer = error instanceof Error ? answerFor(error) : undefined;
  if (!answer) return { status: 500, code: 'internal', message: 'internal error' };

  const refusal = error as Error & JsonRecord;
  return {
    status: answer.status,
    code: answer.code ?? String(refusal.code),
    message: refusal.message,
    extra: Object.fromEntries(answer.fields.map((name) => [name, refusal[name]])),
  };
}

/** The row of the error's class or of the nearest one that it derives from, whatever the order of the rows. */
function answerFor(error: Error): ErrorAnswer | undefined {
  for (let type = Object.getPrototypeOf(error); type !== null; type = Object.getPrototypeOf(type)) {
    const answer = ERROR_ANSWERS.get(type.constructor);
    if (answer) return answer;
  }
  return undefined;
}
