import { expect, test, vi } from 'vitest';
import type { TaxCategory } from '../../api/records/catalogue.ts';
import type { BasketLine } from '../../basket/basket.ts';
import { basketDisplayState } from '../../customer-display/link/selling-states.ts';
import { letTimePass, testScreen } from '../../testing/screen.ts';
import type { KdsApiClient } from '../hub/hub-client.ts';
import { KdsApiError } from '../hub/hub-error.ts';
import { CustomerTablet } from './customer-tablet.tsx';
import { createTabletLink } from './tablet-link.ts';

const screen = testScreen();
const AWAY = new KdsApiError(0, 'network');

async function openTablet(state: object | null, context: object) {
  vi.useFakeTimers();
  const customer = vi.fn(
    async (rev: number | null): Promise<object> =>
      rev === 7 ? { rev, unchanged: true } : { rev: 7, state, context },
  );
  await screen.draw(
    <CustomerTablet
      api={{ customer } as unknown as KdsApiClient}
      searching={false}
      languages={['fr', 'en']}
    />,
  );
  await letTimePass(0);
  return customer;
}

test("the thanks are in the shop's currency, end by themselves and do not come back", async () => {
  const paid = { phase: 'paid', total: '1500', change: '0.00', method: 'barter' };
  const customer = await openTablet(paid, { storeName: 'Chez Awa', currency: 'XOF' });
  expect(screen.text()).toMatch(/Total paid1\s500 F CFAMonnaie rendue Change0 F CFA/);
  await letTimePass(12_000);
  customer.mockRejectedValueOnce(AWAY);
  await letTimePass(3000);
  expect(screen.text()).toMatch(/Chez Awa.*Bienvenue · Welcome/);
});

test.each([
  [true, 'Prix toutes taxes comprises'],
  [false, 'Total toutes taxes comprises'],
])('with prices that include tax: %s, it says "%s"', async (inclusive, words) => {
  const basket = [{ key: 'tea', quantity: '1', product: { nameFr: 'Thé', taxCategoryId: 'vat' } }];
  const taxCategories = [{ taxCategoryId: 'vat', inclusive }] as TaxCategory[];
  const state = basketDisplayState(
    basket as BasketLine[],
    { quote: null, priced: () => undefined },
    { paying: false, method: null, taxCategories },
  );
  await openTablet(state, {});
  expect(screen.text()).toContain(words);
});

test('the corner tells of a display that is off and of a till that is away, and a revoked tablet stops asking', async () => {
  const customer = await openTablet(null, { storeName: 'Chez Awa' });
  customer.mockResolvedValueOnce({ off: true });
  await letTimePass(1000);
  expect(screen.text()).toMatch(/Chez Awa.*Écran client désactivé sur la caisse · Customer screen/);
  await letTimePass(1000);
  expect(customer).toHaveBeenLastCalledWith(null);

  customer.mockRejectedValue(AWAY);
  await letTimePass(10_000);
  expect(screen.text()).not.toContain('Caisse injoignable');
  await letTimePass(1000);
  expect(screen.text()).toContain('Caisse injoignable');
  customer.mockReset().mockRejectedValue(new KdsApiError(401, 'screen_unauthorized'));
  await letTimePass(5000);
  expect(customer).toHaveBeenCalledOnce();
});

test("only a product's picture is asked for, and only once", async () => {
  const customerImage = vi.fn().mockRejectedValue(AWAY);
  const { resolveImage } = createTabletLink({ customer: vi.fn(), customerImage });
  for (const url of [
    '/api/products/tea/image?v=1',
    '/api/products/tea/image?v=1',
    'http://elsewhere/x.png',
  ]) {
    expect(await resolveImage(url)).toBeNull();
  }
  expect(customerImage.mock.calls).toEqual([['tea']]);
});
