/*
 * Names the records of customers, their ledger, the privacy policy and suppliers, derived from the
 * route answers so that they follow the route table.
 */
import type { Answer, Item } from '../routes.ts';

export type CustomerWithBalance = Item<Answer<'GET /api/customers'>>;
export type CustomerGroup = Item<Answer<'GET /api/customer-groups'>['groups']>;

export type LedgerEntry = Item<Answer<'GET /api/customers/:customerId/ledger'>['entries']>;
/**
 * Null and undefined are taken out, so an entry's own method may need a check first.
 */
export type RepaymentMethod = NonNullable<LedgerEntry['paymentMethod']>;
export type StatementAnswer = Answer<'GET /api/customers/:customerId/statement'>;
export type CustomerStatement = StatementAnswer['statement'];

export type PrivacyPolicy = Answer<'GET /api/privacy/policy'>;
export type Supplier = Item<Answer<'GET /api/suppliers'>>;
