import type { SaleLineRequest } from '@kavru/checkout-engine/basket/requests';
import { addProduct, addTax, of } from './catalogue.ts';
import { openSellingShop } from './selling-shop.ts';

/**
 * A café with a small menu. Coffee (10) needs a size and may take one extra; the breakfast (25) is coffee or juice
 * (18, 3 more) with a cake (20). Beans are weighed, and the price of a mug is without tax.
 */
export function openBreakfastCafe(currency = 'MAD') {
  const shop = openSellingShop({ coffee: '10', juice: '18', cake: '20' }, currency);
  const { engine, owner } = shop;
  addTax(shop, 'plus20', '20', false);
  addProduct(shop, 'beans', { unitPrice: '90', unit: 'kg' });
  addProduct(shop, 'mug', { unitPrice: '40', tax_category_id: 'plus20' });
  engine.setCafeSetting({ ...owner, enabled: true });

  const group = (nameFr: string, minChoices: number, options: { nameFr: string; priceDelta: string }[]) =>
    engine.saveModifierGroup({ ...owner, group: { nameFr, minChoices, maxChoices: 1, options } });
  const sizes = group('Taille', 1, [
    { nameFr: 'Petit', priceDelta: '0' },
    { nameFr: 'Grand', priceDelta: '4' },
  ]);
  const extraShot = { nameFr: 'Dose', priceDelta: '2', maxQuantity: 3, station: 'bar' };
  const extras = group('Extras', 0, [extraShot, { nameFr: 'Offert', priceDelta: '-12' }]);
  engine.saveCafeProductSettings({
    ...owner,
    productId: 'coffee',
    groupIds: [sizes.groupId, extras.groupId],
  });

  const breakfast = engine.saveCombo({
    ...owner,
    combo: {
      nameFr: 'Matin',
      price: '25',
      slots: [
        { nameFr: 'Boisson', choices: [{ productId: 'coffee' }, { productId: 'juice', upcharge: '3' }] },
        { nameFr: 'Douceur', choices: [{ productId: 'cake' }] },
      ],
    },
  });

  const options = [...sizes.options, ...extras.options];
  /** An option by its name, as a line chooses it. */
  const option = (nameFr: string, quantity?: number) => ({
    optionId: options.find((known) => known.nameFr === nameFr)?.optionId ?? nameFr,
    ...(quantity !== undefined && { quantity }),
  });
  /** A line that fills the slot at this place of one breakfast. */
  const inSlot = (place: number, productId: string, quantity = '1', more: Partial<SaleLineRequest> = {}) => {
    const slotId = breakfast.slots[place]?.slotId ?? 'gone';
    return of(productId, quantity, {
      combo: { comboId: breakfast.comboId, instanceId: 'i1', slotId },
      ...more,
    });
  };
  return { ...shop, sizes, extras, breakfast, option, inSlot };
}
