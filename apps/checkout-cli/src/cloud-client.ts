import {
  isFilledText,
  isRecord,
  type JsonRecord,
  jsonOrNull,
  membersOf,
  stringOrNull,
} from '@kavru/domain/json-values';
import packageFile from '../package.json' with { type: 'json' };
import {
  bracketedDetail,
  CatalogueHttpError,
  CloudCallError,
  EnrollmentError,
  UNREACHABLE,
  UNREACHABLE_STATUS,
} from './cloud-errors.ts';

const REQUEST_TIMEOUT_MS = 30_000;
const LONGEST_RETRY_AFTER_S = 3600;
const APP_VERSION_LENGTH = 64;
/** The cloud read the push and does not want what is in it. */
const FAULTY_PUSH = [400, 413, 422];
/** The cloud failed over a push. Usually that passes, but an event that it cannot digest fails it every time. */
export const FAILED_CLOUD = 500;
/** So often in a row the till believes that it will pass. */
const FAILURES_BELIEVED = 5;
const SMALLEST_PUSH_SHARE = 1 / 64;

export const CLIENT_APP_VERSION = (
  process.env.KAVRU_APP_VERSION || `checkout-cli/${packageFile.version || 'unknown'}`
).slice(0, APP_VERSION_LENGTH);

/** Signs one request: the path with its query, and the very text that is sent as its body. */
export type DeviceProofSigner = (method: string, path: string, rawBody: string) => string;

/** What the till tells the cloud about itself beside a request. */
export interface TillReport {
  /** Events that still wait in the outbox. */
  pending?: number | undefined;
  /** How many tills the tenant has, as far as this one knows. */
  tills?: number | undefined;
}

export interface PushReport {
  pending?: number | undefined;
  /** The oldest business date that the till's café facts cover. */
  cafeSince?: string | undefined;
  /** Café facts that are still to be sent. */
  cafeBacklog?: number | undefined;
}

/** The cloud's verdict on one event. Any status but the three final ones leaves the event pending. */
export interface PushOutcome {
  eventId: string;
  status: 'accepted' | 'already_accepted' | 'quarantined' | (string & {});
  /** As it came: a text, if anything. */
  reason?: unknown;
}

/** Who the new device is. It mints every id itself, so that a repeated request is the same request. */
interface NewDevice {
  code: string;
  deviceId: string;
  registerId: string;
  deviceEpoch: string;
  /** The public half of the key with which the device signs its requests from then on. */
  proofPublicKey: string;
}

export interface ActivationRequest extends NewDevice {
  legalEntityId: string;
  outletId: string;
}

export interface JoinRequest extends NewDevice {
  /** Only for an outlet other than the code's. */
  outletId?: string | undefined;
}

export interface CloudLocale {
  country: string;
  currency: string;
  timeZone: string;
}

export interface ActivatedShop {
  deviceSecret: string;
  tenantId: string;
  tenantName: string | undefined;
  ownerName: string | null;
  locale: CloudLocale | null;
}

interface Answer {
  status: number;
  ok: boolean;
  /** Empty when the cloud's text is no JSON object. */
  body: JsonRecord;
}

/**
 * The one way to the cloud's device routes. It knows nothing of the database: callers bring the authorization
 * and, where a request is signed, the signer.
 */
export class CloudClient {
  readonly baseUrl: string;
  readonly requestTimeoutMs: number;

  // What the last push brought to light. Nothing else changes them.

  /** How long a throttling cloud asked the till to wait. */
  lastRetryAfterMs: number | null = null;
  /** The cloud refused the till's credential. */
  lastRejection: { status: number; error: string } | null = null;
  /** The status with which the cloud refused what the push held: the same events would be refused again. */
  lastFault: number | null = null;
  /** The highest event schema that the cloud reads; null until it first said so. */
  eventSchemaMax: number | null = null;
  /** The part of a full push that the line carries in time: half as much after each that it did not. */
  pushShare = 1;
  /** Pushes that the cloud failed over. Once there were too many, the till goes on looking for the event at fault. */
  private failedPushes = 0;

  constructor(baseUrl: string, requestTimeoutMs: number = REQUEST_TIMEOUT_MS) {
    this.baseUrl = baseUrl;
    this.requestTimeoutMs = requestTimeoutMs;
  }

  // A new device

  /** Takes the first till of a shop in, with the code that its owner got in the back office. */
  async activateDevice(params: ActivationRequest): Promise<ActivatedShop> {
    const unreachable = 'the cloud is unreachable: activating a till needs the internet';
    const answer = await this.enter('/v1/devices/activate', params, unreachable);
    const { deviceSecret, tenantId, tenantName, ownerName } = answer.body;
    if (!answer.ok || !isFilledText(deviceSecret) || !isFilledText(tenantId)) {
      throw refusedEnrollment('activation failed', answer);
    }
    return {
      deviceSecret,
      tenantId,
      tenantName: typeof tenantName === 'string' ? tenantName : undefined,
      ownerName: stringOrNull(ownerName),
      locale: readLocale(answer.body.locale),
    };
  }

  /** Takes one more till of an existing shop in, with a one-time code. Only the device secret is checked here. */
  async joinTenant(params: JoinRequest): Promise<JsonRecord> {
    const unreachable = 'the cloud is unreachable: joining a shop needs the internet';
    const answer = await this.enter('/v1/devices/join', params, unreachable);
    if (!answer.ok || !isFilledText(answer.body.deviceSecret)) {
      throw refusedEnrollment('joining failed', answer);
    }
    return answer.body;
  }

  // The till itself calls neither of these two. A failure of the network reaches their caller as it is.

  /** Enrols a device with the operator's token. */
  async enrollDevice(
    params: object,
    enrollmentToken?: string,
  ): Promise<{ deviceSecret: string; reenrolled: boolean }> {
    const authorization = enrollmentToken ? `Bearer ${enrollmentToken}` : undefined;
    const answer = await this.call('POST', '/v1/devices/enroll', { authorization }, JSON.stringify(params));
    const { deviceSecret, reenrolled } = answer.body;
    if (!answer.ok || !isFilledText(deviceSecret)) {
      const needsToken = ['enrollment_unauthorized', 'enrollment_disabled'].includes(codeOf(answer));
      const hint = ' — set KAVRU_ENROLLMENT_TOKEN to the token issued by the Kavru operator';
      throw refusedEnrollment('device enrollment failed', answer, needsToken ? hint : '');
    }
    return { deviceSecret, reenrolled: reenrolled === true };
  }

  /** The new secret; the old one stops working at once. */
  async rotateCredential(authorization: string, deviceProof?: string): Promise<string> {
    const headers = { authorization, 'x-kavru-device-proof': deviceProof };
    const answer = await this.call('POST', '/v1/devices/rotate-credential', headers);
    const { deviceSecret, error = '' } = answer.body;
    if (!answer.ok || !isFilledText(deviceSecret)) {
      const message = `credential rotation failed: ${answer.status} ${error}`;
      throw new EnrollmentError(answer.status, codeOf(answer), message);
    }
    return deviceSecret;
  }

  // The catalogue and its pictures

  pullCatalogue(since: number, authorization: string): Promise<JsonRecord> {
    return this.catalogueCall('GET', `/v1/catalogue/changes?since=${since}`, authorization);
  }

  pushCatalogue(body: object, authorization: string): Promise<JsonRecord> {
    return this.catalogueCall('POST', '/v1/catalogue/changes', authorization, body);
  }

  uploadProductImage(bytes: Uint8Array, authorization: string): Promise<JsonRecord> {
    const data = Buffer.from(bytes).toString('base64');
    return this.catalogueCall('PUT', '/v1/catalogue/images', authorization, { data });
  }

  async catalogueCall(
    method: string,
    path: string,
    authorization: string,
    body?: object,
  ): Promise<JsonRecord> {
    const answer = await this.call(method, path, { authorization }, body && JSON.stringify(body)).catch(
      () => {
        throw new CatalogueHttpError(UNREACHABLE_STATUS, UNREACHABLE);
      },
    );
    if (!answer.ok) throw new CatalogueHttpError(answer.status, codeOf(answer));
    return answer.body;
  }

  /** Null for a picture that the cloud does not have. */
  async downloadProductImage(hash: string, authorization: string): Promise<Uint8Array | null> {
    const path = `/v1/catalogue/images/${encodeURIComponent(hash)}`;
    try {
      // The picture itself lies elsewhere: the redirect is followed, and does not get the authorization.
      const response = await this.send('GET', path, { authorization });
      if (response.ok) return new Uint8Array(await response.arrayBuffer());
      if (response.status !== 404) {
        throw new CatalogueHttpError(response.status, codeOf(await readAnswer(response)));
      }
      await response.body?.cancel();
      return null;
    } catch (error) {
      if (error instanceof CatalogueHttpError) throw error;
      throw new CatalogueHttpError(UNREACHABLE_STATUS, UNREACHABLE);
    }
  }

  // Everything else between an enrolled till and the cloud

  async deviceCall(
    method: string,
    path: string,
    authorization: string,
    body?: object,
    report: TillReport = {},
    signer?: DeviceProofSigner,
  ): Promise<JsonRecord> {
    // The proof covers the bytes that are sent, so the body becomes text only once.
    const text = body && JSON.stringify(body);
    const headers = {
      authorization,
      'x-kavru-app-version': CLIENT_APP_VERSION,
      'x-kavru-pending': report.pending,
      'x-kavru-tills': report.tills,
      'x-kavru-device-proof': signer?.(method, path, text ?? ''),
    };
    const answer = await this.call(method, path, headers, text).catch(() => {
      throw new CloudCallError(UNREACHABLE_STATUS, UNREACHABLE);
    });
    if (!answer.ok) throw new CloudCallError(answer.status, codeOf(answer), answer.body);
    return answer.body;
  }

  /**
   * Sends events and brings back the cloud's verdict on each, or null when they all stay pending. Never throws:
   * why nothing got through stands in `lastRetryAfterMs`, `lastRejection` and `lastFault`.
   */
  async pushEvents(
    events: readonly unknown[],
    authorization?: string,
    report: PushReport = {},
  ): Promise<PushOutcome[] | null> {
    this.lastRetryAfterMs = null;
    this.lastRejection = null;
    this.lastFault = null;
    const headers = {
      authorization,
      'x-kavru-app-version': CLIENT_APP_VERSION,
      'x-kavru-pending': report.pending,
      'x-kavru-cafe-since': report.cafeSince,
      'x-kavru-cafe-backlog': report.cafeBacklog,
    };
    try {
      const response = await this.send('POST', '/v1/sync/push', headers, JSON.stringify({ events }));
      if (!response.ok) {
        await this.noteRefusedPush(response);
        return null;
      }
      const answer: unknown = await response.json();
      const { eventSchemaMax, outcomes } = membersOf(answer);
      this.eventSchemaMax = Number.isInteger(eventSchemaMax) ? Number(eventSchemaMax) : 1;
      this.pushShare = Math.min(1, this.pushShare * 2);
      if (this.failedPushes <= FAILURES_BELIEVED) this.failedPushes = 0;
      // An event without a verdict stays pending, so an answer that gives none is one without outcomes.
      return Array.isArray(outcomes) ? outcomes.filter(isOutcome) : [];
    } catch (error) {
      if (error instanceof Error && error.name === 'TimeoutError') {
        this.pushShare = Math.max(SMALLEST_PUSH_SHARE, this.pushShare / 2);
      }
      return null;
    }
  }

  private async noteRefusedPush(response: Response): Promise<void> {
    const { status } = response;
    if (status === 401 || status === 403) {
      this.lastRejection = { status, error: codeOf(await readAnswer(response)) };
      return;
    }
    if (status === 429 || status === 503) {
      this.lastRetryAfterMs = retryAfterMs(response.headers.get('retry-after'));
    }
    if (status === FAILED_CLOUD) this.failedPushes += 1;
    const failsForGood = status === FAILED_CLOUD && this.failedPushes > FAILURES_BELIEVED;
    if (failsForGood || FAULTY_PUSH.includes(status)) this.lastFault = status;
    await response.body?.cancel();
  }

  // The exchange itself

  private async enter(path: string, params: object, unreachable: string): Promise<Answer> {
    return this.call('POST', path, {}, JSON.stringify(params)).catch(() => {
      throw new EnrollmentError(UNREACHABLE_STATUS, UNREACHABLE, unreachable);
    });
  }

  private async call(method: string, path: string, headers: HeaderValues, body?: string): Promise<Answer> {
    return readAnswer(await this.send(method, path, headers, body));
  }

  /** The time limit holds until the last byte of the answer has been read. */
  private send(method: string, path: string, headers: HeaderValues, body?: string): Promise<Response> {
    const given = Object.entries(headers).filter(([, value]) => value !== undefined);
    if (body !== undefined) given.push(['content-type', 'application/json']);
    return fetch(this.baseUrl + path, {
      method,
      headers: given.map(([name, value]): [string, string] => [name, String(value)]),
      body: body ?? null,
      signal: AbortSignal.timeout(this.requestTimeoutMs),
    });
  }
}

/** Headers without a value are not sent. */
type HeaderValues = Readonly<Record<string, string | number | undefined>>;

async function readAnswer(response: Response): Promise<Answer> {
  const text = await response.text();
  return { status: response.status, ok: response.ok, body: membersOf(jsonOrNull(text)) };
}

function codeOf({ status, body }: Pick<Answer, 'status' | 'body'>): string {
  return typeof body.error === 'string' ? body.error : `http_${status}`;
}

function refusedEnrollment(what: string, answer: Answer, hint = ''): EnrollmentError {
  const code = codeOf(answer);
  const message = `${what}: ${answer.status} ${code}${bracketedDetail(answer.body)}${hint}`;
  return new EnrollmentError(answer.status, code, message);
}

function isOutcome(value: unknown): value is PushOutcome {
  return isRecord(value) && typeof value.eventId === 'string' && typeof value.status === 'string';
}

function readLocale(value: unknown): CloudLocale | null {
  if (!isRecord(value)) return null;
  const { country, currency, timeZone } = value;
  if (typeof country !== 'string' || typeof currency !== 'string' || typeof timeZone !== 'string')
    return null;
  return { country, currency, timeZone };
}

/** Only the form in seconds counts: a date would need clocks that agree. */
function retryAfterMs(header: string | null): number | null {
  const seconds = Number(header);
  if (!Number.isFinite(seconds) || seconds <= 0) return null;
  return Math.min(seconds, LONGEST_RETRY_AFTER_S) * 1000;
}
