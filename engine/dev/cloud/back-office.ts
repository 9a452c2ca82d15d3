import { newId, payloadHash, sha256Hex } from '@kavru/domain/ids-and-hashes';
import { isRecord } from '@kavru/domain/json-values';
import { newCode } from './admission.ts';
import { type Call, Refusal, type Routes, textIn } from './calls.ts';
import { shelf } from './memory.ts';
import { requireOwner } from './staff.ts';

// Where a back office and its support would answer. There is neither: what is sent for them is checked and dropped,
// nothing ever comes from them, and the owner's codes open no dashboard.

const OWNER_CODE_LENGTH = 8;
const BUNDLE_LIFE_MS = 30 * 24 * 3_600_000;

/** By till. It sends its menu again until the answer names it. */
const menus = shelf<{ hash: string }>('menus');

function ownerCode(call: Call): object {
  requireOwner(call);
  return newCode(OWNER_CODE_LENGTH);
}

export const backOfficeRoutes: Routes = {
  'POST /v1/owner/link-codes': ownerCode,
  'POST /v1/owner/recovery-codes': ownerCode,
  'POST /v1/owner/catalogue-labels': () => ({}),
  'POST /v1/suppliers': () => ({}),
  'GET /v1/purchase-orders/inbound': ({ query }) => ({
    portions: [],
    cursor: Number(query.get('since')),
    more: false,
  }),

  'POST /v1/cafe/menu/sync': ({ db, till, body: { snapshot } }) => {
    if (isRecord(snapshot)) menus.put(db, till.deviceId, { hash: payloadHash(snapshot.menu) });
    return { source: 'till', head: null, snapshotHash: menus.get(db, till.deviceId)?.hash ?? null };
  },

  'POST /v1/support/bundles': ({ body }) => {
    if (sha256Hex(textIn(body, 'bundle')) !== body.sha256) throw new Refusal(400, 'digest_mismatch');
    return { bundleId: newId(), expiresAt: new Date(Date.now() + BUNDLE_LIFE_MS).toISOString() };
  },
};
