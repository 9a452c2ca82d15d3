import { createHmac } from 'node:crypto';
import type { IncomingHttpHeaders } from 'node:http';
import { type JsonRecord, recordsIn } from '@kavru/domain/json-values';
import { DEMONSTRATION_SHOP } from '../../../engine/dev/cloud/admission.ts';

// The answers of a cloud with nothing to say: nothing comes from the back office, and whatever the till proposes is
// taken.

interface Question {
  body: JsonRecord;
  /** How far the till already knows what it asks about. */
  since: string;
}

/** By method and path, such as "POST /v1/sync/push". */
export const QUIET_ANSWERS = new Map<string, (question: Question) => object>([
  [
    'POST /v1/sync/push',
    ({ body }) => ({
      outcomes: recordsIn(body.events).map(({ eventId }) => ({ eventId, status: 'accepted' })),
      eventSchemaMax: 3,
    }),
  ],
  [
    'POST /v1/catalogue/changes',
    ({ body }) => ({
      results: recordsIn(body.proposals).map(({ productId, baseVersion }) => ({
        productId,
        status: 'applied',
        version: Number(baseVersion) + 1,
      })),
    }),
  ],
  ['GET /v1/catalogue/changes', ({ since }) => ({ products: [], version: Number(since), more: false })],
  [
    'POST /v1/staff/changes',
    ({ body }) => ({
      applied: recordsIn(body.proposals).map(({ staffId, baseVersion }) => ({
        staffId,
        version: Number(baseVersion) + 1,
      })),
      conflicts: [],
    }),
  ],
  ['GET /v1/staff/changes', ({ since }) => ({ records: [], version: Number(since), deviceCount: 1 })],
  ['GET /v1/customers/directory', () => ({ customers: [], more: false })],
  ['GET /v1/returns/claims', ({ since }) => ({ claims: [], reservations: [], cursor: since, more: false })],
  ['POST /v1/suppliers', () => ({})],
  ['GET /v1/purchase-orders/inbound', ({ since }) => ({ portions: [], cursor: Number(since), more: false })],
  ['GET /v1/transfers/sync', ({ since }) => ({ transfers: [], requests: [], cursor: since, more: false })],
]);

/** What a device gets that takes up its work. */
export function activation(tenantId: string, deviceSecret: string): object {
  return { ...DEMONSTRATION_SHOP, deviceSecret, tenantId };
}

/** The secret that the cloud hands out to a device, and demands from then on. */
export function deviceSecret(key: string, deviceId: string): string {
  return createHmac('sha256', key).update(deviceId).digest('hex');
}

export function isKnownDevice(key: string, { authorization = '' }: IncomingHttpHeaders): boolean {
  const [, deviceId, secret] = /^Bearer ([^.]+)\.(.+)$/.exec(authorization) ?? [];
  return deviceId !== undefined && secret === deviceSecret(key, deviceId);
}
