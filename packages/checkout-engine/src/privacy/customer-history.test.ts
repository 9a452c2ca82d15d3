/*
 * Collects SQLite's query plans while a customer's ledger is listed, their data exported and their
 * identity removed, and checks that the large history tables are searched by key rather than
 * walked through.
 */
import { queryPlansOf } from '@kavru/tests/support/query-plans';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, it } from 'vitest';
import { engineContext } from '../contexts.ts';
import { listCustomerLedger } from '../customers/credit-ledger.ts';
import { anonymizeCustomer } from './anonymisation.ts';
import { exportCustomerData } from './data-export.ts';

it("a customer's account, export and removal never read through the history of the whole shop", () => {
  const { engine, owner, tenantId } = openTestShop();
  const { customerId } = engine.createCustomer({ ...owner, displayName: 'Awa' });
  const plans = queryPlansOf(engine, (db) => {
    const ctx = { ...engineContext(engine), db };
    listCustomerLedger(db, tenantId, customerId);
    exportCustomerData(ctx, { ...owner, customerId });
    anonymizeCustomer(ctx, { ...owner, customerId });
  });
  const history = plans.filter((step) => /(customer_ledger_entry|sale|sale_draft|outbox) USING/.test(step));
  // Without this minimum the loop below would pass on an empty list, for instance if the pattern
  // no longer matched the wording of the plans.
  expect(history.length).toBeGreaterThan(6);
  for (const step of history) expect(step).toMatch(/(customer_id|aggregate_id|event_id)=\?/);
});
