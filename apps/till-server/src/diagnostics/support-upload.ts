import { deviceAuthorization, loadDeviceCredential } from '@kavru/checkout-cli/device-credential';
import { jsonOrNull, membersOf } from '@kavru/domain/json-values';
import { HttpError } from '../http/http-error.ts';
import type { Till } from '../http/route-context.ts';
import { cloudAddress } from './health-probes.ts';
import type { PreparedBundle } from './prepared-bundles.ts';

const UPLOAD_TIMEOUT_MS = 15_000;

/** Under which name and until when support can read it. */
interface SupportReceipt {
  bundleId: string;
  expiresAt: string;
}

export async function sendToSupport(
  { cloudUrl, config }: Pick<Till, 'cloudUrl' | 'config'>,
  { sha256, json }: PreparedBundle,
): Promise<SupportReceipt> {
  if (cloudUrl === '') throw new HttpError(503, 'cloud_unreachable', 'no cloud configured');
  const credential = loadDeviceCredential(config.dbPath);
  if (!credential)
    throw new HttpError(409, 'device_rejected', 'this till has no cloud credential; re-enroll it');

  const { ok, status, text } = await fetch(cloudAddress(cloudUrl, '/v1/support/bundles'), {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: deviceAuthorization(credential) },
    body: JSON.stringify({ sha256, bundle: json }),
    signal: AbortSignal.timeout(UPLOAD_TIMEOUT_MS),
  })
    .then(async (answer) => ({ ok: answer.ok, status: answer.status, text: await answer.text() }))
    .catch(() => {
      throw new HttpError(503, 'cloud_unreachable', 'cloud unreachable');
    });
  if (status === 401 || status === 403) {
    throw new HttpError(409, 'device_rejected', 'the cloud does not accept this device');
  }
  // The sign-in page of a guest network answers 200 too.
  const { bundleId, expiresAt } = ok ? membersOf(jsonOrNull(text)) : {};
  if (typeof bundleId === 'string' && typeof expiresAt === 'string') return { bundleId, expiresAt };
  throw new HttpError(502, 'cloud_error', `cloud answered ${status}`);
}
