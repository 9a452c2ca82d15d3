/*
 * Loads a product's recipe together with the ingredients and options it depends on, and lets the
 * user edit, save or remove it in a drawer. The loaded data seeds a draft, from which the lines,
 * the option overrides, the possible targets and the cost figures are derived on every render.
 * Saving and removing both send the version that was loaded. On a version conflict the data is
 * loaded again, and the new version, used as the editor's key, starts a fresh draft; on success
 * the drawer reports the save and closes.
 */
import { useApiData } from '../../api/api-data.ts';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import { hasRecipe, recipesApi } from '../../api/calls/recipes-api.ts';
import type { Ingredient, Recipe, RecipeView } from '../../api/records/recipes.ts';
import { ApiError } from '../../api/request.ts';
import { formatQuantity, isZeroDecimal } from '../../format/money.ts';
import { localizedNameOr } from '../../language/localized-names.ts';
import { translate } from '../../language/translate.ts';
import { errorMessage } from '../../refusals/error-text.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Drawer } from '../../ui/dialogs/dialogs.tsx';
import { DrawerSection } from '../../ui/dialogs/drawer-section.tsx';
import { CheckField } from '../../ui/forms/fields.tsx';
import { StickyActions } from '../../ui/forms/sticky-actions.tsx';
import { useDraft } from '../../ui/forms/use-draft.ts';
import { LoadState } from '../../ui/load-state.tsx';
import { Alert } from '../../ui/notices.tsx';
import { unlessProblem } from '../../ui/sending/input-problem.ts';
import { useSubmitWithId } from '../../ui/sending/use-submit-with-id.ts';
import { useToast } from '../../ui/toasts.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { namesIn } from '../cost-cells.tsx';
import { NoIngredientNotice } from '../ingredient-select.tsx';
import { MarginFigures } from './margin-figures.tsx';
import { type LinkedOption, OptionEffects } from './option-effects.tsx';
import { computeRecipeCost, recipeMargin } from './recipe-cost.ts';
import { emptyRecipeDraft, type RecipeDraft, recipeToDraft } from './recipe-draft.ts';
import { RecipeLines } from './recipe-lines.tsx';
import { type IngredientRefs, parseRecipeDraft } from './recipe-request.ts';

interface Loaded {
  view: RecipeView;
  /**
   * Undefined when the product has no recipe. A removed recipe is still present here, with
   * `active` false.
   */
  recipe: Recipe | undefined;
  ingredients: readonly Ingredient[];
  options: readonly LinkedOption[];
}

/**
 * Runs in two rounds: the view, the ingredients and the menu together, then the missing option
 * defaults, since the view must first tell which options need them. One failed call rejects the
 * whole load, so the editor does not open on partial data.
 */
async function loadRecipeDrawerData(productId: string): Promise<Loaded> {
  const [view, ingredients, menu] = await Promise.all([
    recipesApi.recipe(productId),
    recipesApi.ingredients(),
    cafeApi.menu(),
  ]);
  // Every option keeps its place, because Promise.all returns results in the order of its input.
  // An extra request goes out just for an option that is not inherited and has effects.
  const options = await Promise.all(
    view.options.map(async (option) => ({
      ...option,
      groupName: localizedNameOr(menu.groups.find(({ groupId }) => groupId === option.groupId)),
      // The view hides an option's defaults only behind effects of this product's own.
      defaults:
        option.inherited || option.effects.length === 0
          ? option.effects
          : (await recipesApi.optionEffects(option.optionId)).effects,
    })),
  );
  return { view, recipe: hasRecipe(view) ? view : undefined, ingredients, options };
}

export function RecipeDrawer({
  productId,
  productLabel,
  onClose,
  onSaved,
}: {
  productId: string;
  productLabel: string;
  onClose: () => void;
  onSaved: () => void;
}) {
  // The product id is the dependency, so another product loads its own data. `reload` is handed
  // down as onConflict.
  const { data, error, reload } = useApiData(() => loadRecipeDrawerData(productId), [productId]);
  return (
    <Drawer
      width={680}
      title={translate('Recette — {name}', { name: productLabel })}
      sub={translate('Quantités pour une unité vendue.')}
      onClose={onClose}
    >
      {error !== undefined || !data ? (
        <LoadState data={data} error={error} />
      ) : (
        <RecipeEditor
          // After a conflict the editor starts again from what the other one has saved.
          key={data.recipe?.version ?? 0}
          loaded={data}
          onConflict={reload}
          onDone={() => {
            onSaved();
            onClose();
          }}
        />
      )}
    </Drawer>
  );
}

interface EditorProps {
  loaded: Loaded;
  onConflict: () => void;
  onDone: () => void;
}

/**
 * Holds the draft and passes slices of it to the sections, each of which hands back a replacement
 * for its slice. `save` and `remove` share one form and one place for refusals.
 */
function RecipeEditor(props: EditorProps) {
  const { view, recipe, ingredients, options } = props.loaded;
  // Indexed by product id for the parser and the cost, which look ingredients up by the id held in
  // a line or an effect.
  const refs: IngredientRefs = new Map(ingredients.map((one) => [one.productId, one]));
  // Starting from a saved recipe needs the refs too, because stored quantities are rewritten for
  // the units the ingredients have today.
  const { values: draft, change } = useDraft(() => (recipe ? recipeToDraft(recipe, refs) : emptyRecipeDraft));
  // The saved lines are passed along with the current ingredients, with their ingredientId as
  // productId, so that an ingredient no longer in the list can still be named.
  const names = namesIn([
    ...(recipe?.lines ?? []).map((line) => ({ ...line, productId: line.ingredientId })),
    ...ingredients,
  ]);
  // Follows the draft, not the saved recipe: an ingredient becomes a possible target as soon as a
  // line has it, and stops being one when that line goes. parseRecipeDraft applies the same rule
  // when it refuses an effect aimed outside the lines.
  const targets = ingredients.filter(({ productId }) =>
    draft.lines.some((line) => line.ingredientId === productId),
  );
  // Null while the draft has a problem, for example a line without an ingredient; recipeMargin
  // then gets a null cost and returns null figures.
  const cost = computeRecipeCost(draft, refs, options);
  const { save, remove } = useRecipeRequests(props, draft, refs);
  // Either request disables both buttons, so a save and a removal cannot be started from them side
  // by side.
  const busy = save.busy || remove.busy;

  return (
    <form noValidate className="flex min-h-full flex-col gap-4" onSubmit={save.submit}>
      <Notices recipe={recipe} />
      <NoIngredientNotice ingredients={ingredients} />
      <RecipeLines
        lines={draft.lines}
        onChange={(lines) => change({ lines })}
        {...{ ingredients, refs, names }}
      />
      {options.length > 0 && (
        <OptionEffects
          options={options}
          overrides={draft.overrides}
          onChange={(overrides) => change({ overrides })}
          {...{ ingredients, targets, names }}
        />
      )}
      <DrawerSection title={translate('Coût et marge (avec options par défaut)')}>
        <MarginFigures
          priceHt={view.priceHt}
          cost={cost}
          names={names}
          {...recipeMargin(view.priceHt, cost?.cost ?? null)}
        />
      </DrawerSection>
      {hasStockToZero(props.loaded) && (
        <CheckField
          checked={draft.zeroProductStock}
          onChange={({ target }) => change({ zeroProductStock: target.checked })}
        >
          {translate('Remettre le stock de ce produit à 0 (il est maintenant suivi par ses ingrédients)')}
          <span className="block text-ink-soft text-xs">
            {translate('Stock actuel du produit :')} <LeftToRight>{formatQuantity(view.onHand)}</LeftToRight>
          </span>
        </CheckField>
      )}
      <StickyActions refusal={save.refusal ?? remove.refusal}>
        {recipe?.active && (
          <Button variant="ghost" size="touch" loading={remove.busy} disabled={busy} onClick={remove.submit}>
            {translate('Retirer la recette')}
          </Button>
        )}
        <Button type="submit" variant="primary" size="touch" loading={save.busy} disabled={busy}>
          {translate('Enregistrer la recette')}
        </Button>
      </StickyActions>
    </form>
  );
}

/** Once its sales consume a recipe, a product keeps no stock of its own. */
const hasStockToZero = ({ view, recipe }: Loaded) => !recipe?.active && !isZeroDecimal(view.onHand);

/**
 * Prepares the two requests of the editor. They share the version, the handling of a conflict and
 * what happens on success; the save also carries the parsed draft.
 */
function useRecipeRequests(
  { loaded, onConflict, onDone }: EditorProps,
  draft: RecipeDraft,
  refs: IngredientRefs,
) {
  const toast = useToast();
  const { productId } = loaded.view;
  // A product without a recipe counts as version 0, the same value the editor's key uses.
  const baseVersion = loaded.recipe?.version ?? 0;

  // Handles the version conflict alone: it shows the message, reloads and returns null. For any
  // other error it returns undefined and does nothing.
  function onRefused(error: unknown): null | undefined {
    if (!(error instanceof ApiError) || error.code !== 'recipe_version_conflict') return undefined;
    toast(errorMessage(error), 'bad');
    onConflict();
    return null;
  }

  /** The editor starts again from what the till has, and takes a refusal away with it. */
  function onOvertaken(): void {
    toast(
      translate('Cette recette a déjà été enregistrée avec un autre contenu : rechargez puis recommencez.'),
      'bad',
    );
    onConflict();
  }

  const save = useSubmitWithId({
    typed: draft,
    // The draft is parsed again here, so what is sent has passed the same checks as the displayed
    // cost. `zeroProductStock` is added just when its checkbox is on screen; otherwise the spread
    // of false adds no field, and the draft's default of true is not sent unseen.
    request: (requestId) => ({
      requestId,
      baseVersion,
      ...unlessProblem(parseRecipeDraft(draft, refs)),
      ...(hasStockToZero(loaded) && { zeroProductStock: draft.zeroProductStock }),
    }),
    post: (request) => recipesApi.saveRecipe(productId, request),
    success: translate('Recette enregistrée.'),
    onDone,
    onRefused,
    onOvertaken,
  });
  const remove = useSubmitWithId({
    typed: draft,
    request: (requestId) => ({ requestId, baseVersion }),
    post(request) {
      // The form shows `save.refusal ?? remove.refusal`, so an old refusal of a save would hide
      // the one this removal may get.
      save.refuse(null);
      return recipesApi.removeRecipe(productId, request);
    },
    success: translate('Recette retirée : le produit déduit de nouveau son propre stock.'),
    onDone,
    onRefused,
  });
  return { save, remove };
}

/**
 * The second notice tests for `false` and not for a falsy value, because without a recipe `active`
 * is undefined and there is nothing to reactivate.
 */
function Notices({ recipe }: { recipe: Recipe | undefined }) {
  return (
    <>
      {recipe?.needsReview && (
        <Alert tone="warn">
          {translate(
            "Recette à revoir : un ingrédient a changé d'unité, est suivi par lot ou a été retiré. En attendant, la vente déduit le stock du produit lui-même.",
          )}
        </Alert>
      )}
      {recipe?.active === false && (
        <Alert tone="neutral">{translate('Recette retirée. Enregistrez-la pour la réactiver.')}</Alert>
      )}
    </>
  );
}
