/*
 * Lets the user say what a promotion applies to: one product, one category or everything. Both the
 * kind and the id live in the promotion's draft, and the kind decides which second field is drawn,
 * if any. Product and category share the one `targetId`, so each change of kind empties it. The
 * product list is cut to a maximum length and gains a search field when the catalogue is longer
 * than that. The search text stays out of the draft.
 */
import type { Catalogue, Product } from '../api/records/catalogue.ts';
import { localizedName, translate } from '../language/translate.ts';
import { byNameOrCode, useProductSearch } from '../products/product-search.ts';
import { Field, Select } from '../ui/forms/fields.tsx';
import { SearchField } from '../ui/forms/search-field.tsx';
import type { Draft } from '../ui/forms/use-draft.ts';
import type { PromotionDraft } from './promotion-draft.ts';

/** Nobody finds a product in a longer list: a search narrows it. */
const OPTIONS_MAX = 200;

/**
 * While the catalogue is undefined the fields are drawn all the same, with only the empty choice
 * to pick from. Kind and id must change in one call: a category's id left behind under the kind
 * `product` would point at nothing in the product list.
 */
export function TargetFields({
  draft,
  catalogue,
}: {
  draft: Draft<PromotionDraft>;
  catalogue: Catalogue | undefined;
}) {
  const { values, change, text, typed } = draft;
  return (
    <>
      <Field label={translate("S'applique à")} className="col-span-full">
        <Select
          value={values.targetKind}
          onChange={({ target }) =>
            change({ targetKind: target.value as PromotionDraft['targetKind'], targetId: '' })
          }
        >
          <option value="product">{translate('Un produit')}</option>
          <option value="category">{translate('Une catégorie')}</option>
          <option value="all">{translate('Tous les produits')}</option>
        </Select>
      </Field>
      {values.targetKind === 'product' && (
        <ProductChoice products={catalogue?.products} {...typed('targetId')} />
      )}
      {values.targetKind === 'category' && (
        <Field label={translate('Catégorie')} className="col-span-full">
          <Select {...text('targetId')}>
            <option value="">{translate('Choisir…')}</option>
            {catalogue?.categories.map(({ categoryId, nameFr }) => (
              <option key={categoryId} value={categoryId}>
                {nameFr}
              </option>
            ))}
          </Select>
        </Field>
      )}
    </>
  );
}

/** An archived product is not offered, and stays the target all the same until another is chosen. */
function ProductChoice({
  products,
  value,
  onChange,
}: {
  products: readonly Product[] | undefined;
  value: string;
  onChange: (productId: string) => void;
}) {
  const { typed, setTyped, found } = useProductSearch(products, byNameOrCode);
  // Looked up in the whole list and not in what was found, so a search that does not match the
  // chosen product cannot make it vanish from the field.
  const chosen = products?.find(({ productId }) => productId === value);
  // `slice` makes a new array, which the next line may add to without touching the search result.
  const offered = found.slice(0, OPTIONS_MAX);
  // The select needs an option for its current value. With 350 found and the chosen one at place
  // 300, 201 options are offered, the chosen one first. `includes` compares the objects
  // themselves, so it counts on the search handing back the same objects as `products`.
  if (chosen && !offered.includes(chosen)) offered.unshift(chosen);
  return (
    <>
      {products && products.length > OPTIONS_MAX && (
        <SearchField
          className="col-span-full"
          aria-label={translate('Rechercher un produit')}
          placeholder={translate('Rechercher un produit')}
          value={typed}
          onChange={setTyped}
          // A scanned code ends with Enter, which is no wish to save.
          onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
        />
      )}
      <Field
        label={translate('Produit')}
        hint={
          found.length > OPTIONS_MAX &&
          translate('{shown} ligne(s) sur {total}', { shown: OPTIONS_MAX, total: found.length })
        }
        className="col-span-full"
      >
        <Select value={value} onChange={({ target }) => onChange(target.value)}>
          <option value="">{translate('Choisir…')}</option>
          {offered.map((product) => (
            <option key={product.productId} value={product.productId}>
              {localizedName(product)} ({product.sku})
            </option>
          ))}
        </Select>
      </Field>
    </>
  );
}
