/*
 * Puts claims and refreshes to the cloud while a request to the till waits, and turns a
 * `CloudCallError` into something the till can answer. The two claim functions throw an
 * `HttpError`, whereas a refresh reports the failure in its result. An error of another kind is
 * thrown on unchanged.
 */
import { CloudCallError, UNREACHABLE_STATUS } from '@kavru/checkout-cli/cloud-errors';
import { claimTransfer, claimTransferRequest, pullTransfers } from '@kavru/checkout-cli/multi-till/transfers';
import { noFeedCounts, type TransferFeedCounts } from '@kavru/checkout-engine/transfers/transfer-feed';
import { HttpError } from '../http/http-error.ts';
import type { Till } from '../http/route-context.ts';
import { requestClient } from '../sync/cloud-failure.ts';

// What the transfer routes ask of the cloud while somebody waits, and how its failures are answered.

export interface TransferRefresh extends TransferFeedCounts {
  /** The cloud answered, if only with a refusal. */
  online: boolean;
  error?: string;
}

export async function refreshTransfers({ engine, config, cloudUrl }: Till): Promise<TransferRefresh> {
  if (!cloudUrl) return { online: false, ...noFeedCounts(), error: 'no_cloud' };
  try {
    return { online: true, ...(await pullTransfers(engine, requestClient(cloudUrl), config)) };
  } catch (error) {
    if (!(error instanceof CloudCallError)) throw error;
    // A 403 counts as online, a 503 does not: only a status below 500 shows a cloud that made a
    // decision.
    const online = error.status !== UNREACHABLE_STATUS && error.status < 500;
    return { online, ...noFeedCounts(), error: error.code };
  }
}

export async function obtainRequestClaim(
  { engine, config, cloudUrl }: Till,
  requestId: string,
): Promise<void> {
  // Having no cloud and not reaching it give the same code, so a caller handles both alike. Only
  // the message differs.
  const offline = (message: string) => new HttpError(409, 'transfer_request_claim_required', message);
  if (!cloudUrl) throw offline('claiming this request needs the cloud (online)');
  try {
    await claimTransferRequest(engine, requestClient(cloudUrl), config, requestId);
  } catch (error) {
    if (!(error instanceof CloudCallError)) throw error;
    if (error.status === UNREACHABLE_STATUS) {
      throw offline('the cloud is unreachable: claiming this request needs a connection');
    }
    // The cloud's own code is replaced here, unlike in `passedOnRefusal`, which would keep it.
    if (error.status === 404) throw new HttpError(404, 'transfer_request_not_found', error.message);
    throw passedOnRefusal(error);
  }
}

export async function obtainReceiptClaim(
  till: Till,
  transferId: string,
  wasReleased: boolean,
): Promise<void> {
  const { engine, config, cloudUrl } = till;
  // Tells a till that lost its receipt from one that has yet to get it. The code serves only where
  // the cloud could not be asked.
  const code = wasReleased ? 'transfer_claim_released' : 'transfer_requires_cloud';
  if (!cloudUrl) throw new HttpError(409, code, 'receiving this transfer needs the cloud');
  try {
    await claimTransfer(engine, requestClient(cloudUrl), config, transferId);
  } catch (error) {
    if (!(error instanceof CloudCallError)) throw error;
    const { status } = error;
    if (status === UNREACHABLE_STATUS)
      throw new HttpError(409, code, wasReleased ? GRANT_AGAIN : WHOLE_OUTLET);
    // Must come before `passedOnRefusal`, which would answer 409 too, but with the cloud's code.
    if (status === 401 || status === 403) {
      throw new HttpError(409, 'device_rejected', 'the cloud does not accept this device');
    }
    // The list then shows who holds it. The refusal is the answer, however the refresh goes.
    if (status === 409) await refreshTransfers(till).catch(() => null);
    throw passedOnRefusal(error);
  }
}

const GRANT_AGAIN =
  "the owner released this till's receipt of this transfer: the cloud must grant it again, and it is unreachable";
const WHOLE_OUTLET =
  "the cloud is unreachable: this transfer is addressed to the whole outlet, receiving it needs the cloud's confirmation";

/**
 * Keeps the cloud's code and message but not always its status: 404 stays, 500 becomes 502, and
 * 403 or 422 becomes 409. Callers deal with an unreachable cloud first.
 */
function passedOnRefusal({ status, code, message }: CloudCallError): HttpError {
  if (status === 404) return new HttpError(404, code, message);
  return new HttpError(status >= 500 ? 502 : 409, code, message);
}
