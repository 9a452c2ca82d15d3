/*
 * Runs corrections and contact-consent changes through the engine of a test shop and checks four
 * traces they leave: the customer row, the list of consent decisions, the pending outbox and the
 * audit trail. A hook gives every test a fresh shop with one customer, held in two shared
 * variables that the helpers read at the moment they are called. The owner's session is the
 * default for changes, while the cashier creates the customer and later stands for somebody
 * without the right.
 */
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { getCustomerRow } from '../customers/customer-records.ts';
import { ContactConsentRequiredError, UnknownCustomerError } from '../customers/errors.ts';
import { PermissionDeniedError } from '../errors.ts';
import type { CorrectCustomer, SetContactConsent } from './customer-details.ts';

let shop: TestShop;
let customerId: string;
beforeEach(() => {
  shop = openTestShop();
  customerId = create('Awa', '+221770000001');
  // Marks the events of the creation as delivered, so that `sent` returns only what the test
  // itself caused.
  shop.db.run("UPDATE outbox SET status = 'accepted'");
});

const create = (displayName: string, phone?: string) =>
  shop.engine.createCustomer({ ...shop.cashier, displayName, phone, contactConsent: true }).customerId;
/**
 * The session fields come from the owner, so a test passes only the change.
 */
const correct = (change: Omit<CorrectCustomer, keyof typeof shop.owner | 'customerId'>) =>
  shop.engine.correctCustomer({ ...shop.owner, customerId, ...change });
const consent = (change: Omit<SetContactConsent, keyof typeof shop.owner | 'customerId'>) =>
  shop.engine.setContactConsent({ ...shop.owner, customerId, ...change });

const stored = () => {
  const { display_name: name, phone } = getCustomerRow(shop.engine.db, customerId, shop.tenantId);
  return { name, phone };
};
const decisions = () =>
  shop.engine.listCustomerConsents(shop.tenantId, customerId).map(({ method }) => method);
/** The profiles that wait for the cloud. */
const sent = () => shop.engine.listPendingOutbox().map(({ payload }) => payload);

describe('a correction', () => {
  it('reaches the cloud, so that its directory does not bring the old name back', () => {
    correct({ displayName: ' Awa Diop ' });
    expect(stored()).toEqual({ name: 'Awa Diop', phone: '+221770000001' });
    expect(sent()).toMatchObject([{ customer: { customerId, displayName: 'Awa Diop' } }]);
    expect(decisions()).toEqual(['declared_at_creation']);
    // Creating the customer leaves no audit event, as the next test shows, so the first one here
    // is the correction's.
    const [event] = shop.engine.listAuditEvents(shop.tenantId);
    expect(event).toMatchObject({ action: 'customer.corrected', detail: { fields: ['displayName'] } });
  });

  it('to what is stored already does nothing', () => {
    // Both values equal the stored ones once trimmed, and an empty change falls back to them, so
    // the list of changed fields is empty and the function returns before its transaction.
    correct({ displayName: ' Awa ', phone: '+221770000001 ' });
    correct({});
    expect(sent()).toEqual([]);
    expect(decisions()).toEqual(['declared_at_creation']);
    expect(shop.engine.listAuditEvents(shop.tenantId)).toEqual([]);
  });

  it('of the number needs the consent to call it; without one the name stays too', () => {
    const change = { displayName: 'Awa Diop', phone: '+221770000002' };
    // The consent is checked before anything is written, which is why the valid new name is not
    // stored either.
    expect(() => correct(change)).toThrow(ContactConsentRequiredError);
    expect(stored()).toEqual({ name: 'Awa', phone: '+221770000001' });
    correct({ ...change, contactConsent: true });
    // A blank number is trimmed to nothing and becomes null. Removing a number needs no consent,
    // but is recorded as a decision of its own.
    correct({ phone: ' ' });
    expect(stored()).toEqual({ name: 'Awa Diop', phone: null });
    expect(decisions()).toEqual(['declared_at_creation', 'declared_at_correction', 'phone_removed']);
  });

  it('is refused without a name, without the right, and for a stranger', () => {
    expect(() => correct({ displayName: ' ' })).toThrow(new RangeError('a customer needs a name'));
    const attempt = () => shop.engine.correctCustomer({ ...shop.cashier, customerId, displayName: 'X' });
    expect(attempt).toThrow(PermissionDeniedError);
    // The helper reads this variable when called, and the hook sets it again before the next test.
    customerId = 'nobody';
    expect(() => correct({ displayName: 'X' })).toThrow(UnknownCustomerError);
  });
});

describe('the consent to be called', () => {
  it('once withdrawn takes the number away, here and in the cloud', () => {
    consent({ granted: false });
    expect(stored().phone).toBeNull();
    expect(sent()).toMatchObject([{ customer: { customerId, phone: null } }]);
    // A repeated withdrawal is not skipped: it adds a second decision and a second audit event.
    consent({ granted: false });
    expect(decisions()).toEqual(['declared_at_creation', 'withdrawn', 'withdrawn']);
    expect(shop.engine.listAuditEvents(shop.tenantId)).toMatchObject([
      { action: 'customer.consent_withdrawn', detail: { purpose: 'contact_phone' } },
      { action: 'customer.consent_withdrawn' },
    ]);
    // The blank falls back to the number on record, which the withdrawal has already set to null,
    // so there is nothing to call.
    expect(() => consent({ granted: true, phone: ' ' })).toThrow(ContactConsentRequiredError);
  });

  it('is for the number given, or else for the one on record', () => {
    consent({ granted: true });
    expect(stored().phone).toBe('+221770000001');
    consent({ granted: true, phone: ' +221770000009 ' });
    expect(stored().phone).toBe('+221770000009');
    expect(decisions()).toEqual(['declared_at_creation', 'declared_to_staff', 'declared_to_staff']);
  });
});
