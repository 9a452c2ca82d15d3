import { compareFrench } from '@kavru/domain/text-order';
import { type ComponentProps, useMemo } from 'react';
import type { Ingredient } from '../api/records/recipes.ts';
import { localizedName, translate } from '../language/translate.ts';
import { Select } from '../ui/forms/fields.tsx';
import { Alert } from '../ui/notices.tsx';

/** In the order of the names that are shown: the till's own list puts "Œufs" behind "Yaourt", and knows only French. */
export function IngredientSelect({
  ingredients,
  prompt = translate('Choisir un ingrédient…'),
  onChange,
  ...select
}: Omit<ComponentProps<'select'>, 'onChange'> & {
  ingredients: readonly Ingredient[];
  /** Stands first, for no ingredient. */
  prompt?: string;
  onChange: (productId: string) => void;
}) {
  const listed = useMemo(
    () => ingredients.toSorted((a, b) => compareFrench(localizedName(a), localizedName(b))),
    [ingredients],
  );
  return (
    <Select {...select} onChange={({ target }) => onChange(target.value)}>
      <option value="">{prompt}</option>
      {listed.map((ingredient) => (
        <option key={ingredient.productId} value={ingredient.productId}>
          {localizedName(ingredient)}
        </option>
      ))}
    </Select>
  );
}

/** Says where to make them, while there is nothing to choose from. */
export function NoIngredientNotice({ ingredients }: { ingredients: readonly Ingredient[] }) {
  if (ingredients.length > 0) return null;
  return (
    <Alert tone="warn">
      {translate('Aucun ingrédient : créez-en dans Recettes et coûts › Ingrédients.')}
    </Alert>
  );
}
