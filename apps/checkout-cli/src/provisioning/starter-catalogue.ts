import type { CheckoutEngine } from '@kavru/checkout-engine/checkout-engine';
import { countryPack } from '@kavru/domain/country-packs';
import { newId } from '@kavru/domain/ids-and-hashes';

/** From when the first tax categories of a shop count. */
export const FIRST_TAX_DATE = '2026-01-01';

const PLACEHOLDER_TAX = {
  name: 'Synthétique 20% (fixture de test, pas un taux réel)',
  ratePercent: '20',
  inclusive: true,
  effectiveFrom: FIRST_TAX_DATE,
};

export const SAMPLE_PRODUCTS = [
  {
    sku: 'TOMATE-KG',
    barcode: '6111234500019',
    nameFr: 'Tomates',
    nameAr: 'طماطم',
    unit: 'kg',
    unitPrice: '24.00',
    cartonSize: null,
    reorderThreshold: '10',
    costBasis: '18.00',
  },
  {
    sku: 'EAU-1.5L',
    barcode: '6111234500026',
    nameFr: 'Eau minérale 1.5L',
    nameAr: 'ماء معدني 1.5ل',
    unit: 'piece',
    unitPrice: '6.00',
    cartonSize: 6,
    reorderThreshold: null,
    costBasis: null,
  },
  {
    sku: 'PAIN',
    barcode: '6111234500033',
    nameFr: 'Pain',
    nameAr: 'خبز',
    unit: 'piece',
    unitPrice: '1.50',
    cartonSize: null,
    reorderThreshold: null,
    costBasis: null,
  },
] as const;

/** Something to sell on the first day, to be replaced by the shop's own taxes and products. */
export function createSampleCatalogue(engine: CheckoutEngine, tenantId: string, taxCategoryId: string): void {
  engine.upsertTaxCategory({ taxCategoryId, tenantId, ...PLACEHOLDER_TAX });
  for (const product of SAMPLE_PRODUCTS) {
    engine.upsertProduct({ productId: newId(), tenantId, taxCategoryId, active: true, ...product });
  }
}

/** One category for each VAT rate of the country. The usual rate comes first and takes the given id. */
export function createCountryTaxes(
  engine: CheckoutEngine,
  tenantId: string,
  country: string,
  firstTaxCategoryId: string,
): void {
  const { vatRates, defaultVatRate } = countryPack(country);
  for (const ratePercent of new Set([defaultVatRate, ...vatRates])) {
    engine.upsertTaxCategory({
      taxCategoryId: ratePercent === defaultVatRate ? firstTaxCategoryId : newId(),
      tenantId,
      name: `TVA ${ratePercent} %`,
      ratePercent,
      inclusive: true,
      effectiveFrom: FIRST_TAX_DATE,
    });
  }
}
