import type { EngineContext } from '../context-types.ts';
import { enqueueCustomerProfile } from '../customers/cloud-events.ts';
import { insertConsent, requireConsentFor } from '../customers/consent.ts';
import { ContactConsentRequiredError } from '../customers/errors.ts';
import { withTransaction } from '../store/transaction.ts';
import { type CustomerRequest, openCustomer, requireNotAnonymized } from './customer-request.ts';

// What customers may ask for about their name and phone. Both changes are told to the cloud at once: otherwise its
// directory would bring the old name, or a number that was withdrawn, back with its next page.

const SET_PHONE = 'UPDATE customer SET phone = ? WHERE customer_id = ?';
const SET_DETAILS = 'UPDATE customer SET display_name = ?, phone = ? WHERE customer_id = ?';

export interface SetContactConsent extends CustomerRequest {
  granted: boolean;
  /** The number to call; by default the one on record. */
  phone?: string | null | undefined;
}

/** The customer agrees to be called, or no longer does: then the number goes. */
export function setContactConsent(ctx: EngineContext, params: SetContactConsent): void {
  const { tenantId, deviceId, customerId, granted } = params;
  const { author, customer } = openCustomer(ctx, params, "change a customer's contact consent");
  requireNotAnonymized(customer);
  const phone = granted ? params.phone?.trim() || customer.phone : null;
  if (granted && !phone) {
    throw new ContactConsentRequiredError('a consent to be contacted needs a phone number to contact');
  }

  withTransaction(ctx.db, () => {
    const at = new Date().toISOString();
    const method = granted ? 'declared_to_staff' : 'withdrawn';
    ctx.db.run(SET_PHONE, phone, customerId);
    insertConsent(ctx.db, { ...author, customerId, granted, method, at });
    enqueueCustomerProfile(ctx.db, tenantId, deviceId, customerId);
    ctx.audit({
      ...author,
      action: granted ? 'customer.consent_granted' : 'customer.consent_withdrawn',
      subjectType: 'customer',
      subjectId: customerId,
      detail: { purpose: 'contact_phone' },
      occurredAt: at,
    });
  });
}

export interface CorrectCustomer extends CustomerRequest {
  displayName?: string | undefined;
  /** Null or blank removes the number; left out, it stays. */
  phone?: string | null | undefined;
  /** The customer agrees to be called at the new number. */
  contactConsent?: boolean | undefined;
}

/** Puts a wrong name or number right. The trail says which of them changed, never what they were. */
export function correctCustomer(ctx: EngineContext, params: CorrectCustomer): void {
  const { tenantId, deviceId, customerId } = params;
  const { author, customer } = openCustomer(ctx, params, "correct a customer's details");
  requireNotAnonymized(customer);

  const displayName = params.displayName?.trim() ?? customer.display_name;
  if (params.displayName !== undefined && displayName === '') {
    throw new RangeError('a customer needs a name');
  }
  const phone = params.phone === undefined ? customer.phone : params.phone?.trim() || null;
  const phoneChanged = phone !== customer.phone;
  if (phoneChanged) requireConsentFor(phone, params.contactConsent);
  const fields = [
    ...(displayName === customer.display_name ? [] : ['displayName']),
    ...(phoneChanged ? ['phone'] : []),
  ];
  if (fields.length === 0) return;

  withTransaction(ctx.db, () => {
    const at = new Date().toISOString();
    ctx.db.run(SET_DETAILS, displayName, phone, customerId);
    if (phoneChanged) {
      const granted = phone !== null;
      const method = granted ? 'declared_at_correction' : 'phone_removed';
      insertConsent(ctx.db, { ...author, customerId, granted, method, at });
    }
    enqueueCustomerProfile(ctx.db, tenantId, deviceId, customerId);
    ctx.audit({
      ...author,
      action: 'customer.corrected',
      subjectType: 'customer',
      subjectId: customerId,
      detail: { fields },
      occurredAt: at,
    });
  });
}
