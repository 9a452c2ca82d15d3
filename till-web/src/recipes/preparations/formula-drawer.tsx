/*
 * Lets the user write, change or remove the formula of a preparation and shows an estimated cost
 * while typing. PreparationDrawer owns the draft; BatchFields and Components edit it, and Estimate
 * is worked out from it on each render. useFormulaRequests turns the same draft into a save or a
 * removal, both tied to the version the formula had when the drawer opened. A new formula takes
 * the longer way through saveNewFormula, which can find out the version left behind by a removed
 * one.
 */
import { RECIPE_LINES_MAX } from '@kavru/domain/input-limits';
import { useId, useMemo } from 'react';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import type { Ingredient, Preparation } from '../../api/records/recipes.ts';
import { ApiError } from '../../api/request.ts';
import { roundToCents } from '../../format/exact-numbers.ts';
import { currencyUnit } from '../../format/locale.ts';
import { withComma } from '../../format/money.ts';
import { baseUnitLabel, type IngredientUnit } from '../../format/units.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { AddButton, RemoveButton } from '../../ui/buttons/icon-button.tsx';
import { Drawer } from '../../ui/dialogs/dialogs.tsx';
import { AmountInput } from '../../ui/forms/amount-input.tsx';
import { Field, FormGrid } from '../../ui/forms/fields.tsx';
import { type Draft, useDraft } from '../../ui/forms/use-draft.ts';
import { Alert } from '../../ui/notices.tsx';
import { unlessProblem } from '../../ui/sending/input-problem.ts';
import { useSubmitWithId } from '../../ui/sending/use-submit-with-id.ts';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { UnitCost } from '../cost-cells.tsx';
import { IngredientSelect } from '../ingredient-select.tsx';
import { typedScale } from '../quantities.ts';
import {
  buildPreparationRequest,
  type FormulaDraft,
  type FormulaLineDraft,
  type KnownIngredients,
  newFormulaLine,
  preparationCost,
  preparationToDraft,
} from './formula-draft.ts';

interface FormulaProps {
  /** As it was when the drawer opened; none for a new formula. */
  saved: Preparation | undefined;
  /**
   * Preparations are in this list too: a preparation is an ingredient that has been given a
   * formula.
   */
  ingredients: readonly Ingredient[];
  /** The ingredients that have a formula already. */
  taken: readonly { productId: string }[];
  onClose: () => void;
  /** The stored formula is no longer the one in the list: saved here, removed, or changed by somebody else. */
  onChanged: () => void;
}

/**
 * With a saved formula the preparation is fixed and its select is left out. For a new one the
 * select offers just the ingredients that aren't taken.
 */
export function PreparationDrawer(props: FormulaProps) {
  const { saved, ingredients, taken, onClose } = props;
  const formId = useId();
  // Rebuilt on each render, so units and costs follow a reload of the ingredients while the drawer
  // is open.
  const known: KnownIngredients = new Map(ingredients.map((one) => [one.productId, one]));
  const draft = useDraft(() => preparationToDraft(saved, known));
  const { productId, lines } = draft.values;
  // Undefined until a preparation is chosen; the yield label then names no unit and the estimate
  // shows its hint.
  const unit = known.get(productId)?.unit;
  // Leaves the preparation out of its own component choices. For a new formula the list changes as
  // soon as another preparation is chosen.
  const components = useMemo(
    () => ingredients.filter((one) => one.productId !== productId),
    [ingredients, productId],
  );
  const { save, remove } = useFormulaRequests(props, draft.values, known);
  // Either request blocks both buttons, so a save and a removal based on the same version don't
  // run side by side.
  const busy = save.busy || remove.busy;
  // One alert serves both requests, and a refused save takes precedence over a refused removal.
  const refusal = save.refusal ?? remove.refusal;

  return (
    <Drawer
      width={680}
      title={
        saved
          ? translate('Formule — {name}', { name: localizedName(saved) })
          : translate('Nouvelle préparation')
      }
      sub={translate(
        "Quantités pour une fournée. L'eau du robinet ne s'ajoute pas : le rendement en tient compte.",
      )}
      onClose={onClose}
      footer={
        <>
          {refusal && <Alert className="w-full">{refusal}</Alert>}
          {saved && (
            <Button variant="ghost" size="touch" className="px-2" disabled={busy} onClick={remove.submit}>
              {translate('Retirer la formule de cette préparation')}
            </Button>
          )}
          <Button
            type="submit"
            form={formId}
            variant="primary"
            size="touch"
            loading={save.busy}
            disabled={busy}
          >
            {translate('Enregistrer la préparation')}
          </Button>
        </>
      }
    >
      <form id={formId} noValidate className="grid grid-cols-1 gap-4" onSubmit={save.submit}>
        {!saved && (
          <Field
            label={translate('Préparation')}
            hint={translate(
              "Créez-la d'abord comme ingrédient (par exemple « Sirop vanille », en millilitres).",
            )}
          >
            <IngredientSelect
              prompt={translate('Choisir…')}
              ingredients={ingredients.filter(
                (one) => !taken.some((other) => other.productId === one.productId),
              )}
              {...draft.typed('productId')}
            />
          </Field>
        )}
        <BatchFields draft={draft} unit={unit} />
        <Components
          lines={lines}
          ingredients={components}
          onChange={(changed) => draft.change({ lines: changed })}
        />
        <Estimate cost={preparationCost(draft.values, known)} unit={unit} />
      </form>
    </Drawer>
  );
}

function useFormulaRequests(
  { saved, onChanged, onClose }: FormulaProps,
  draft: FormulaDraft,
  known: KnownIngredients,
) {
  // 0 says that no stored version is known. Otherwise this is the version from which the form was
  // filled, so a change made by a colleague meanwhile leads to a refusal and isn't overwritten.
  const baseVersion = saved?.version ?? 0;
  // Shared by both requests. Success refreshes the list and closes the drawer; a refused or
  // overtaken request refreshes the list and leaves the drawer open.
  const after = {
    onDone() {
      onChanged();
      onClose();
    },
    // The typing stays. Whoever opens the drawer again must find what is stored now.
    onRefused: () => void onChanged(),
    onOvertaken: onChanged,
  };
  const save = useSubmitWithId({
    typed: draft,
    // unlessProblem has to come before .body, because a draft with a problem has none. The spread
    // goes first, so the id and the version can't be replaced by the formula.
    request: (requestId) => ({
      ...unlessProblem(buildPreparationRequest(draft, known)).body,
      requestId,
      baseVersion,
    }),
    // A conflict on an existing formula isn't retried: the form was filled from a version that is
    // no longer the stored one, and a retry would overwrite the newer one.
    post: (request) => (saved ? recipesApi.savePreparation : saveNewFormula)(draft.productId, request),
    success: translate('Préparation enregistrée.'),
    ...after,
  });
  const remove = useSubmitWithId({
    typed: draft,
    // No formula is sent, so a half-typed or invalid draft doesn't stand in the way of a removal.
    request: (requestId) => ({ requestId, baseVersion }),
    post(request) {
      // The alert shows the save's refusal first. Left in place, an old one would hide the answer
      // to this removal.
      save.refuse(null);
      return recipesApi.removePreparation(draft.productId, request);
    },
    success: translate("Formule retirée : l'ingrédient et son stock restent."),
    ...after,
  });
  return { save, remove };
}

/** A formula that was removed keeps its version, which no list shows: only the refusal tells it. */
const saveNewFormula: typeof recipesApi.savePreparation = async (productId, request) => {
  try {
    return await recipesApi.savePreparation(productId, request);
  } catch (error) {
    // Other failures, such as a lost answer, go on to the caller unchanged; a second attempt is
    // made for a version conflict alone.
    if (!(error instanceof ApiError) || error.code !== 'preparation_version_conflict') throw error;
    // The list is fetched anew, because the one on screen may be older than the conflict. A
    // product found in it has a live formula, which must not be overwritten.
    const savedMeanwhile = (await recipesApi.preparations()).some((one) => one.productId === productId);
    if (savedMeanwhile) throw error;
    // The request id stays and just the version changes: 0 is refused with currentVersion 2, and
    // the same formula goes out again on 2. A second refusal reaches the caller, so this can't
    // loop.
    return recipesApi.savePreparation(productId, {
      ...request,
      baseVersion: Number(error.data?.currentVersion),
    });
  }
};

/**
 * The days are whole numbers through scale 0, while the decimals of the yield depend on the unit
 * of the chosen preparation.
 */
function BatchFields({ draft, unit }: { draft: Draft<FormulaDraft>; unit: IngredientUnit | undefined }) {
  return (
    <FormGrid>
      <Field
        label={
          unit
            ? translate("Rendement d'une fournée ({unit})", { unit: baseUnitLabel(unit) })
            : translate("Rendement d'une fournée")
        }
      >
        <AmountInput scale={typedScale(unit)} {...draft.typed('yieldText')} />
      </Field>
      <Field label={translate('Se conserve (jours)')} hint={translate('Facultatif, de 1 à 90.')}>
        <AmountInput scale={0} inputMode="numeric" {...draft.typed('shelfText')} />
      </Field>
    </FormGrid>
  );
}

/**
 * Holds no state: an edit hands onChange a new array, which the drawer puts into the draft. The
 * old array is part of the current values and must not be changed in place, hence with, toSpliced
 * and the spread.
 */
function Components({
  lines,
  ingredients,
  onChange,
}: {
  lines: readonly FormulaLineDraft[];
  ingredients: readonly Ingredient[];
  onChange: (lines: readonly FormulaLineDraft[]) => void;
}) {
  return (
    <>
      {lines.map((line, place) => {
        // Counts from 1 like the numbers in the refusals, so 'Ligne 2' points at the field
        // 'Ingrédient 2'.
        const n = place + 1;
        // A line without a chosen ingredient finds nothing here, and its quantity label then names
        // no unit.
        const unit = ingredients.find(({ productId }) => productId === line.ingredientId)?.unit;
        return (
          <div key={line.key} className="flex flex-wrap items-end gap-2">
            <Field label={translate('Ingrédient {n}', { n })} className="grow basis-full sm:basis-0">
              <IngredientSelect
                prompt={translate('Choisir…')}
                ingredients={ingredients}
                value={line.ingredientId}
                onChange={(ingredientId) => onChange(lines.with(place, { ...line, ingredientId }))}
              />
            </Field>
            <Field
              label={
                unit ? translate('Quantité ({unit})', { unit: baseUnitLabel(unit) }) : translate('Quantité')
              }
              className="w-40 max-sm:grow"
            >
              <AmountInput
                scale={typedScale(unit)}
                value={line.quantityText}
                onChange={(quantityText) => onChange(lines.with(place, { ...line, quantityText }))}
              />
            </Field>
            <RemoveButton
              label={translate('Retirer la ligne {n}', { n })}
              onClick={() => onChange(lines.toSpliced(place, 1))}
            />
          </div>
        );
      })}
      <AddButton
        disabled={lines.length >= RECIPE_LINES_MAX}
        onClick={() => onChange([...lines, newFormulaLine()])}
      >
        {translate('Ajouter un ingrédient')}
      </AddButton>
    </>
  );
}

/**
 * The hint stands in for an unfinished form as well as for a missing cost, because preparationCost
 * returns null for both.
 */
function Estimate({
  cost,
  unit,
}: {
  cost: ReturnType<typeof preparationCost>;
  unit: IngredientUnit | undefined;
}) {
  return (
    <p className="rounded-key bg-paper-dim p-3 text-sm">
      {cost && unit ? (
        <>
          {translate("Coût estimé d'une fournée")}{' '}
          <LeftToRight className="font-bold">{withComma(roundToCents(cost.batch))}</LeftToRight>{' '}
          {currencyUnit()}
          {' · '}
          {translate('soit')} <UnitCost cost={{ cost: cost.perUnit }} unit={unit} />
        </>
      ) : (
        translate("Le coût s'affiche quand chaque ingrédient a un coût connu.")
      )}
    </p>
  );
}
