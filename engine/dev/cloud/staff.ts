import { isDeepStrictEqual } from 'node:util';
import { matchTotpStep } from '@kavru/checkout-engine/staff/one-time-codes';
import type { Db } from '@kavru/checkout-engine/store/db';
import { isFilledText, type JsonRecord, recordsIn } from '@kavru/domain/json-values';
import { type Call, Refusal, type Routes, recordIn, requireSignature, textIn } from './calls.ts';
import { devices } from './devices.ts';
import { type Kept, shelf } from './memory.ts';

// The staff of all tills. An account's version is the number of its last change.

interface Account {
  staffId: string;
  /** As a till proposed it. */
  staff: JsonRecord;
}

const accounts = shelf<Account>('staff');
/** By owner, the step of the last authenticator code that was taken. */
const usedCodes = shelf<{ step: number }>('used-authenticator-codes');

/** A till gets no secrets of those who cannot sign in there. */
function asToldTo(outletId: string, { staffId, staff, seq }: Kept<Account>): JsonRecord {
  const worksThere = !Array.isArray(staff.outletIds) || staff.outletIds.includes(outletId);
  const withheld = { pinHash: null, pinSalt: null, totpSecret: null, secretsWithheld: true };
  return { ...staff, ...(!worksThere && withheld), staffId, version: seq };
}

export function staffFeed(db: Db, outletId: string, since: string | null) {
  const { records, cursor } = accounts.page(db, since);
  return { records: records.map((account) => asToldTo(outletId, account)), version: cursor };
}

/** For what only the owner may ask: at a till that signs, with an authenticator code that serves once. */
export function requireOwner(call: Call): void {
  requireSignature(call);
  const { db, body } = call;
  const staffId = textIn(body, 'staffId');
  const staff = accounts.get(db, staffId)?.staff;
  if (!staff) throw new Refusal(409, 'owner_not_synced');
  if (staff.role !== 'owner' || !staff.active || !isFilledText(staff.totpSecret)) {
    throw new Refusal(403, 'owner_factor_required');
  }
  const step = matchTotpStep(staff.totpSecret, textIn(body, 'totpCode'));
  if (step === null || step <= (usedCodes.get(db, staffId)?.step ?? 0)) {
    throw new Refusal(401, 'invalid_mfa_code');
  }
  usedCodes.put(db, staffId, { step });
}

export const staffRoutes: Routes = {
  'GET /v1/staff/changes': ({ db, till, query }) => ({
    ...staffFeed(db, till.outletId, query.get('since')),
    deviceCount: devices.list(db).length,
  }),

  // Of two changes made on one version, the first to arrive holds.
  'POST /v1/staff/changes': (call) => {
    requireSignature(call);
    const { db, till, body } = call;
    const applied: object[] = [];
    const conflicts: object[] = [];
    for (const proposal of recordsIn(body.proposals)) {
      const staffId = textIn(proposal, 'staffId');
      const staff = recordIn(proposal, 'staff');
      const held = accounts.get(db, staffId);
      if (held && isDeepStrictEqual(held.staff, staff)) applied.push({ staffId, version: held.seq });
      else if (held && held.seq !== proposal.baseVersion) conflicts.push(asToldTo(till.outletId, held));
      else applied.push({ staffId, version: accounts.put(db, staffId, { staffId, staff }).seq });
    }
    return { applied, conflicts };
  },
};
