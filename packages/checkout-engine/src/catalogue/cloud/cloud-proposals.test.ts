import { addTax, editProduct } from '@kavru/tests/support/catalogue';
import { openTestShop, type TestShop } from '@kavru/tests/support/shop';
import { beforeEach, describe, expect, it } from 'vitest';
import { withTransaction } from '../../store/transaction.ts';
import type { SetProduct } from '../product-editor.ts';

let shop: TestShop;
beforeEach(() => {
  shop = openTestShop();
  addTax(shop, 'vat20', '20', true);
});

const edit = (sku: string, more?: Partial<SetProduct>) => editProduct(shop, sku, more);
const proposals = (limit?: number) => shop.engine.listCatalogueProposals(shop.tenantId, limit).proposals;

describe('a product changed on the till', () => {
  it('is proposed once with everything the cloud must know', () => {
    const productId = edit('B', { extraBarcodes: ['613', '612'], categoryName: 'Thés' });
    edit('A');
    // This outlet's price is the cloud's own and never becomes the base price.
    shop.engine.applyOutletOverrides(shop.tenantId, shop.device.deviceId, [
      { productId, outletId: shop.device.outletId, version: 1, listed: true, unitPrice: '7' },
    ]);
    const { proposals: listed, taxCategories } = shop.engine.listCatalogueProposals(shop.tenantId);
    expect(listed.map((proposal) => proposal.product.sku)).toEqual(['B', 'A']);
    expect(listed[0]).toEqual({
      productId,
      rev: 1,
      baseVersion: 0,
      product: {
        sku: 'B',
        nameFr: 'B',
        nameAr: null,
        unit: 'piece',
        unitPrice: '10.00',
        taxCategoryName: 'vat20',
        barcode: null,
        cartonSize: null,
        reorderThreshold: null,
        costBasis: null,
        active: true,
        categoryName: 'Thés',
        extraBarcodes: ['612', '613'],
        scaleCode: null,
        imageHash: null,
        brand: null,
        unitLabel: null,
      },
    });
    expect(taxCategories).toMatchObject([{ name: 'vat20', ratePercent: '20' }]);
    edit('B');
    expect(proposals()[0]).toMatchObject({ productId, rev: 2 });
  });

  it('stays proposed when it was changed again before the cloud ruled', () => {
    const productId = edit('A', { serialTracking: 'imei' });
    edit('A', { nameFr: 'Téléphone', active: false });
    shop.engine.acknowledgeCatalogueProposal(productId, 1, 5);
    expect(proposals()).toMatchObject([
      { rev: 2, baseVersion: 5, product: { serialTracking: 'imei', warrantyMonths: null, active: false } },
    ]);

    shop.engine.acknowledgeCatalogueProposal(productId, 2, null);
    shop.engine.acknowledgeCatalogueProposal(productId, 1, null);
    shop.engine.acknowledgeCatalogueProposal('unknown', 1, 1);
    expect(proposals()).toEqual([]);
    edit('A');
    expect(proposals()).toMatchObject([{ rev: 3, baseVersion: 5 }]);
    expect(proposals()[0]?.product).not.toHaveProperty('serialTracking');
  });

  it('waits for its turn when there are many', () => {
    const productId = edit('A');
    const first = { ...shop.engine.getProduct(productId, shop.tenantId), extraBarcodes: [] };
    withTransaction(shop.db, () => {
      for (let n = 0; n < 500; n++) {
        shop.engine.upsertProduct({ ...first, productId: `p${n}`, sku: `p${n}` });
      }
    });
    expect([0, 1000, undefined].map((limit) => proposals(limit).length)).toEqual([1, 500, 200]);
  });
});
