/*
 * Edits one formule: its names, price and state, and the ordered steps with the products each one
 * offers. `ComboForm` owns the whole draft. The step editor and the product search keep no copy of
 * a step: they pass partial changes up through `onChange`, and `ComboForm` merges them into a new
 * list of steps. On submit the draft is checked and turned into a body before `saveCombo` sends
 * it.
 */
import type { ReactNode } from 'react';
import type { Combo } from '../api/records/cafe.ts';
import type { Product } from '../api/records/catalogue.ts';
import { announce } from '../base/window-events.ts';
import { currencyUnit, useLocale } from '../format/locale.ts';
import { formatDecimal } from '../format/money.ts';
import { shortId } from '../format/short-id.ts';
import { localizedNameOr } from '../language/localized-names.ts';
import { localizedName, translate } from '../language/translate.ts';
import { byNameOrSku, useProductSearch } from '../products/product-search.ts';
import { AddButton, MoveButtons, RemoveButton } from '../ui/buttons/icon-button.tsx';
import { AmountField, AmountInput } from '../ui/forms/amount-input.tsx';
import { CheckField, Field, FormGrid, Input } from '../ui/forms/fields.tsx';
import { SearchField } from '../ui/forms/search-field.tsx';
import { useDraft } from '../ui/forms/use-draft.ts';
import { Badge } from '../ui/notices.tsx';
import { unlessProblem } from '../ui/sending/input-problem.ts';
import { useRepeatableRequest } from '../ui/sending/repeatable-request.ts';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { comboFormToBody, comboToForm, newStepForm, type StepForm } from './combo-draft.ts';
import { type MenuEditorProps, MenuForm, RowNames } from './menu-form.tsx';
import { saveCombo } from './menu-saving.ts';

/**
 * Caps the buttons under the search field, so that a short term does not flood the step with
 * products.
 */
const SUGGESTIONS_MAX = 8;

/**
 * `combo` is `undefined` for a new formule, which also changes the title and puts the focus in the
 * French name.
 */
export function ComboForm({
  combo,
  menu,
  products,
  onSaved,
  onClose,
}: MenuEditorProps & { combo: Combo | undefined }) {
  const { scale } = useLocale();
  const request = useRepeatableRequest();
  const draft = useDraft(() => comboToForm(combo));
  const { slots } = draft.values;
  // Takes the complete list of steps, not a change to it. Adding, moving, removing and editing a
  // step all end here.
  const setSteps = (steps: readonly StepForm[]) => draft.change({ slots: steps });
  // The argument is evaluated first, so a draft that `unlessProblem` stops does not reach
  // `saveCombo`. The check runs on submit, with the decimals of the current locale.
  const form = useSubmit(() => saveCombo(request, unlessProblem(comboFormToBody(draft.values, scale)).body), {
    typed: draft.values,
    success: translate('Formule enregistrée.'),
    // The form is closed first, then the rest of the window hears that the menu changed, and last
    // the owner is told.
    onDone() {
      onClose();
      announce('kavru:cafe-menu');
      onSaved();
    },
  });

  return (
    <MenuForm
      title={translate(combo ? 'Modifier la formule' : 'Nouvelle formule')}
      action={translate('Enregistrer la formule')}
      form={form}
      onCancel={onClose}
    >
      <FormGrid>
        <Field label={translate('Nom de la formule (français)')}>
          <Input
            autoFocus={!combo}
            dir="ltr"
            placeholder={translate('Petit-déj, Menu midi…')}
            {...draft.text('nameFr')}
          />
        </Field>
        <Field label={translate('Nom de la formule (arabe)')} hint={translate('Facultatif.')}>
          <Input dir="rtl" lang="ar" {...draft.text('nameAr')} />
        </Field>
        <AmountField
          label={translate('Prix de la formule TTC ({currency})', { currency: currencyUnit() })}
          placeholder={formatDecimal('0')}
          {...draft.typed('price')}
        />
        <CheckField
          className="self-end"
          checked={draft.values.active}
          onChange={({ target }) => draft.change({ active: target.checked })}
        >
          {translate('Formule active')}
        </CheckField>
      </FormGrid>
      {slots.map((step, place) => {
        // People count steps from 1, the array from 0: `n` is for labels, `place` for changes to
        // the list. `with` and `toSpliced` return copies, so the current draft is not mutated. The
        // step's own `key`, not its place, identifies the editor, which keeps inputs and search
        // text with their step when it moves.
        const n = place + 1;
        return (
          <ComboStepEditor
            key={step.key}
            step={step}
            n={n}
            products={products}
            unsoldIds={menu.ingredientIds}
            onChange={(changes) => setSteps(slots.with(place, { ...step, ...changes }))}
          >
            <MoveButtons
              list={slots}
              index={place}
              up={translate("Monter l'étape {n}", { n })}
              down={translate("Descendre l'étape {n}", { n })}
              onChange={setSteps}
            />
            <RemoveButton
              label={translate("Retirer l'étape {n}", { n })}
              onClick={() => setSteps(slots.toSpliced(place, 1))}
            />
          </ComboStepEditor>
        );
      })}
      <AddButton onClick={() => setSteps([...slots, newStepForm()])}>
        {translate('Ajouter une étape')}
      </AddButton>
    </MenuForm>
  );
}

/**
 * Shared by the step editor and its product search, which gets the same props passed on.
 */
interface StepProps {
  step: StepForm;
  n: number;
  products: readonly Product[];
  /** The ingredients that the till does not sell. */
  unsoldIds: readonly string[] | undefined;
  /**
   * Takes only the fields that change; the others are kept from `step`. A change to `choices` must
   * therefore carry the whole new list.
   */
  onChange: (changes: Partial<StepForm>) => void;
}

/**
 * The move and remove buttons come in as children because they act on the list of steps, which
 * this component does not know.
 */
function ComboStepEditor({ children: buttons, ...props }: StepProps & { children: ReactNode }) {
  const { step, n, products, onChange } = props;
  const { choices } = step;
  const title = translate('Étape {n}', { n });
  return (
    <section aria-label={title} className="grid grid-cols-1 gap-2 rounded-key border border-line p-3 pt-1">
      <div className="flex items-center gap-1">
        <h4 className="grow font-semibold">{title}</h4>
        {buttons}
      </div>
      <RowNames
        names={step}
        french={translate("Nom de l'étape {n} (français)", { n })}
        arabic={translate("Nom de l'étape {n} (arabe)", { n })}
        placeholder={translate('Boisson, Jus, Viennoiserie…')}
        onChange={onChange}
      />
      <ul
        aria-label={translate("Produits de l'étape {n}", { n })}
        className="grid grid-cols-1 gap-1 empty:hidden"
      >
        {choices.map(({ productId, upcharge }, place) => {
          // A chosen product may be absent from `products`. Its row then shows a short id in place
          // of the name, without the archived badge, since `undefined` is not `false`, and it can
          // still be removed.
          const product = products.find((one) => one.productId === productId);
          const name = localizedNameOr(product, shortId(productId));
          return (
            <li key={productId} className="flex items-center gap-2">
              <span className="wrap-anywhere grow">
                <bdi>{name}</bdi>{' '}
                {product?.active === false && <Badge tone="warn">{translate('Archivé')}</Badge>}
              </span>
              <AmountInput
                dir="ltr"
                aria-label={translate('Supplément — {name}', { name })}
                className="w-24 shrink-0"
                placeholder={`+${formatDecimal('0')}`}
                value={upcharge}
                onChange={(typed) =>
                  onChange({ choices: choices.with(place, { productId, upcharge: typed }) })
                }
              />
              <RemoveButton
                label={translate('Retirer {name}', { name })}
                onClick={() => onChange({ choices: choices.toSpliced(place, 1) })}
              />
            </li>
          );
        })}
      </ul>
      <ProductSearch {...props} />
    </section>
  );
}

/**
 * Finds products to add to the step. The typed text is local to each step, so searching in one
 * leaves the others alone.
 */
function ProductSearch({ step: { choices }, n, products, unsoldIds, onChange }: StepProps) {
  const { typed, setTyped, term, found } = useProductSearch(products, byNameOrSku);
  // Leaves out archived products, those not sold by the piece, unsold ingredients and what the
  // step already has. The last test also keeps `productId` unique within a step, which the rows
  // above need as their React key. While `unsoldIds` is `undefined`, no product is held back as an
  // ingredient.
  const isOffered = ({ productId, active, unit }: Product) =>
    active &&
    unit === 'piece' &&
    !unsoldIds?.includes(productId) &&
    !choices.some((choice) => choice.productId === productId);
  // Filtering comes before the cut, so products that cannot be added take up no places. Of ten
  // found with three already in the step, the other seven are shown; cutting first would leave as
  // few as five. An empty term suggests nothing instead of the start of the catalogue.
  const suggested = term === '' ? [] : found.filter(isOffered).slice(0, SUGGESTIONS_MAX);
  return (
    <>
      <SearchField
        aria-label={translate("Ajouter un produit à l'étape {n}", { n })}
        placeholder={translate('Rechercher un produit')}
        value={typed}
        onChange={setTyped}
        // Enter, a scanner's too, would save the formule.
        onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
      />
      <div className="flex flex-wrap gap-2 empty:hidden">
        {suggested.map((product) => (
          <AddButton
            key={product.productId}
            className="max-w-full"
            onClick={() => {
              // The product goes to the end of the step with a blank upcharge. Clearing the search
              // then takes the suggestions away, ready for the next product.
              onChange({ choices: [...choices, { productId: product.productId, upcharge: '' }] });
              setTyped('');
            }}
          >
            <bdi className="truncate">{localizedName(product)}</bdi>
          </AddButton>
        ))}
      </div>
    </>
  );
}
