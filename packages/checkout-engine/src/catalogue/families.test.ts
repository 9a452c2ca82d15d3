import { addProduct } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { openTestShop } from '@kavru/tests/support/shop';
import { expect, test } from 'vitest';

function openShirtShop() {
  const shop = openTestShop();
  const { engine, owner } = shop;
  for (const id of ['red', 'blue', 'sock']) addProduct(shop, id, { unitPrice: '10.00' });
  const save = (attributeNames: string[], familyId: string | null = null) =>
    engine.saveFamily({ ...owner, familyId, nameFr: ' Chemise ', attributeNames });
  const assign = (productId: string, familyId: string | null, attributes?: Record<string, string>) =>
    engine.assignVariant({ ...owner, productId, familyId, attributes });
  return { ...shop, save, assign };
}

test('a family keeps 1 to 3 attributes, and none that its variants need is lost', () => {
  const { save, assign } = openShirtShop();
  const family = save(['Taille', ' Taille ', '']);
  expect(family).toMatchObject({ nameFr: 'Chemise', attributeNames: ['Taille'], variants: [] });
  expect(() => save(['a', 'b', 'c', 'd'])).toThrow('a family needs 1 to 3 variant attributes');
  expect(save(['Couleur'], family.familyId).attributeNames).toEqual(['Couleur']);

  assign('red', family.familyId, { Couleur: 'Rouge' });
  expect(() => save(['Colour'], family.familyId)).toThrow(
    'attribute(s) Couleur are used by variants and cannot be removed',
  );
  expect(save(['constructor', 'Couleur'], family.familyId).variants).toMatchObject([
    { productId: 'red', unitPrice: '10.00', active: true, attributes: { Couleur: 'Rouge' } },
  ]);
  expect(() => assign('blue', family.familyId, { Couleur: 'Bleu' })).toThrow(
    'a value for "constructor" is required',
  );
  expect(() => save(['Taille'], 'nowhere')).toThrow('unknown family nowhere');
});

test('two variants are never the same', () => {
  const { engine, tenantId, save, assign } = openShirtShop();
  const { familyId } = save(['Taille', 'Couleur']);
  const red = { Couleur: 'Écarlate', Taille: 'M', Col: 'V' };
  expect(assign('red', familyId, red).variantAttributes).toEqual({ Taille: 'M', Couleur: 'Écarlate' });
  expect(() => assign('blue', familyId, { Taille: 'm ', Couleur: 'écarlate' })).toThrow(
    'another variant of this family already has Taille m, Couleur écarlate',
  );
  expect(assign('red', familyId, red).familyId).toBe(familyId);
  expect(assign('red', null)).toMatchObject({ familyId: null, variantAttributes: null });
  expect(engine.listFamilies(tenantId)[0]?.variants).toEqual([]);
});

test('sales are added up by family, less what came back in the period', async () => {
  const { engine, db, tenantId, save, assign } = openShirtShop();
  const { familyId } = save(['Couleur']);
  assign('red', familyId, { Couleur: 'Rouge' });
  assign('blue', familyId, { Couleur: 'Bleu' });
  const sell = (id: string, day: string, product: string, quantity: string, total: string) => {
    insertRow(db, 'sale', { sale_id: id, checkout_id: id, tenant_id: tenantId, business_date: day });
    insertRow(db, 'sale_line', {
      line_id: id,
      sale_id: id,
      product_id: product,
      quantity,
      line_total: total,
    });
  };
  sell('1', '2026-01-01', 'red', '9', '90.00');
  sell('2', '2026-01-02', 'red', '2', '10.00');
  sell('3', '2026-01-03', 'blue', '1', '7.50');
  sell('4', '2026-01-03', 'sock', '1.5', '20.00');
  insertRow(db, 'return', {
    return_id: 'r',
    original_sale_id: '1',
    tenant_id: tenantId,
    business_date: '2026-01-02',
  });
  insertRow(db, 'return_line', {
    return_id: 'r',
    original_line_id: '1',
    product_id: 'red',
    quantity: '1',
    line_total: '5.00',
  });
  expect(await engine.salesByFamily({ tenantId, from: '2026-01-02', to: '2026-01-03' })).toEqual([
    { familyId: null, productId: 'sock', nameFr: 'sock', quantity: '1.500', total: '20.00', variants: 1 },
    { familyId, productId: null, nameFr: 'Chemise', quantity: '2.000', total: '12.50', variants: 2 },
  ]);
});
