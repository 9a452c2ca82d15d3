/*
 * Shows the options linked to a product and lets the user choose, for each one, between its
 * default effects, effects of this product's own, and no effect. The current choice is not stored
 * here: it is read from the draft's overrides, where an absent entry means the defaults, an array
 * means own effects and an object with `none` means nothing. A change in a row travels up as a
 * whole new overrides object, and the parent's next render brings it back down.
 */
import type { Ingredient, OptionEffect, RecipeOption } from '../../api/records/recipes.ts';
import { newUuid } from '../../base/new-uuid.ts';
import { roundToCents } from '../../format/exact-numbers.ts';
import { formatSignedMoney, isZeroDecimal, NO_AMOUNT } from '../../format/money.ts';
import { leftToRight, localizedName, translate } from '../../language/translate.ts';
import { DrawerSection } from '../../ui/dialogs/drawer-section.tsx';
import { Select } from '../../ui/forms/fields.tsx';
import { Badge } from '../../ui/notices.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import type { NameOf } from '../cost-cells.tsx';
import { EffectListEditor } from './effect-list.tsx';
import { describeEffect, type Override, type RecipeDraft } from './recipe-draft.ts';

/**
 * An option as the drawer has loaded it, with the name of its group and its default effects
 * already resolved.
 */
export interface LinkedOption extends RecipeOption {
  groupName: string;
  /**
   * Kept apart from the option's `effects`, which may be this product's own, so that the row can
   * still show the defaults while they are overridden.
   */
  defaults: readonly OptionEffect[];
}

interface Context {
  ingredients: readonly Ingredient[];
  /** The ingredients of the recipe's lines. */
  targets: readonly Ingredient[];
  /**
   * Turns an ingredient id into the name shown in the description of an effect.
   */
  names: NameOf;
}

/** What each option of a product does to its recipe, group by group. */
export function OptionEffects({
  options,
  overrides,
  onChange,
  ...context
}: Context & {
  options: readonly LinkedOption[];
  /**
   * Keyed by option id, not by group.
   */
  overrides: RecipeDraft['overrides'];
  onChange: (overrides: RecipeDraft['overrides']) => void;
}) {
  // Options of the same group share one key, so the heading appears once. A Map keeps insertion
  // order, so groups come in the order of their first option.
  const groups = new Map(options.map(({ groupId, groupName }) => [groupId, groupName]));
  return (
    <DrawerSection title={translate('Options')}>
      {[...groups].map(([groupId, groupName]) => (
        <div key={groupId} className="grid grid-cols-1 gap-2">
          <h4 className="font-semibold text-ink-soft text-sm">
            <bdi>{groupName}</bdi>
          </h4>
          {options
            .filter((option) => option.groupId === groupId)
            .map((option) => (
              <OptionEffectRow
                key={option.optionId}
                option={option}
                override={overrides[option.optionId]}
                onOverride={(override) => onChange({ ...overrides, [option.optionId]: override })}
                {...context}
              />
            ))}
        </div>
      ))}
    </DrawerSection>
  );
}

/**
 * The select has no state of its own: no override reads as inherit, a `none` mark as none, and an
 * array, even an empty one, as own. Choosing own therefore starts with an empty list and opens the
 * effect editor.
 */
function OptionEffectRow({
  option,
  override,
  onOverride,
  names,
  ...choices
}: Context & {
  option: LinkedOption;
  override: Override | undefined;
  /**
   * Receives undefined to go back to the defaults. The option's key then stays in the overrides
   * with an undefined value, which parseRecipeDraft reads as an empty list.
   */
  onOverride: (override: Override | undefined) => void;
}) {
  const name = localizedName(option);
  // These figures come with the loaded option and do not follow the draft. A null costDelta hides
  // the cost and margin text; a null marginDelta shows NO_AMOUNT in place of the margin.
  const { priceDelta, costDelta, marginDelta } = option;
  // Without defaults this is an empty string, which is falsy, so the text for no default effect is
  // shown instead.
  const defaults = option.defaults.map((effect) => describeEffect(effect, names)).join(' ; ');
  return (
    <div className="grid grid-cols-1 gap-2 rounded-key border border-line p-3">
      <div className="flex flex-wrap items-baseline gap-x-2 text-sm">
        <bdi className="font-semibold text-base">{name}</bdi>
        {option.isDefault && <Badge tone="brand">{translate('par défaut')}</Badge>}
        {!isZeroDecimal(priceDelta) && <LeftToRight>{formatSignedMoney(priceDelta)}</LeftToRight>}
        {costDelta !== null && (
          <span className="ms-auto text-ink-soft">
            {translate('écart de coût {cost} · marge {margin}', {
              cost: leftToRight(formatSignedMoney(roundToCents(costDelta))),
              margin: marginDelta === null ? NO_AMOUNT : leftToRight(formatSignedMoney(marginDelta)),
            })}
          </span>
        )}
        <p className="w-full text-ink-soft">
          {translate('Par défaut : {effect}', { effect: defaults || translate('aucun effet par défaut') })}
        </p>
      </div>
      <Select
        aria-label={translate('Effet de {name} pour ce produit', { name })}
        value={!override ? 'inherit' : 'none' in override ? 'none' : 'own'}
        onChange={({ target: { value } }) =>
          onOverride(value === 'inherit' ? undefined : value === 'none' ? { none: newUuid() } : [])
        }
      >
        <option value="inherit">{translate("Effet par défaut de l'option")}</option>
        <option value="own">{translate('Remplacer pour ce produit')}</option>
        <option value="none">{translate('Aucun effet pour ce produit')}</option>
      </Select>
      {override && !('none' in override) && (
        <EffectListEditor
          label={translate('Effets de {name} pour ce produit', { name })}
          effects={override}
          onChange={onOverride}
          {...choices}
        />
      )}
    </div>
  );
}
