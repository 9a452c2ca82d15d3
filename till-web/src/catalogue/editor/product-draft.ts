/*
 * Converts a product into the text that a form edits, and back into what a save sends.
 * `productDraft` fills the fields, `productProblem` judges them, and `productEdit` builds the
 * request from a draft that has passed. `productAfterSave` then lays the till's answer over the
 * listed product. The functions share no state, but the check has to come before the edit, which
 * converts without checking again.
 */
import { WARRANTY_MONTHS_MAX } from '@kavru/domain/input-limits';
import { COST_SCALE, QUANTITY_SCALE } from '@kavru/domain/scales';
import type { ProductEdit } from '../../api/calls/catalogue-api.ts';
import type { Product, ProductUnit, TaxCategory } from '../../api/records/catalogue.ts';
import type { Answer } from '../../api/routes.ts';
import { trimDecimal } from '../../format/exact-numbers.ts';
import { decimalForField, decimalToSend, isDecimalInput } from '../../format/money.ts';
import { translate } from '../../language/translate.ts';
import { TYPED_COST_SCALE } from '../../stock/entries/stock-entries.ts';

/** `undefined` leaves the stored photo, `null` removes it, and a data address is the new one. */
export type PhotoChange = string | null | undefined;

/**
 * Follows from the object that `productDraft` returns. The casts there widen `unit`,
 * `serialTracking` and `photo` to what the form may put in later.
 */
export type ProductDraft = ReturnType<typeof productDraft>;

/**
 * Without a product it gives the blank form. `usualRate` has to come without trailing zeros,
 * because only the category's rate is trimmed before the two are compared.
 */
export function productDraft(
  product: Product | undefined,
  taxCategories: readonly TaxCategory[],
  usualRate: string,
) {
  // The product's own category wins, then the usual rate: `20.00` is trimmed to `20` and matches
  // `20`. With no categories at all the name stays empty, which `productProblem` refuses.
  const tax =
    taxCategories.find((one) => one.taxCategoryId === product?.taxCategoryId) ??
    // The first by name may be the one without tax.
    taxCategories.find((one) => trimDecimal(one.ratePercent) === usualRate) ??
    taxCategories[0];
  // The base price goes before `unitPrice`, which may be the outlet's own: with 500 and 450 the
  // field shows 500, so a save does not turn 450 into the base. A warranty or carton of 0 shows as
  // empty. `storedCost` starts equal to `costBasis` and keeps the loaded text for `costScale`.
  return {
    sku: product?.sku ?? '',
    nameFr: product?.nameFr ?? '',
    nameAr: product?.nameAr ?? '',
    unit: (product?.unit ?? 'piece') as ProductUnit,
    unitPrice: decimalForField(product?.basePrice ?? product?.unitPrice),
    taxCategoryName: tax?.name ?? '',
    categoryName: product?.categoryName ?? '',
    brand: product?.brand ?? '',
    unitLabel: product?.unitLabel ?? '',
    serialTracking: (product?.serialTracking ?? '') as string,
    warrantyMonths: String(product?.warrantyMonths || ''),
    barcode: product?.barcode ?? '',
    extraBarcodes: product?.extraBarcodes.join('\n') ?? '',
    scaleCode: product?.scaleCode ?? '',
    costBasis: decimalForField(product?.costBasis),
    storedCost: decimalForField(product?.costBasis),
    cartonSize: String(product?.cartonSize || ''),
    reorderThreshold: decimalForField(product?.reorderThreshold),
    archived: product?.active === false,
    photo: undefined as PhotoChange,
  };
}

/** The first thing that keeps the form from being sent. */
export function productProblem(draft: ProductDraft, moneyScale: number): string | undefined {
  // For optional fields: blank text passes, and the test sees the text without outer spaces.
  const fails = (text: string, test: (given: string) => boolean) => text.trim() !== '' && !test(text.trim());
  if (draft.sku.trim() === '' || draft.nameFr.trim() === '')
    return translate('Le SKU et le nom sont obligatoires.');
  // The price does not go through `fails`, which would let a blank one pass.
  if (!isDecimalInput(draft.unitPrice, moneyScale)) return translate('Prix invalide (ex. 12,50).');
  if (draft.taxCategoryName === '') return translate("Créez d'abord un taux de TVA.");
  if (fails(draft.costBasis, (cost) => isDecimalInput(cost, costScale(draft))))
    return translate("Coût d'achat invalide.");
  // Digits only, because `productEdit` uses `Number`, which would read `1e3` as 1000.
  if (fails(draft.cartonSize, (size) => /^[0-9]+$/.test(size)))
    return translate("Le carton doit être un nombre entier d'unités.");
  if (fails(draft.reorderThreshold, (quantity) => isDecimalInput(quantity, QUANTITY_SCALE))) {
    return translate('Seuil de réapprovisionnement invalide.');
  }
  if (fails(draft.scaleCode, (code) => /^[0-9]{1,12}$/.test(code)))
    return translate('Le code balance doit contenir 1 à 12 chiffres.');
  // Hidden months of an untracked product must not block the save; `productEdit` sends null for
  // them.
  if (isTracked(draft) && fails(draft.warrantyMonths, isWarranty)) {
    return translate('La garantie est un nombre entier de mois (1 à 120).');
  }
  return undefined;
}

/** A cost that came from the owner's dashboard may be finer than one that is typed. Untouched, it stays. */
export const costScale = ({ costBasis, storedCost }: ProductDraft) =>
  costBasis === storedCost ? COST_SCALE : TYPED_COST_SCALE;

/**
 * Shared by the check and the edit, so that months which were not checked are not sent either.
 */
const isTracked = ({ unit, serialTracking }: ProductDraft) => unit === 'piece' && serialTracking !== '';
/**
 * The pattern keeps out signs, decimals and exponents. `121` fits it and fails at the limit; `0`
 * fails at the lower bound.
 */
const isWarranty = (months: string) =>
  /^[0-9]{1,3}$/.test(months) && Number(months) >= 1 && Number(months) <= WARRANTY_MONTHS_MAX;

/** Names every field, so that what was emptied is cleared. Only the photo is left out while it is untouched. */
export function productEdit(draft: ProductDraft): ProductEdit {
  const text = (typed: string) => typed.trim() || null;
  const decimal = (typed: string) => decimalToSend(typed) || null;
  // The blank test is needed because `Number('')` is 0, which would store a zero instead of
  // clearing the field.
  const whole = (typed: string) => (typed.trim() === '' ? null : Number(typed));
  // Trimmed before the filter below compares it: ` 5 ` would not equal the `5` among the other
  // codes.
  const barcode = text(draft.barcode);
  return {
    sku: draft.sku.trim(),
    nameFr: draft.nameFr.trim(),
    nameAr: text(draft.nameAr),
    unit: draft.unit,
    unitPrice: decimalToSend(draft.unitPrice),
    taxCategoryName: draft.taxCategoryName,
    barcode,
    costBasis: decimal(draft.costBasis),
    cartonSize: whole(draft.cartonSize),
    reorderThreshold: decimal(draft.reorderThreshold),
    active: !draft.archived,
    categoryName: text(draft.categoryName),
    // An import may have made one of them the main code; the till refuses a code that stands twice.
    extraBarcodes: draft.extraBarcodes.split(/[\s,;]+/).filter((code) => code !== '' && code !== barcode),
    scaleCode: text(draft.scaleCode),
    brand: text(draft.brand),
    unitLabel: draft.unit === 'piece' ? text(draft.unitLabel) : null,
    serialTracking: isTracked(draft) ? draft.serialTracking : null,
    warrantyMonths: isTracked(draft) ? whole(draft.warrantyMonths) : null,
    ...(draft.photo !== undefined && { image: draft.photo }),
  };
}

/** The till answers a save with the values that it wrote, which are not the whole record. */
export function productAfterSave(before: Product, saved: Answer<'POST /api/products'>): Product {
  // These four are taken out of the old record because the answer may come without them. Left in,
  // a brand that was just cleared would survive the merge.
  const {
    brand: _brand,
    unitLabel: _unitLabel,
    serialTracking: _tracking,
    warrantyMonths: _months,
    ...kept
  } = before;
  // `unitPrice` is kept out of `written` because the saved price is the base price, not always the
  // one in force here.
  const { brand, unitLabel, serialTracking, warrantyMonths, unitPrice, ...written } = saved;
  // Later spreads win, so fields that the answer lacks keep their old value. With 500 saved and an
  // outlet price of 450, `basePrice` becomes 500 and `unitPrice` stays 450.
  return {
    ...kept,
    ...written,
    basePrice: unitPrice,
    unitPrice: before.outletPrice ?? unitPrice,
    categoryName: saved.categoryName ?? null,
    scaleCode: saved.scaleCode ?? null,
    extraBarcodes: saved.extraBarcodes ?? [],
    ...(brand && { brand }),
    ...(unitLabel && { unitLabel }),
    ...(serialTracking && { serialTracking }),
    ...(warrantyMonths && { warrantyMonths }),
  };
}
