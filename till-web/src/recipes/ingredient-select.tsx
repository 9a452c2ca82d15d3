import type { ComponentProps } from 'react';
import type { Ingredient } from '../api/records/recipes.ts';
import { localizedName, translate } from '../language/translate.ts';
import { Select } from '../ui/forms/fields.tsx';
import { Alert } from '../ui/notices.tsx';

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
  return (
    <Select {...select} onChange={({ target }) => onChange(target.value)}>
      <option value="">{prompt}</option>
      {ingredients.map((ingredient) => (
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
