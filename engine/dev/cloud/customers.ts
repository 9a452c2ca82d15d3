import { instantOfChange } from '@kavru/checkout-engine/change-instants';
import type { CustomerSnapshot } from '@kavru/checkout-engine/customers/cloud-events';
import type { Db } from '@kavru/checkout-engine/store/db';
import { type EventReaders, Refusal, type Routes, recordIn, textIn } from './calls.ts';
import { shelf } from './memory.ts';

// The directory of customers, which every till copies.

interface Customer extends CustomerSnapshot {
  /** A till that has not heard of it yet must not bring the name back. */
  isAnonymous?: true;
}

const customers = shelf<Customer>('customers');

export function getCustomer(db: Db, customerId: string): Customer {
  const customer = customers.get(db, customerId);
  if (!customer) throw new Refusal(404, 'customer_not_found');
  return customer;
}

/** The later word holds, for the profile and for the price group apart. */
function merged(held: Customer, sent: Customer): Customer {
  const profile = sent.snapshotAt >= held.snapshotAt ? sent : held;
  const { groupId = null, groupSetAt } = (sent.groupSetAt ?? '') > (held.groupSetAt ?? '') ? sent : held;
  return { ...profile, ...(groupSetAt && { groupId, groupSetAt }) };
}

export const customerEvents: EventReaders = {
  'customer.upserted': (db, payload) => {
    const customerId = textIn(recordIn(payload, 'customer'), 'customerId');
    const sent = payload.customer as CustomerSnapshot;
    const held = customers.get(db, customerId);
    if (!held?.isAnonymous) customers.put(db, customerId, held ? merged(held, sent) : sent);
  },

  'customer.anonymized': (db, payload) => {
    const told = recordIn(payload, 'customerAnonymization');
    const held = customers.get(db, textIn(told, 'customerId'));
    if (!held) return;
    const nobody = {
      displayName: textIn(told, 'pseudonym'),
      phone: null,
      creditCeiling: null,
      active: false,
    };
    // Later than whatever a till may have said of the customer meanwhile.
    const snapshotAt = instantOfChange(held.snapshotAt);
    customers.put(db, held.customerId, { ...held, ...nobody, snapshotAt, isAnonymous: true });
  },
};

export const customerRoutes: Routes = {
  'GET /v1/customers/directory': ({ db, query }) => {
    const { records, more } = customers.page(db, query.get('since'));
    return { customers: records.map((customer) => ({ ...customer, seq: String(customer.seq) })), more };
  },
};
