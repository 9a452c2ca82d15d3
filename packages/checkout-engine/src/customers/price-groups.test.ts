/*
 * Follows a price group from its arrival from the cloud to the prices a customer gets. Groups are
 * applied in a transaction as the cloud would send them, a customer is put into one through the
 * engine, and the resulting prices are read back. The tests cover versions, archiving, malformed
 * groups and the customers who get no group prices. Shop and customer are new for each test, and
 * the customer starts in no group.
 */
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { engineContext } from '../contexts.ts';
import { withTransaction } from '../store/transaction.ts';
import { applyCustomerGroupsInTx, invalidCloudGroup } from './cloud-price-groups.ts';
import { getCustomerRow } from './customer-records.ts';
import { CustomerAnonymizedError, CustomerInactiveError } from './errors.ts';
import { groupPricingCustomer, priceGroupOf, UnknownCustomerGroupError } from './price-groups.ts';

/**
 * The letters matter: in upper case the id is a different text, which shows whether it is brought
 * back to one form.
 */
const GROUP_ID = 'abcdef00-0000-4000-8000-000000000001';

/**
 * Deliberately untidy: the id is in upper case, the name has blanks around it and the amounts lack
 * decimals. Storing it gives 'Grossistes', '5.50' and '9.00'.
 */
const group = (change: Record<string, unknown> = {}) => ({
  groupId: GROUP_ID.toUpperCase(),
  version: 1,
  status: 'active',
  name: ' Grossistes ',
  percentOff: '5.5',
  prices: [{ productId: 'tea', unitPrice: '9' }],
  ...change,
});

let shop: TestShop;
let customerId: string;
beforeEach(() => {
  shop = openTestShop();
  customerId = shop.engine.createCustomer({ ...shop.cashier, displayName: 'Awa' }).customerId;
});

/**
 * Gives the number of groups that were taken, so 0 means that what came was already known.
 */
const receive = (...groups: unknown[]) => {
  const { db, engine, tenantId, device } = shop;
  const { audit } = engineContext(engine);
  return withTransaction(db, () => applyCustomerGroupsInTx(db, tenantId, device.deviceId, groups, audit));
};
/**
 * The owner makes the change; a null group takes the customer out.
 */
const join = (groupId: string | null) => shop.engine.setCustomerGroup({ ...shop.owner, customerId, groupId });
const prices = () => priceGroupOf(shop.engine.db, shop.tenantId, customerId);

describe('a price group from the cloud', () => {
  it('is replaced whole by a newer version only', () => {
    const { engine, tenantId } = shop;
    expect(receive(group())).toBe(1);
    // The same version with another name is passed over, and the name listed below is still the
    // first one.
    expect(receive(group({ name: 'Same' }))).toBe(0);
    expect(engine.listCustomerGroups(tenantId)).toMatchObject([
      {
        groupId: GROUP_ID,
        name: 'Grossistes',
        percentOff: '5.50',
        prices: [{ productId: 'tea', unitPrice: '9.00' }],
      },
    ]);
    // Version 2 carries no discount and no prices, and nothing of version 1 shines through: the
    // group is replaced, not merged.
    expect(receive(group({ version: 2, percentOff: null, prices: [], status: 'archived' }))).toBe(1);
    expect(engine.listCustomerGroups(tenantId)).toEqual([]);
    expect(engine.listCustomerGroups(tenantId, { includeArchived: true })).toMatchObject([
      { percentOff: null, prices: [], active: false, updatedBy: 'cloud' },
    ]);
    // Newest first. `prices` is only a count here, and `previous` names what was replaced, or is
    // null for a group seen for the first time.
    expect(engine.listAuditEvents(tenantId)).toMatchObject([
      { detail: { version: 2, previous: { name: 'Grossistes', version: 1 }, prices: 0 } },
      { detail: { version: 1, previous: null, prices: 1, by: 'cloud' } },
    ]);
  });

  it('brings prices that a till without decimals can sell at', () => {
    // This currency has no decimals, so the till can only ask for whole amounts.
    insertRow(shop.db, 'locale_setting', { tenant_id: shop.tenantId, currency: 'XOF' });
    const [tea, rice] = [
      { productId: 'tea', unitPrice: '500.00' },
      { productId: 'rice', unitPrice: '499.50' },
    ];
    receive(group({ prices: [tea, rice] }));
    join(GROUP_ID);
    // 499.50 is rounded up to 500 and 500.00 just loses its decimals. Rice comes first although
    // tea was sent first.
    expect([...prices()!.prices]).toEqual([
      ['rice', '500'],
      ['tea', '500'],
    ]);
  });

  it('is taken with all the others or not at all', () => {
    // The id holds a single 1, its last digit, so this is a second group and not a new version of
    // the first. The empty name makes it malformed.
    const other = { ...group(), groupId: GROUP_ID.replace('1', '2'), name: '' };
    expect(() => receive(group(), other)).toThrow(`malformed customer group "${other.groupId}" (name)`);
    // Three decimals are refused even though 499.50 is rounded for a till without decimals: a
    // price may have two at most.
    expect(() => receive(group({ prices: [{ productId: 'tea', unitPrice: '9.005' }] }))).toThrow('(prices)');
    // The first group was valid by itself, yet the malformed one beside it kept it out as well.
    expect(shop.engine.listCustomerGroups(shop.tenantId)).toEqual([]);
  });

  // The numbered ids keep the products distinct, so that a long list fails for its length and not
  // for a duplicate.
  const manyPrices = (count: number) =>
    Array.from({ length: count }, (_, i) => ({ productId: `p${i}`, unitPrice: '1' }));
  // The first column is the reason given, null for a group that is accepted. Cases sit on both
  // sides of a limit: 5000 prices pass and 5001 do not, 99.99 percent passes and 100 does not. A
  // missing discount is malformed, whereas an explicit null means that there is none.
  it.each<[string | null, unknown]>([
    [null, group({ percentOff: '99.99', prices: manyPrices(5000) })],
    ['not an object', null],
    ['groupId', group({ groupId: 'vip' })],
    ['version', group({ version: 0 })],
    ['status', group({ status: 'deleted' })],
    ['name', group({ name: 'x'.repeat(81) })],
    ['percentOff', group({ percentOff: '0.00' })],
    ['percentOff', group({ percentOff: '100' })],
    ['percentOff', group({ percentOff: undefined })],
    ['prices', group({ prices: manyPrices(5001) })],
    ['prices', group({ prices: [{ productId: '', unitPrice: '1' }] })],
    ['prices (duplicate product)', group({ prices: [...manyPrices(1), ...manyPrices(1)] })],
  ])('counts as malformed in its %s', (reason, received) => {
    expect(invalidCloudGroup(received)).toBe(reason);
  });
});

describe('a customer in a price group', () => {
  it('pays its prices until the group is archived', () => {
    receive(group());
    // Having the group on the till is not enough: the customer has not joined it yet.
    expect(prices()).toBeNull();
    expect(join(GROUP_ID.toUpperCase())).toEqual({ customerId, groupId: GROUP_ID });
    expect(prices()).toMatchObject({ groupId: GROUP_ID, percentOff: '5.50', customerId });
    expect(prices()!.prices.get('tea')).toBe('9.00');

    receive(group({ version: 2, status: 'archived' }));
    expect(prices()).toBeNull();
    // Archiving stops the prices but leaves the membership on the customer's row, and leaving the
    // group is still possible afterwards.
    expect(getCustomerRow(shop.engine.db, customerId, shop.tenantId).group_id).toBe(GROUP_ID);
    expect(join(null)).toEqual({ customerId, groupId: null });
  });

  it('is told to the cloud only when something changed', () => {
    const { engine, tenantId } = shop;
    receive(group());
    join(GROUP_ID);
    // Counted after the first join, so that repeating it can be seen to queue nothing.
    const events = engine.countPendingOutbox();
    join(GROUP_ID);
    expect(engine.countPendingOutbox()).toBe(events);
    expect(engine.listPendingOutbox().at(-1)!.payload).toMatchObject({ customer: { groupId: GROUP_ID } });
    expect(engine.listAuditEvents(tenantId, { limit: 1 })).toMatchObject([
      { action: 'customer.group_set', detail: { from: null, to: GROUP_ID } },
    ]);
  });

  it('is refused for an archived group, also to who is in it, and for a person without identity', () => {
    receive(group());
    join(GROUP_ID);
    receive(group({ version: 2, status: 'archived' }));
    // Asking again for the group one is already in is refused too once it is archived. The message
    // repeats the id as it was typed, not in its stored form.
    expect(() => join(GROUP_ID.toUpperCase())).toThrow(
      new UnknownCustomerGroupError(
        `customer group ${GROUP_ID.toUpperCase()} is not on this till (or archived)`,
      ),
    );
    // Both marks are set because the two calls look at different ones: changing the group fails on
    // the removed identity, asking for prices on the inactive customer.
    shop.db.run("UPDATE customer SET anonymized_at = '2026-01-01', active = 0");
    expect(() => join(null)).toThrow(CustomerAnonymizedError);
    expect(prices).toThrow(CustomerInactiveError);
  });

  it('prices no café ticket', () => {
    const { engine, db, tenantId } = shop;
    // The customer is in no group here, so the answer only says whose prices to look up. An
    // unknown customer gives null instead of an error.
    expect(groupPricingCustomer(engine.db, tenantId, customerId)).toBe(customerId);
    expect(groupPricingCustomer(engine.db, tenantId, 'nobody')).toBeNull();
    // With the café setting enabled for the shop, the same customer no longer counts for group
    // prices.
    db.run("INSERT INTO cafe_setting (tenant_id, enabled, updated_at) VALUES (?, 1, '')", tenantId);
    expect(groupPricingCustomer(engine.db, tenantId, customerId)).toBeNull();
  });
});
