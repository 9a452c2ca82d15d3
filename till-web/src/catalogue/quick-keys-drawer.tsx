/*
 * Edits the ordered list of quick keys as a local draft and sends it whole on saving. A search
 * offers active products that are not yet chosen, and a click puts one at the end of the list,
 * where it can be moved or removed. Nothing reaches the server before the form is submitted, so
 * cancelling drops the changes. After a successful save the parent is told first, and then the
 * drawer closes.
 */
import { QUICK_KEYS_MAX } from '@kavru/domain/input-limits';
import { IconPlus } from '@tabler/icons-react';
import { useId, useState } from 'react';
import { tillApi } from '../api/calls/till-api.ts';
import type { Product } from '../api/records/catalogue.ts';
import { localizedName, translate } from '../language/translate.ts';
import { byNameOrSku, useProductSearch } from '../products/product-search.ts';
import { Button } from '../ui/buttons/button.tsx';
import { MoveButtons, RemoveButton } from '../ui/buttons/icon-button.tsx';
import { Drawer } from '../ui/dialogs/dialogs.tsx';
import { Field } from '../ui/forms/fields.tsx';
import { FormFooter } from '../ui/forms/form-footer.tsx';
import { SearchField } from '../ui/forms/search-field.tsx';
import { EmptyState } from '../ui/notices.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { Money } from '../ui/values/money.tsx';

/**
 * Fills exactly the two columns and four rows that the grid below reserves, so the list under it
 * does not jump as the search finds more or fewer products.
 */
const CANDIDATES_MAX = 8;

/** Chooses and orders the products that stand at the top of the selling screen. */
export function QuickKeysEditor({
  products,
  onSaved,
  onClose,
}: {
  products: readonly Product[];
  onSaved: () => void;
  onClose: () => void;
}) {
  const formId = useId();
  // Read from the products once, on opening; later changes of the prop do not overwrite the draft.
  // Products without an order are filtered out first, which makes the subtraction valid, and the
  // filter's new array is what gets sorted, so the prop keeps its order.
  const [keys, setKeys] = useState<readonly Product[]>(() =>
    products
      .filter((one) => one.quickKeyOrder !== null)
      .sort((one, other) => one.quickKeyOrder! - other.quickKeyOrder!),
  );
  const { typed, setTyped, found } = useProductSearch(products, byNameOrSku);
  // Serves both to look up chosen products and to save them: a Set keeps the order of insertion,
  // so spreading it gives the ids in the order of the keys.
  const chosenIds = new Set(keys.map(({ productId }) => productId));
  // Chosen and archived products go before the cut, so when one candidate is added the next match
  // moves into its place.
  const candidates = found
    .filter((one) => one.active && !chosenIds.has(one.productId))
    .slice(0, CANDIDATES_MAX);
  // The ids sent are the complete new list, in order, and not a set of changes.
  const form = useSubmit(() => tillApi.setQuickKeys([...chosenIds]), {
    success: translate('Touches rapides enregistrées.'),
    // Runs after success; a refused save leaves the drawer open with the draft intact.
    onDone() {
      onSaved();
      onClose();
    },
  });

  return (
    <Drawer
      title={translate('Touches rapides')}
      width={520}
      onClose={onClose}
      footer={<FormFooter {...form} form={formId} onCancel={onClose} />}
    >
      {/* The search stands first: below a growing list it would move away with every key that is added. */}
      <Field label={translate('Ajouter un produit')}>
        <SearchField placeholder={translate('Rechercher un produit')} value={typed} onChange={setTyped} />
      </Field>
      <fieldset className="mt-2 mb-4 grid min-w-0 grid-cols-2 grid-rows-[repeat(4,2.75rem)] gap-1.5">
        {candidates.map((product) => (
          <Button
            key={product.productId}
            size="touch"
            className="min-w-0 justify-start! px-2 text-sm"
            disabled={keys.length >= QUICK_KEYS_MAX}
            onClick={() => setKeys([...keys, product])}
          >
            <IconPlus aria-hidden size={16} className="shrink-0" />
            <bdi className="line-clamp-2 whitespace-normal text-start leading-tight">
              {localizedName(product)}
            </bdi>
          </Button>
        ))}
      </fieldset>
      <form id={formId} onSubmit={form.submit}>
        <Keys keys={keys} onChange={setKeys} />
      </form>
    </Drawer>
  );
}

/**
 * Holds no state: a move or removal hands a new array to the editor, which draws the list again.
 * The number shown is the place plus one, so it follows each move without being stored.
 */
function Keys({
  keys,
  onChange,
}: {
  keys: readonly Product[];
  onChange: (keys: readonly Product[]) => void;
}) {
  // Also reached when the last key is removed, and the list to save is then empty.
  if (keys.length === 0) return <EmptyState title={translate("Aucune touche rapide pour l'instant.")} />;
  return (
    <ol>
      {keys.map((product, place) => (
        <li key={product.productId} className="flex items-center border-line border-t py-1">
          <span className="numeric w-7 shrink-0 text-ink-soft">{place + 1}</span>
          <span className="min-w-0 grow break-words">
            <bdi className="font-semibold">{localizedName(product)}</bdi>
            <Money value={product.unitPrice} currency={false} className="block text-ink-soft text-sm" />
          </span>
          <MoveButtons
            list={keys}
            index={place}
            up={translate('Monter')}
            down={translate('Descendre')}
            onChange={onChange}
          />
          <RemoveButton label={translate('Retirer')} onClick={() => onChange(keys.toSpliced(place, 1))} />
        </li>
      ))}
    </ol>
  );
}
