import { newId } from '@kavru/domain/ids-and-hashes';
import type { Db } from '../store/db.ts';
import { insertRecord } from '../store/insert-record.ts';
import { ContactConsentRequiredError } from './errors.ts';

/** Refuses a new phone number that the customer did not agree to be called at. */
export function requireConsentFor(phone: string | null, contactConsent: boolean | undefined): void {
  if (phone === null || contactConsent === true) return;
  throw new ContactConsentRequiredError("record the customer's consent before storing a phone number");
}

/** How a decision about the contact phone came about. */
export type ConsentMethod =
  | 'declared_at_creation'
  | 'declared_to_staff'
  | 'withdrawn'
  | 'declared_at_correction'
  | 'phone_removed'
  | 'anonymization';

export interface ContactDecision {
  tenantId: string;
  customerId: string;
  /** Who recorded it; "system" for the daily review. */
  staffId: string;
  at: string;
}

/** Adds a decision to the customer's history, inside the transaction that changes the phone. */
export function insertConsent(
  db: Db,
  decision: ContactDecision & { granted: boolean; method: ConsentMethod },
): void {
  const { tenantId, customerId, staffId, at, method, granted } = decision;
  insertRecord(db, 'customer_consent', {
    consentId: newId(),
    tenantId,
    customerId,
    purpose: 'contact_phone',
    granted: granted ? 1 : 0,
    method,
    recordedByStaffId: staffId,
    recordedAt: at,
  });
}

/** A customer who is created with a phone number has agreed to be called. */
export function recordInitialConsent(db: Db, decision: ContactDecision): void {
  insertConsent(db, { ...decision, granted: true, method: 'declared_at_creation' });
}

export interface Consent {
  consentId: string;
  purpose: 'contact_phone';
  granted: boolean;
  method: ConsentMethod;
  recordedByStaffId: string;
  recordedAt: string;
}

const CONSENTS = `SELECT consent_id AS consentId, purpose, granted, method,
    recorded_by_staff_id AS recordedByStaffId, recorded_at AS recordedAt
  FROM customer_consent WHERE tenant_id = ? AND customer_id = ? ORDER BY recorded_at, rowid`;

/** Every decision about the customer's phone, oldest first: the last one is in force. */
export function listConsents(db: Db, tenantId: string, customerId: string): Consent[] {
  return db
    .all<Omit<Consent, 'granted'> & { granted: number }>(CONSENTS, tenantId, customerId)
    .map((row) => ({ ...row, granted: row.granted === 1 }));
}
