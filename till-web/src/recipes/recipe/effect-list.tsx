/*
 * Draws an editable list of effects without keeping any state of its own. A field reports only
 * what it changed, the list merges that into the draft at its place, and the caller receives a
 * whole new list. The kind of each effect decides which fields are drawn. The drafts hold text as
 * it was typed, and turning it into a request is left to the caller.
 */
import { OPTION_EFFECTS_MAX } from '@kavru/domain/input-limits';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import type { Ingredient } from '../../api/records/recipes.ts';
import { baseUnitLabel } from '../../format/units.ts';
import { markTranslatable, translate } from '../../language/translate.ts';
import { AddButton, RemoveButton } from '../../ui/buttons/icon-button.tsx';
import { AmountInput } from '../../ui/forms/amount-input.tsx';
import { Select } from '../../ui/forms/fields.tsx';
import { IngredientSelect } from '../ingredient-select.tsx';
import { typedScale } from '../quantities.ts';
import { type EffectDraft, newEffectDraft } from './recipe-draft.ts';

/**
 * The keys are the option values and go back into the draft as its kind, so they must match the
 * kinds of a draft. Their order is the order of the choices.
 */
const EFFECT_KIND_LABELS = markTranslatable({ add: 'Ajoute', replace: 'Remplace', scale: 'Multiplie' });

interface Choices {
  /**
   * What may be added or put in place of a target; the unit of a quantity is looked up here too.
   */
  ingredients: readonly Ingredient[];
  /** What may be replaced or multiplied. */
  targets: readonly Ingredient[];
}

/** Each effect reads as a sentence: "Remplace" milk "par" oat milk. */
export function EffectListEditor({
  label,
  effects,
  onChange,
  ...choices
}: Choices & {
  label: string;
  effects: readonly EffectDraft[];
  /**
   * Gets the complete list after each change, in a new array. The one passed in is never altered,
   * so a caller may compare references to detect an edit.
   */
  onChange: (effects: readonly EffectDraft[]) => void;
}) {
  // Rows are keyed by effect and not by place: when the second of three is removed, the third is
  // renumbered to 2 but keeps its own inputs. The add button goes away once the maximum is
  // reached.
  return (
    <fieldset aria-label={label} className="grid min-w-0 grid-cols-1 gap-2">
      {effects.length === 0 && <p className="text-ink-soft text-sm">{translate('Aucun effet.')}</p>}
      {effects.map((effect, place) => (
        <div key={effect.effectId} className="flex items-start gap-1 rounded-key bg-paper-dim p-2">
          <EffectFields
            effect={effect}
            n={place + 1}
            onChange={(changes) => onChange(effects.with(place, { ...effect, ...changes }))}
            {...choices}
          />
          <RemoveButton
            label={translate("Retirer l'effet {n}", { n: place + 1 })}
            onClick={() => onChange(effects.toSpliced(place, 1))}
          />
        </div>
      ))}
      {effects.length < OPTION_EFFECTS_MAX && (
        <AddButton onClick={() => onChange([...effects, newEffectDraft()])}>
          {translate('Ajouter un effet')}
        </AddButton>
      )}
    </fieldset>
  );
}

/**
 * An added ingredient has no target, a multiplied one has a factor instead of an ingredient, and a
 * replacement has both a target and an ingredient. Changing the kind sends the kind alone, so a
 * factor of 2 typed earlier is still there when the user comes back to it.
 */
function EffectFields({
  effect,
  n,
  ingredients,
  targets,
  onChange,
}: Choices & { effect: EffectDraft; n: number; onChange: (changes: Partial<EffectDraft>) => void }) {
  const { kind } = effect;
  const adds = kind === 'add';
  // The unit is that of the ingredient added or put in, not of the target, because the quantity is
  // counted in it. Until one is chosen it is undefined: the field then takes three decimals and
  // shows no unit. With an ingredient in kg it takes whole grams.
  const unit = ingredients.find(({ productId }) => productId === effect.ingredientId)?.unit;
  return (
    <div className="grid min-w-0 grow grid-cols-1 items-center gap-2 sm:grid-cols-[8.5rem_minmax(0,1fr)]">
      <Select
        aria-label={translate("Type de l'effet {n}", { n })}
        value={kind}
        onChange={({ target }) => onChange({ kind: target.value as EffectDraft['kind'] })}
      >
        {Object.entries(EFFECT_KIND_LABELS).map(([value, words]) => (
          <option key={value} value={value}>
            {translate(words)}
          </option>
        ))}
      </Select>
      {!adds && (
        <>
          <IngredientSelect
            aria-label={translate('Ingrédient visé (effet {n})', { n })}
            ingredients={targets}
            value={effect.targetIngredientId}
            onChange={(targetIngredientId) => onChange({ targetIngredientId })}
          />
          <span className="text-sm sm:text-end">{translate('par')}</span>
        </>
      )}
      {kind === 'scale' ? (
        <AmountInput
          aria-label={translate('Facteur (effet {n})', { n })}
          className="w-24"
          placeholder="2"
          scale={QUANTITY_SCALE}
          value={effect.factor}
          onChange={(factor) => onChange({ factor })}
        />
      ) : (
        <div className="flex flex-wrap items-center gap-2">
          <IngredientSelect
            aria-label={translate(
              adds ? 'Ingrédient ajouté (effet {n})' : 'Ingrédient de remplacement (effet {n})',
              { n },
            )}
            className="flex-1 basis-40"
            ingredients={ingredients}
            value={effect.ingredientId}
            onChange={(ingredientId) => onChange({ ingredientId })}
          />
          <span className="flex items-center gap-2">
            <AmountInput
              aria-label={translate(
                adds ? 'Quantité ajoutée (effet {n})' : 'Quantité facultative (effet {n})',
                { n },
              )}
              className="w-24"
              placeholder={adds ? undefined : translate('même')}
              scale={typedScale(unit)}
              value={effect.quantity}
              onChange={(quantity) => onChange({ quantity })}
            />
            <span className="min-w-7 text-sm">{unit && baseUnitLabel(unit)}</span>
          </span>
        </div>
      )}
    </div>
  );
}
