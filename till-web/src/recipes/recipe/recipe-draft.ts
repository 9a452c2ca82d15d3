import type { OptionEffect, Recipe } from '../../api/records/recipes.ts';
import { newUuid } from '../../base/new-uuid.ts';
import { decimalForField } from '../../format/money.ts';
import { baseUnitLabel } from '../../format/units.ts';
import { translate } from '../../language/translate.ts';
import type { NameOf } from '../cost-cells.tsx';
import { type EntryUnit, quantityForField, quantityToday, type UnitsToday } from '../quantities.ts';

export interface LineDraft {
  recipeLineId: string;
  ingredientId: string;
  /** In grams, millilitres or pieces. */
  quantity: string;
  entry?: EntryUnit | undefined;
}

/** A field that its kind does not use is kept, and not sent. */
export interface EffectDraft {
  effectId: string;
  kind: 'add' | 'replace' | 'scale';
  targetIngredientId: string;
  ingredientId: string;
  quantity: string;
  factor: string;
}

/** What an option does to one product in place of its defaults: these effects, or nothing at all. */
export type Override = readonly EffectDraft[] | { none: string };

export interface RecipeDraft {
  lines: readonly LineDraft[];
  /** By option. One without an entry keeps its default effects. */
  overrides: Readonly<Record<string, Override | undefined>>;
  zeroProductStock: boolean;
}

export const emptyRecipeDraft: RecipeDraft = { lines: [], overrides: {}, zeroProductStock: true };

export const newLineDraft = (): LineDraft => ({ recipeLineId: newUuid(), ingredientId: '', quantity: '' });

export function newEffectDraft(): EffectDraft {
  return {
    effectId: newUuid(),
    kind: 'replace',
    targetIngredientId: '',
    ingredientId: '',
    quantity: '',
    factor: '',
  };
}

/** A mark of "no effect" has no draft. */
export function effectsToDrafts(effects: readonly OptionEffect[], today: UnitsToday): EffectDraft[] {
  return effects.flatMap(
    ({ effectId, kind, targetIngredientId, ingredientId, ingredientUnit: unit, quantity, factor }) =>
      kind === 'none'
        ? []
        : {
            effectId,
            kind,
            targetIngredientId: targetIngredientId ?? '',
            ingredientId: ingredientId ?? '',
            quantity:
              quantity && ingredientId && unit ? quantityToday(quantity, { ingredientId, unit }, today) : '',
            factor: decimalForField(factor),
          },
  );
}

/**
 * Effects of an option that has left the menu are left behind. Nobody could see them in the editor, and the engine
 * would refuse every save that brings them back.
 */
export function recipeToDraft(
  { lines, effects, options }: Pick<Recipe, 'lines' | 'effects' | 'options'>,
  today: UnitsToday,
): RecipeDraft {
  const overrides: Record<string, Override> = {};
  for (const { optionId } of options) {
    const own = effects.filter((effect) => effect.optionId === optionId);
    const none = own.find(({ kind }) => kind === 'none');
    if (own.length > 0) overrides[optionId] = none ? { none: none.effectId } : effectsToDrafts(own, today);
  }
  return {
    lines: lines.map((line) => ({
      recipeLineId: line.recipeLineId,
      ingredientId: line.ingredientId,
      quantity: quantityToday(line.quantity, line, today),
    })),
    overrides,
    zeroProductStock: true,
  };
}

export function describeEffect(effect: OptionEffect, nameOf: NameOf): string {
  const { quantity, ingredientUnit } = effect;
  const target = nameOf(effect.targetIngredientId ?? '');
  const ingredient = nameOf(effect.ingredientId ?? '');
  const amount = quantity &&
    ingredientUnit && {
      qty: quantityForField(quantity, ingredientUnit),
      unit: baseUnitLabel(ingredientUnit),
    };
  switch (effect.kind) {
    case 'none':
      return translate('aucun effet pour ce produit');
    case 'scale':
      return translate('multiplie {a} par {f}', { a: target, f: decimalForField(effect.factor ?? '1') });
    case 'add':
      return translate(amount ? 'ajoute {qty} {unit} de {a}' : 'ajoute {a}', { a: ingredient, ...amount });
    case 'replace':
      return translate(amount ? 'remplace {a} par {qty} {unit} de {b}' : 'remplace {a} par {b}', {
        a: target,
        b: ingredient,
        ...amount,
      });
  }
}
