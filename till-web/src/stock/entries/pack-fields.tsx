/*
 * Lets goods be entered in purchase packs while the stock is kept in the product's own unit. The
 * packs are read once for all products, `packsForProduct` picks those that fit one of them, and
 * `PackSelect` offers them. Count and price then go through `packPurchaseToUnits`, both for the
 * line shown under the fields and for the receipt, so the two agree.
 */
import { useApiData } from '../../api/api-data.ts';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import type { ProductUnit } from '../../api/records/catalogue.ts';
import type { Answer, Item } from '../../api/routes.ts';
import { useSession } from '../../api/session.ts';
import { currencyUnit } from '../../format/locale.ts';
import { withComma } from '../../format/money.ts';
import { UNIT_LABELS } from '../../format/units.ts';
import { localizedLabel } from '../../language/localized-names.ts';
import { translate } from '../../language/translate.ts';
import { Field, Select } from '../../ui/forms/fields.tsx';
import { problemMessage } from '../../ui/forms/problems.ts';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { packPurchaseToUnits } from './pack-quantities.ts';

// Wherever goods are received, a café counts bags and cartons, and sees what that makes in kilograms or pieces.

export type PacksByProduct = Answer<'GET /api/cafe/packs'>;
export type PurchasePack = Item<PacksByProduct[string]>;

/** Nothing while they are loading, and in a shop that is no café. Without them goods are received in their own unit. */
export function useIngredientPacks(): PacksByProduct | undefined {
  // A failed read gives an empty record instead of an error, so goods can still be received in
  // their own unit. The read runs again when the café setting changes.
  const isCafe = useSession().me.cafe?.enabled === true;
  return useApiData(async () => (isCafe ? recipesApi.packs().catch(() => ({})) : undefined), [isCafe]).data;
}

export function packsForProduct(
  packs: PacksByProduct | undefined,
  product: { productId: string; unit: ProductUnit } | undefined,
): PurchasePack[] {
  if (!product) return [];
  // A pack's factor counts units of the kind the pack was set up with. If the product is now kept
  // in another unit, the factor would give a wrong quantity, so such packs are dropped.
  return (packs?.[product.productId] ?? []).filter((pack) => pack.active && pack.unit === product.unit);
}

export function PackSelect({
  packs,
  packId,
  onChange,
  unit,
  className = '',
}: {
  packs: readonly PurchasePack[];
  /** Empty for the product's own unit. */
  packId: string;
  onChange: (packId: string) => void;
  unit: ProductUnit;
  className?: string;
}) {
  // A choice with the base unit alone would be no choice, so the field is left out.
  if (packs.length === 0) return null;
  return (
    <Field label={translate("Format d'achat")} className={className}>
      <Select value={packId} onChange={({ target }) => onChange(target.value)}>
        <option value="">{translate('Unité de base ({unit})', { unit: UNIT_LABELS[unit] })}</option>
        {packs.map((pack) => (
          <option key={pack.packId} value={pack.packId}>
            {localizedLabel(pack)}
          </option>
        ))}
      </Select>
    </Field>
  );
}

export function packFieldLabels(pack: PurchasePack): { count: string; price: string } {
  const values = { pack: localizedLabel(pack), currency: currencyUnit() };
  return {
    count: translate('Nombre de « {pack} »', values),
    price: translate('Prix par « {pack} » ({currency})', values),
  };
}

/**
 * Two packs with a factor of 3.000 at 10.00 each show 6.000 units at 3.3333, and 0.0001 as
 * rounding. That remainder belongs to one pack, not to the whole purchase.
 */
export function PackEquivalentLine({
  pack,
  count,
  price,
  unit,
}: {
  pack: PurchasePack;
  count: string;
  price: string;
  unit: ProductUnit;
}) {
  // An untouched count is no mistake yet, so it gets no alert.
  if (count.trim() === '') return null;
  const purchase = packPurchaseToUnits({ count, price }, pack.factor);
  if ('problem' in purchase) {
    return (
      <p role="alert" className="col-span-full font-semibold text-bad text-sm">
        {problemMessage(purchase.problem)}
      </p>
    );
  }
  // `unitCost` is null for a blank price and its part is then left out. A price of 0 gives the
  // text 0.0000, which is not empty and is therefore shown.
  const { quantity, unitCost, residue } = purchase;
  const currency = currencyUnit();
  return (
    <p className="col-span-full text-ink-soft text-sm">
      = <LeftToRight>{withComma(quantity)}</LeftToRight> {UNIT_LABELS[unit]}
      {unitCost && (
        <>
          {' · '}
          <LeftToRight>{withComma(unitCost)}</LeftToRight> {currency} / {UNIT_LABELS[unit]}
        </>
      )}
      {residue &&
        ` · ${translate('arrondi : {residue} {currency}', { residue: withComma(residue), currency })}`}
    </p>
  );
}

/**
 * The same conversion in the form a receipt needs: the remainder is dropped, and a problem comes
 * back as text ready to be shown. A blank price gives a null cost, not zero.
 */
export function packEntryToReceipt(
  pack: Pick<PurchasePack, 'factor'>,
  count: string,
  price: string,
): { quantity: string; unitCost: string | null } | { error: string } {
  const purchase = packPurchaseToUnits({ count, price }, pack.factor);
  if ('problem' in purchase) return { error: problemMessage(purchase.problem) };
  return { quantity: purchase.quantity, unitCost: purchase.unitCost };
}
