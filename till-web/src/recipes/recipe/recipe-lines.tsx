/*
 * Edits the ingredient lines of a recipe draft, with one row per line and its own cost beside it.
 * The rows keep no copy of the values: each change produces a new array that goes up through
 * onChange and comes back as props. The number of lines is capped by hiding the add button at
 * RECIPE_LINES_MAX, the same limit parseRecipeDraft checks.
 */
import { RECIPE_LINES_MAX } from '@kavru/domain/input-limits';
import type { Ingredient } from '../../api/records/recipes.ts';
import { BASE_UNITS, baseUnitLabel } from '../../format/units.ts';
import { translate } from '../../language/translate.ts';
import { AddButton, RemoveButton } from '../../ui/buttons/icon-button.tsx';
import { DrawerSection } from '../../ui/dialogs/drawer-section.tsx';
import { AmountInput } from '../../ui/forms/amount-input.tsx';
import { Select } from '../../ui/forms/fields.tsx';
import { type NameOf, RecipeCost } from '../cost-cells.tsx';
import { IngredientSelect } from '../ingredient-select.tsx';
import { contentUnitOf, type EntryUnit, typedScale } from '../quantities.ts';
import { computeRecipeCost } from './recipe-cost.ts';
import { type LineDraft, newLineDraft } from './recipe-draft.ts';
import type { IngredientRefs } from './recipe-request.ts';

interface Context {
  ingredients: readonly Ingredient[];
  /**
   * Gives the unit, content and cost of the ingredient chosen in a line; `ingredients` feeds the
   * select.
   */
  refs: IngredientRefs;
  names: NameOf;
}

/**
 * `with` and `toSpliced` return copies, so the draft's readonly array is left untouched. Rows are
 * keyed by recipeLineId and not by position, so removing the first of three lines leaves the other
 * two rows in place while their displayed numbers drop by one.
 */
export function RecipeLines({
  lines,
  onChange,
  ...context
}: Context & { lines: readonly LineDraft[]; onChange: (lines: readonly LineDraft[]) => void }) {
  return (
    <DrawerSection title={translate('Ingrédients de la recette')}>
      <ol className="grid grid-cols-1 gap-3 empty:hidden sm:gap-2">
        {lines.map((line, place) => (
          <Line
            key={line.recipeLineId}
            line={line}
            n={place + 1}
            onChange={(changes) => onChange(lines.with(place, { ...line, ...changes }))}
            onRemove={() => onChange(lines.toSpliced(place, 1))}
            {...context}
          />
        ))}
      </ol>
      {lines.length < RECIPE_LINES_MAX && (
        <AddButton onClick={() => onChange([...lines, newLineDraft()])}>
          {translate('Ajouter un ingrédient')}
        </AddButton>
      )}
    </DrawerSection>
  );
}

/**
 * Choosing another ingredient clears `entry`, because a content unit belongs to the former
 * ingredient, while the typed quantity stays. The choice of unit appears just for an ingredient
 * counted in pieces that has a content; others show their base unit as text.
 */
function Line({
  line,
  n,
  onChange,
  onRemove,
  ingredients,
  refs,
  names,
}: Context & {
  line: LineDraft;
  n: number;
  onChange: (changes: Partial<LineDraft>) => void;
  onRemove: () => void;
}) {
  // A new line has an empty ingredientId, which matches no ingredient: unit and content are then
  // undefined and no unit is shown.
  const { unit, content } = refs.get(line.ingredientId) ?? {};
  // Costs the line as if it were a whole recipe without options, so an error in another line does
  // not blank this one. It is null, and nothing is shown, until the line itself can be parsed.
  // With coffee at 200.0000 per kg, a quantity of 7 grams gives 1.4000.
  const cost = computeRecipeCost({ lines: [line], overrides: {} }, refs, []);
  return (
    <li className="flex flex-wrap items-center gap-x-2 gap-y-1 sm:flex-nowrap">
      <IngredientSelect
        aria-label={translate('Ingrédient de la ligne {n}', { n })}
        ingredients={ingredients}
        value={line.ingredientId}
        onChange={(ingredientId) => onChange({ ingredientId, entry: undefined })}
      />
      <AmountInput
        aria-label={translate('Quantité de la ligne {n}', { n })}
        className="w-24 shrink-0"
        scale={typedScale(unit)}
        value={line.quantity}
        onChange={(quantity) => onChange({ quantity })}
      />
      <span className="w-20 shrink-0 text-sm">
        {unit === 'piece' && content ? (
          <Select
            aria-label={translate('Unité de la ligne {n}', { n })}
            value={line.entry ?? BASE_UNITS.piece}
            onChange={({ target }) => onChange({ entry: target.value as EntryUnit })}
          >
            {[BASE_UNITS.piece, contentUnitOf(content)].map((entry) => (
              <option key={entry} value={entry}>
                {translate(entry)}
              </option>
            ))}
          </Select>
        ) : (
          unit && baseUnitLabel(unit)
        )}
      </span>
      <span className="min-w-0 flex-1 text-end text-sm sm:w-36 sm:flex-none">
        {cost && <RecipeCost cost={{ ...cost, missing: [] }} names={names} />}
      </span>
      <RemoveButton label={translate('Retirer la ligne {n}', { n })} onClick={onRemove} />
    </li>
  );
}
