import { CloudClient } from '@kavru/checkout-cli/cloud-client';
import { CloudCallError, UNREACHABLE_STATUS } from '@kavru/checkout-cli/cloud-errors';
import { HttpError } from '../http/http-error.ts';

/** Somebody waits at the till for the answer. */
const REQUEST_TIMEOUT_MS = 10_000;

/** The client for one request that needs the cloud. */
export function requestClient(cloudUrl: string): CloudClient {
  if (!cloudUrl) throw new HttpError(503, 'cloud_unreachable', 'no cloud configured');
  return new CloudClient(cloudUrl, REQUEST_TIMEOUT_MS);
}

export function isUnreachable(error: unknown): boolean {
  return error instanceof CloudCallError && error.status === UNREACHABLE_STATUS;
}

/** The cloud checks the owner's second factor itself; its refusals are the answer. */
const OWNER_FACTOR_ERRORS: readonly string[] = [
  'invalid_mfa_code',
  'owner_not_synced',
  'owner_factor_required',
  'owner_factor_unavailable',
  'owner_factor_pending',
];

/** Answers a failed cloud request. What is no failure of the cloud stays what it is. */
export function cloudFail(error: unknown): never {
  throw error instanceof CloudCallError ? tillAnswer(error) : error;
}

/** What the cloud's answer means at this till, with the code that screens have words for. */
export function tillAnswer(error: CloudCallError): HttpError {
  const { status, code, message, body } = error;
  const trustedAt = typeof body.trustedAt === 'string' ? { trustedAt: body.trustedAt } : undefined;
  if (isUnreachable(error)) return new HttpError(503, 'cloud_unreachable', 'the cloud is unreachable');
  if (OWNER_FACTOR_ERRORS.includes(code)) return new HttpError(status, code, message, trustedAt);
  switch (code) {
    case 'device_key_conflict':
    case 'device_key_disputed':
      return new HttpError(409, 'device_key_conflict', 'the cloud holds another key for this till');
    case 'device_key_pending':
      return new HttpError(
        403,
        code,
        "this till's key was registered recently: usable for codes from trustedAt",
        trustedAt,
      );
    case 'device_proof_invalid':
    case 'device_key_required':
      return new HttpError(
        409,
        'device_key_invalid',
        "the cloud did not accept this till's signature (check the till's clock)",
      );
  }
  if (status === 401 || status === 403) {
    return new HttpError(409, 'device_rejected', 'the cloud does not accept this device');
  }
  return new HttpError(tillStatus(status), code, message, body);
}

/** A refusal of the cloud is a conflict for the browser, whose own request was sound. */
function tillStatus(status: number): number {
  if (status === 404 || status === 503) return status;
  return status >= 500 ? 502 : 409;
}
