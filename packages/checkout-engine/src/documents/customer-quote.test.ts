import { of } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { addCustomer, openSellingShop } from '@kavru/tests/support/selling-shop';
import { expect, it } from 'vitest';
import { engineContext } from '../contexts.ts';
import { getCustomerRow } from '../customers/customer-records.ts';
import { UnknownCustomerError } from '../customers/errors.ts';
import { DiscountReasonRequiredError } from '../sales/errors.ts';
import { quoteForCustomer } from './customer-quote.ts';

it("a written quote has the customer's prices and asks for the same reasons as a sale", () => {
  const shop = openSellingShop({ coat: '50.00' });
  const { engine, db, tenantId, device, owner } = shop;
  insertRow(db, 'customer_group', { group_id: 'pro', tenant_id: tenantId, name: 'Pro', active: 1 });
  insertRow(db, 'customer_group_price', { group_id: 'pro', product_id: 'coat', unit_price: '45.00' });
  addCustomer(shop, 'ben', { group_id: 'pro' });
  const quote = (line = of('coat', '2')) =>
    quoteForCustomer(engineContext(engine), {
      tenantId,
      deviceId: device.deviceId,
      staffId: owner.staffId,
      customerId: 'ben',
      lines: [line],
      basketDiscount: null,
    });

  expect(quote()).toMatchObject({ total: '90.00', priceGroup: { name: 'Pro' } });
  expect(() => quote(of('coat', '1', { discount: { kind: 'amount', value: '1' } }))).toThrow(
    DiscountReasonRequiredError,
  );
  expect(() => getCustomerRow(engine.db, 'nobody', tenantId)).toThrow(UnknownCustomerError);
  insertRow(db, 'cafe_setting', { tenant_id: tenantId, enabled: 1 });
  expect(quote().total).toBe('100.00');
});
