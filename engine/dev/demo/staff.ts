import { randomInt } from 'node:crypto';
import type { TillClient } from './till-client.ts';

/** What a furnished shop has beyond its owner's PIN. */
export interface Furnished {
  /** The key of the owner's authenticator: nothing can be furnished before the owner has one. */
  ownerSecret: string;
  cashier: { name: string; pin: string };
  kitchenPort?: number;
}

const OPENING_FLOAT = '500.00';

/** No shop has these numbers. An invoice must show them. */
const PHONE = '05 00 00 00 01';
const RECEIPT_IDS = { ice: '000000000000001', if: '00000001' };
const TRADE_REGISTER = '000001';

export function newPin(): string {
  return String(randomInt(1_000_000)).padStart(6, '0');
}

/** The owner's first sign-in, past the setup wizard. Gives the key of the authenticator. */
export async function ownerMovesIn(call: TillClient, pin: string, address: string): Promise<string> {
  const { staff } = await call('GET /api/device', {});
  await call('POST /api/login', { staffId: staff[0]!.staffId, pin });
  const { secret } = await call('POST /api/mfa/enroll', {});
  await call('POST /api/onboarding/dismiss', {});
  await call('POST /api/settings/printer', {
    header: { address, phone: PHONE, ids: RECEIPT_IDS, footer: 'Merci de votre visite' },
  });
  await call('PUT /api/document-settings', { rc: TRADE_REGISTER });
  return secret;
}

/** The owner hires a cashier, who signs in at the counter and opens the drawer. */
export async function hireCashier(
  owner: TillClient,
  counter: TillClient,
  name: string,
): Promise<Furnished['cashier']> {
  const pin = newPin();
  const { staffId } = await owner('POST /api/staff', { role: 'cashier', displayName: name, pin });
  await counter('POST /api/login', { staffId, pin });
  await counter('POST /api/shift/open', { openingFloat: OPENING_FLOAT });
  return { name, pin };
}
