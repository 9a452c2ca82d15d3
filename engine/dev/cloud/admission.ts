/*
 * Turns an unknown device into a till and gives it its secret. The first device brings the
 * activation code and thereby creates the shop and its first outlet. Later ones bring a join code,
 * which a till with the owner's authority has asked for beforehand and which waits on the
 * invitations shelf. Both ways check everything that can be refused about the code before they
 * write, and both end in admit.
 */
import { randomInt } from 'node:crypto';
import { BACKUP_CODE_ALPHABET } from '@kavru/checkout-engine/staff/one-time-codes';
import type { Db } from '@kavru/checkout-engine/store/db';
import { newId } from '@kavru/domain/ids-and-hashes';
import type { JsonRecord } from '@kavru/domain/json-values';
import { Refusal, type Routes, recordIn, textIn } from './calls.ts';
import { admitDevice, devices } from './devices.ts';
import { shelf } from './memory.ts';
import { addOutlet, findShop, getOutlet, saveShop } from './outlets.ts';
import { requireOwner, staffFeed } from './staff.ts';

// How a device becomes a till: the first by the activation code, the others by a code that the owner asks for.

/** A request of a device that has no credential yet. */
export interface Knock {
  db: Db;
  body: JsonRecord;
  signUp: SignUp;
}

/** The shop as its owner has registered it, before it has a till. */
export interface SignUp {
  activationCode: string;
  tenantName: string;
  ownerName: string;
}

/**
 * The names are defaults for a sign-up, but activate takes the locale from here whatever the
 * sign-up says.
 */
export const DEMONSTRATION_SHOP = {
  tenantName: 'Boutique de démonstration',
  ownerName: 'Propriétaire',
  locale: { country: 'MA', currency: 'MAD', timeZone: 'Africa/Casablanca' },
};
const FIRST_OUTLET_NAME = 'Magasin principal';
/**
 * Fifteen minutes, or 900,000 ms. It holds for every code from newCode, the owner's codes of the
 * back office included.
 */
const CODE_LIFE_MS = 15 * 60_000;
const JOIN_CODE_LENGTH = 12;

interface Invitation {
  outletId: string;
  expiresAt: string;
  /**
   * A used invitation is marked and kept, so that a second attempt is told "used" and not
   * "invalid".
   */
  isUsed: boolean;
  /** What the inviting till gave for the new one to start from. */
  bootstrap: JsonRecord;
}

/**
 * The key is the bare code, without the dashes that people see.
 */
const invitations = shelf<Invitation>('join-codes');

/** A code that somebody reads from one screen and types into another. */
export function newCode(length: number): { code: string; expiresAt: string } {
  // randomInt leaves out its upper bound, so the index stays within the alphabet.
  const letters = Array.from({ length }, () => BACKUP_CODE_ALPHABET[randomInt(BACKUP_CODE_ALPHABET.length)]);
  return { code: letters.join(''), expiresAt: new Date(Date.now() + CODE_LIFE_MS).toISOString() };
}

function asTyped(code: string): string {
  // Undoes how people type: "abcd-efgh jklm" becomes "ABCDEFGHJKLM". The lookup depends on codes
  // being stored in this same form.
  return code.toUpperCase().replace(/[\s-]/g, '');
}

/**
 * The outlet is a parameter and not read from the body, because join takes it from the invitation.
 */
function admit(db: Db, body: JsonRecord, outletId: string): string {
  const till = { deviceId: textIn(body, 'deviceId'), registerId: textIn(body, 'registerId'), outletId };
  return admitDevice(db, till, textIn(body, 'proofPublicKey'));
}

function activate({ db, body, signUp }: Knock): object {
  const { activationCode, tenantName, ownerName } = signUp;
  if (body.code !== activationCode) throw new Refusal(404, 'activation_code_unknown');
  const outletId = textIn(body, 'outletId');
  const known = findShop(db);
  // A device whose answer was lost asks again.
  const isRepeat = devices.get(db, textIn(body, 'deviceId'))?.proofKey === textIn(body, 'proofPublicKey');
  // Once the shop exists, only the device that is already admitted with the same key gets further.
  // For an unknown device the stored key is undefined, which never equals the text that textIn
  // returns.
  if (known && !isRepeat) throw new Refusal(409, 'activation_code_used');

  const { locale } = DEMONSTRATION_SHOP;
  const place = { country: locale.country, timeZone: locale.timeZone, changedAt: null };
  const legalEntityId = textIn(body, 'legalEntityId');
  // A repeated request gets the existing tenantId; a new one is made only for the first
  // activation. The outlet below is added under the same condition.
  const { tenantId } = known ?? saveShop(db, { tenantId: newId(), tenantName, legalEntityId, ...place });
  if (!known) addOutlet(db, { outletId, name: FIRST_OUTLET_NAME, kind: 'store' });
  return { tenantId, tenantName, ownerName, locale, deviceSecret: admit(db, body, outletId) };
}

function join({ db, body }: Knock): object {
  const code = asTyped(textIn(body, 'code'));
  const invitation = invitations.get(db, code);
  if (!invitation) throw new Refusal(404, 'join_code_invalid');
  if (invitation.isUsed) throw new Refusal(409, 'join_code_used');
  // A code counts as expired from the exact millisecond of its expiry.
  if (Date.parse(invitation.expiresAt) <= Date.now()) throw new Refusal(410, 'join_code_expired');
  const { outletId, name, kind } = getOutlet(db, invitation.outletId);
  // The device may leave the outlet out, and then the invitation decides. If it names one, it must
  // be the invitation's.
  if ((body.outletId ?? outletId) !== outletId) throw new Refusal(409, 'join_code_wrong_outlet');
  if (devices.get(db, textIn(body, 'deviceId'))) throw new Refusal(409, 'device_exists');

  invitations.put(db, code, { ...invitation, isUsed: true });
  const deviceSecret = admit(db, body, outletId);
  // The shop must exist here, since an invitation is made at the request of a till that was
  // admitted to it.
  const { tenantId, tenantName, legalEntityId, country } = findShop(db)!;
  const { bootstrap } = invitation;
  // The devices are counted after admit, so the newcomer is included. The tenantLocale is the
  // inviting till's locale with the shop's country written over it.
  return {
    deviceSecret,
    tenantId,
    legalEntityId,
    tenantName,
    outletId,
    outletName: name,
    outletKind: kind,
    deviceCount: devices.list(db).length,
    staff: staffFeed(db, outletId, null),
    bootstrap: { ...bootstrap, tenantLocale: { ...recordIn(bootstrap, 'locale'), country } },
  };
}

export const openRoutes: Routes<Knock> = {
  'GET /v1/health': () => ({ ok: true }),
  'POST /v1/devices/activate': activate,
  'POST /v1/devices/join': join,
  // That is the way in for an operator's token, and here there is no operator.
  'POST /v1/devices/enroll': () => {
    throw new Refusal(403, 'enrollment_disabled');
  },
};

export const invitationRoutes: Routes = {
  'POST /v1/devices/join-codes': (call) => {
    // Comes first, so that nobody but the owner learns anything about outlets or leaves an
    // invitation behind.
    requireOwner(call);
    const { db, body } = call;
    const { outletId } = getOutlet(db, textIn(body, 'outletId'));
    const { code, expiresAt } = newCode(JOIN_CODE_LENGTH);
    invitations.put(db, code, {
      outletId,
      expiresAt,
      isUsed: false,
      bootstrap: recordIn(body, 'bootstrap'),
    });
    // Puts a dash after each group of four that has something after it: ABCDEFGHJKLM is shown as
    // ABCD-EFGH-JKLM, with none at the end. asTyped takes the dashes out again.
    return { code: code.replace(/.{4}(?=.)/g, '$&-'), expiresAt };
  },
};
