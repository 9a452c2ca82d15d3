/*
 * Checks how customers and suppliers are stored, listed and looked up, and that the balance shown
 * for a customer follows from their ledger entries. Most tests go through the engine of a fresh
 * shop and then read the tables, the outbox or the row lookups. Some rows are inserted or changed
 * directly, to reach states that the calls used here do not produce, such as amounts of mixed
 * scale. One test works on a database file of its own, because it has to open that file a second
 * time.
 */
import { openTestDatabase } from '@kavru/tests/support/database';
import { countRows, insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { TenantIsolationError } from '../errors.ts';
import { openDatabase } from '../store/open-database.ts';
import { getCustomerBalanceInternal } from './credit-ledger.ts';
import { getActiveCustomerRow, getCustomerRow } from './customer-records.ts';
import { ContactConsentRequiredError, CustomerInactiveError, UnknownCustomerError } from './errors.ts';
import { getSupplierRow } from './supplier-records.ts';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
});

const consentMethods = () => shop.db.all<{ method: string }>('SELECT method FROM customer_consent');

describe('a new customer', () => {
  it('is kept with the consent for their phone number and sent to the cloud', () => {
    const { engine, cashier, tenantId } = shop;
    // The phone number is trimmed before it is stored, while the name is kept exactly as typed,
    // blanks included.
    const params = { ...cashier, displayName: ' Awa ', phone: ' 0612 ', contactConsent: true };
    const customer = engine.createCustomer(params);
    expect(customer).toMatchObject({
      displayName: ' Awa ',
      phone: '0612',
      creditCeiling: null,
      active: true,
    });
    expect(consentMethods()).toEqual([{ method: 'declared_at_creation' }]);
    // The array must match in length too, so creation queues exactly one event.
    expect(engine.listPendingOutbox()).toMatchObject([
      { eventType: 'customer.upserted', payload: { customer: { displayName: ' Awa ', phone: '0612' } } },
    ]);
    expect(engine.listAuditEvents(tenantId)).toEqual([]);
    // Nothing is matched by name or phone: the same request sent twice makes two customers.
    expect(engine.createCustomer(params).customerId).not.toBe(customer.customerId);
  });

  it('has no phone number without consent', () => {
    const { engine, cashier } = shop;
    // A consent that is left out counts as refused; only an explicit true lets a number through.
    expect(() => engine.createCustomer({ ...cashier, displayName: 'Awa', phone: '0612' })).toThrow(
      ContactConsentRequiredError,
    );
    // Consent is checked before the transaction begins, so neither a customer nor an event is left
    // behind.
    expect([countRows(shop.db, 'customer'), countRows(shop.db, 'outbox')]).toEqual([0, 0]);
    // A number of blanks trims to nothing and becomes null, which needs no consent and records
    // none.
    expect(engine.createCustomer({ ...cashier, displayName: 'Awa', phone: '  ' }).phone).toBeNull();
    expect(consentMethods()).toEqual([]);
  });
});

it('customers are listed with what they owe', () => {
  const { engine, db, tenantId, cashier } = shop;
  for (const displayName of ['amal', 'Zineb', 'Élise']) engine.createCustomer({ ...cashier, displayName });
  // Names sort by character code: 'Z' comes before 'a', and 'É' after both. Index 1 is therefore
  // amal.
  const customerId = engine.listCustomers(tenantId)[1]!.customerId;
  const entry = { tenant_id: tenantId, customer_id: customerId };
  insertRow(db, 'customer_ledger_entry', { ...entry, kind: 'credit_sale', amount: '10.05' });
  // Written while the shop's money had no decimals.
  insertRow(db, 'customer_ledger_entry', { ...entry, kind: 'repayment', amount: '12' });
  // 10.05 − 12 is −1.95. The balance is kept in thousandths, 10050 − 12000 = −1950, so amounts
  // written with different decimals add up before the result is brought to the shop's scale.
  expect(engine.listCustomers(tenantId).map((customer) => [customer.displayName, customer.balance])).toEqual([
    ['Zineb', '0.00'],
    ['amal', '-1.95'],
    ['Élise', '0.00'],
  ]);
  expect(engine.getCustomerBalance(tenantId, customerId)).toBe('-1.95');
  // Without a balance row the sum counts as zero, so an unknown customer gives no error here.
  expect(engine.getCustomerBalance(tenantId, 'nobody')).toBe('0.00');
});

it('what customers owe is right in a file that other software wrote', () => {
  const { db, path } = openTestDatabase();
  insertRow(db, 'customer', { customer_id: 'awa' });
  const owe = (amount: string) =>
    insertRow(db, 'customer_ledger_entry', { customer_id: 'awa', kind: 'credit_sale', amount });
  owe('10.00');
  // This trigger carries new entries into the stored balance. Once it is gone the balance stays at
  // 10.00 while the entries add up to 15.50, and opening the file again has to bring the two
  // together.
  db.exec('DROP TRIGGER trg_customer_ledger_balance');
  owe('5.50');
  const reopened = openDatabase(path);
  // The insert above named no tenant, so the one it was given is read back for the lookup.
  const [customer] = reopened.all<{ tenant_id: string }>('SELECT tenant_id FROM customer');
  expect(getCustomerBalanceInternal(reopened, customer!.tenant_id, 'awa').toString()).toBe('15.50');
  reopened.close();
});

it('a customer is only found in their own shop, and buys only while active', () => {
  const { engine, db, tenantId, cashier } = shop;
  const { customerId } = engine.createCustomer({ ...cashier, displayName: 'Awa' });
  // The lookup goes by id alone and compares the tenant afterwards, which is why an unknown id and
  // another shop's customer fail with different errors.
  expect(() => getCustomerRow(engine.db, 'nobody', tenantId)).toThrow(UnknownCustomerError);
  expect(() => getCustomerRow(engine.db, customerId, 'other')).toThrow(TenantIsolationError);
  db.run('UPDATE customer SET active = 0');
  // An inactive customer can still be read, as their history needs; only the lookup for a purchase
  // refuses them.
  expect(getCustomerRow(engine.db, customerId, tenantId).display_name).toBe('Awa');
  expect(() => getActiveCustomerRow(db, customerId, tenantId)).toThrow(CustomerInactiveError);
});

it('suppliers are kept by name', () => {
  const { engine, tenantId, cashier } = shop;
  // Moulin is created first and listed second, so the order comes from the name. Unlike a
  // customer's, a supplier's phone number is accepted without a consent flag.
  const { supplierId } = engine.createSupplier({ ...cashier, displayName: 'Moulin', phone: '0522' });
  engine.createSupplier({ ...cashier, displayName: 'Laiterie' });
  expect(engine.listSuppliers(tenantId)).toMatchObject([
    { displayName: 'Laiterie', phone: null },
    { displayName: 'Moulin', phone: '0522', active: true },
  ]);
  expect(() => getSupplierRow(engine.db, supplierId, 'other')).toThrow(TenantIsolationError);
});
