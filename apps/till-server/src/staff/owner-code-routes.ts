import type { CloudClient } from '@kavru/checkout-cli/cloud-client';
import { CloudCallError, UNREACHABLE_STATUS } from '@kavru/checkout-cli/cloud-errors';
import {
  authorizationOf,
  deviceProofSigner,
  ensureDeviceKeyRegistered,
} from '@kavru/checkout-cli/multi-till/device-access';
import { pushPendingStaff } from '@kavru/checkout-cli/multi-till/staff-push';
import type { JsonRecord } from '@kavru/domain/json-values';
import { thisTill } from '../devices/this-till.ts';
import { type Unread, unread } from '../http/declared-fields.ts';
import { requiredText } from '../http/fields.ts';
import { HttpError } from '../http/http-error.ts';
import { route } from '../http/route.ts';
import type { RouteContext, Till } from '../http/route-context.ts';
import { cloudFail, requestClient } from '../sync/cloud-failure.ts';

/**
 * The codes with which the owner reaches the online dashboard. The cloud makes them, for an owner who shows a fresh
 * code of their authenticator, at a till that signs the request.
 */
export const ownerCodeRoutes = (till: Till) => {
  const { engine, config } = till;

  return [
    route('POST /api/owner/link-code', 'manager', { body: unread<OwnerProof>() }, async (request) => {
      const link = cloudLink(till);
      const issued = await issueCode(till, link, request, { path: '/v1/owner/link-codes' });
      const products = engine
        .listProducts(config.tenantId, { includeArchived: true })
        .map(({ productId, sku, nameFr, nameAr }) => ({ productId, sku, nameFr, nameAr }));
      const body = { ...thisTill(till), products };
      // The names are for the dashboard's reports. The code is good without them.
      const labelsPushed = await link.cloud
        .deviceCall('POST', '/v1/owner/catalogue-labels', link.authorization, body)
        .then(
          () => products.length,
          () => 0,
        );
      return { ...issued, labelsPushed };
    }),

    route(
      'POST /api/owner/recovery-code',
      'manager',
      { body: unread<OwnerProof & { email: string }>() },
      (request) => {
        const email = requiredText(request.body.email, 'email').trim();
        const unknownOwner = 'no dashboard account with this email for this shop';
        return issueCode(till, cloudLink(till), request, {
          path: '/v1/owner/recovery-codes',
          fields: { email },
          notFound: new HttpError(404, 'owner_not_found', unknownOwner),
        });
      },
    ),
  ];
};

/** Looked at only when the till has a cloud to show it to. */
interface OwnerProof {
  totpCode: string;
}

interface CloudLink {
  cloud: CloudClient;
  authorization: string;
}

function cloudLink({ cloudUrl, config }: Till): CloudLink {
  const cloud = requestClient(cloudUrl);
  const authorization = authorizationOf(config);
  if (authorization === null) {
    throw new HttpError(409, 'device_rejected', 'this till has no cloud credential; re-enroll it');
  }
  return { cloud, authorization };
}

interface CodeRequest {
  path: string;
  fields?: JsonRecord;
  notFound?: HttpError;
}

/** The cloud checks the owner's authenticator and the till's signature, so it first has to know both. */
async function issueCode(
  till: Till,
  { cloud, authorization }: CloudLink,
  { session, body }: RouteContext & { body: Unread<OwnerProof> },
  { path, fields, notFound }: CodeRequest,
): Promise<{ code: string; expiresAt: string }> {
  const { engine, config } = till;
  const totpCode = requiredText(body.totpCode, 'totpCode').trim();
  await pushPendingStaff(engine, cloud, config, authorization).catch(preparationFail('staff changes'));
  await ensureDeviceKeyRegistered(engine, cloud, config).catch(preparationFail('device key'));

  const request = { ...thisTill(till), ...fields, staffId: session.staffId, totpCode };
  const signer = deviceProofSigner(engine, config);
  const { code, expiresAt } = await cloud
    .deviceCall('POST', path, authorization, request, {}, signer)
    .catch((error: unknown) => codeFail(error, notFound));
  if (typeof code !== 'string')
    throw new HttpError(422, 'invalid_value', 'the cloud answered without a code');
  return { code, expiresAt: expiresAt as string };
}

// What the cloud refuses

/** What is wrong with this till's key reads the same wherever the till signs a request. */
const KEY_REFUSALS = ['device_proof_invalid', 'device_key_required', 'device_key_pending'];

const OWNER_REFUSALS: ReadonlyMap<string, readonly [status: number, message: string]> = new Map([
  ['invalid_mfa_code', [401, 'the authenticator code is wrong or was already used']],
  ['owner_not_synced', [409, 'the cloud does not know this owner yet; sync the till and retry']],
  [
    'owner_factor_required',
    [403, 'this account cannot issue owner codes (owner with an authenticator only)'],
  ],
  ['owner_factor_unavailable', [503, "the cloud cannot check the owner's code (no staff secrets key)"]],
  [
    'owner_factor_pending',
    [403, "this owner's authenticator changed recently: usable for codes from trustedAt"],
  ],
]);

function codeFail(error: unknown, notFound: HttpError | undefined): never {
  if (!(error instanceof CloudCallError)) throw error;
  const { status, code, body } = error;
  if (KEY_REFUSALS.includes(code)) cloudFail(error);
  if (code === 'device_key_disputed') {
    throw new HttpError(409, 'device_key_conflict', 'two keys claimed this till; an operator must reset it');
  }
  const refusal = OWNER_REFUSALS.get(code);
  if (refusal) {
    const [answer, message] = refusal;
    const { trustedAt } = body;
    throw new HttpError(answer, code, message, typeof trustedAt === 'string' ? { trustedAt } : undefined);
  }
  if (status === 404 && notFound) throw notFound;
  if (status === 429) throw new HttpError(429, 'rate_limited', 'too many codes requested');
  throw deviceRefusal(status, `cloud answered ${status}`);
}

function preparationFail(what: string): (error: unknown) => never {
  return (error) => {
    if (!(error instanceof CloudCallError)) throw error;
    const { status, code } = error;
    if (code === 'device_key_conflict') {
      throw new HttpError(409, code, 'the cloud holds another key for this till');
    }
    throw deviceRefusal(status, `the cloud refused this till's ${what} (${status} ${code})`);
  };
}

function deviceRefusal(status: number, message: string): HttpError {
  if (status === UNREACHABLE_STATUS) return new HttpError(503, 'cloud_unreachable', 'cloud unreachable');
  if (status === 401 || status === 403) {
    return new HttpError(409, 'device_rejected', 'the cloud does not accept this device');
  }
  return new HttpError(502, 'cloud_error', message);
}
