/*
 * Adds the café's sections to the drawer of a product: its menu settings, its recipe and its use
 * as an ingredient. What appears depends on the data that could be read: without a menu the first
 * is left out, without recipe data the other two. A product that is itself an ingredient gets the
 * ingredient tools instead of a recipe. After a save the café data is read again, and the new data
 * decides which sections are drawn.
 */
import { useRef, useState } from 'react';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import type { Product } from '../../api/records/catalogue.ts';
import type { MarginRow } from '../../api/records/recipes.ts';
import { ProductCafeSection } from '../../cafe-menu/product-cafe-settings.tsx';
import { localizedName, translate } from '../../language/translate.ts';
import { type EditorParts, useEditorPart } from '../../products/editor-parts.ts';
import { type NameOf, namesIn } from '../../recipes/cost-cells.tsx';
import {
  type IngredientSectionProps,
  RemoveIngredientSection,
  SoldAtTillToggle,
} from '../../recipes/ingredients/ingredient-flags.tsx';
import { PackEditor } from '../../recipes/ingredients/pack-editor.tsx';
import { MarginFigures } from '../../recipes/recipe/margin-figures.tsx';
import { RecipeDrawer } from '../../recipes/recipe/recipe-drawer.tsx';
import { Button } from '../../ui/buttons/button.tsx';
import { DrawerSection } from '../../ui/dialogs/drawer-section.tsx';
import { CheckField } from '../../ui/forms/fields.tsx';
import { Alert, Badge } from '../../ui/notices.tsx';
import { useSubmit } from '../../ui/sending/use-submit.ts';
import type { CafeCatalogue } from '../cafe-catalogue.ts';

/** What a café adds to the drawer of a saved product. Saving one of these sections leaves the drawer open. */
export function CafeSections({
  product,
  cafe,
  parts,
}: {
  product: Product;
  cafe: CafeCatalogue;
  parts: EditorParts;
}) {
  const { menu, recipes, reloadMenu, reloadRecipes } = cafe;
  // Being in this map is what makes a product an ingredient here. It is also `undefined` while the
  // recipes are not loaded, so the sections below test `recipes` as well.
  const ingredient = recipes?.ingredients.get(product.productId);
  // Replaces two callbacks and passes on the rest of the drawer's parts as they are. The overrides
  // have to follow the spread, or the drawer's own `onClose` would win and a save here would close
  // it.
  const stayingOpen = { ...parts, onSaved: () => Promise.all([reloadMenu(), reloadRecipes()]), onClose() {} };
  return (
    <>
      {menu && <ProductCafeSection product={product} menu={menu} parts={stayingOpen} />}
      {recipes && !ingredient && (
        <ProductRecipeSection
          product={product}
          row={recipes.margins.get(product.productId)}
          names={namesIn([...recipes.ingredients.values()])}
          onSaved={reloadRecipes}
        />
      )}
      {recipes && (
        <DrawerSection title={translate('Ingrédient')}>
          {ingredient ? (
            <IngredientTools ingredient={ingredient} parts={stayingOpen} onDone={reloadRecipes} />
          ) : (
            <UseAsIngredient product={product} onDone={reloadRecipes} />
          )}
        </DrawerSection>
      )}
    </>
  );
}

function ProductRecipeSection({
  product,
  row,
  names,
  onSaved,
}: {
  product: Product;
  row: MarginRow | undefined;
  names: NameOf;
  onSaved: () => void;
}) {
  const [editing, setEditing] = useState(false);
  // Only products sold by the piece can have a recipe. The test comes after `useState` because
  // hooks must run whatever the unit is.
  if (product.unit !== 'piece') {
    return <DrawerSection title={translate('Recette')} sub={translate('Vendu au poids : pas de recette.')} />;
  }
  // Only an explicit `false` counts as having a recipe. A product without a margin row gives
  // `undefined` and is treated like one without a recipe.
  const recipe = row?.noRecipe === false ? row : undefined;
  // A recipe that needs review is shown with its cost as `null`, so the stored figure does not
  // pass for a known one. The badge beside the button tells why.
  return (
    <DrawerSection
      title={translate('Recette')}
      sub={recipe ? '' : translate('Pas de recette : la vente déduit le stock du produit lui-même.')}
    >
      {recipe && (
        <MarginFigures
          cost={recipe.needsReview ? null : recipe.cost}
          margin={recipe.margin}
          marginPercent={recipe.marginPercent}
          names={names}
        />
      )}
      <div className="flex flex-wrap items-center gap-3">
        <Button size="touch" onClick={() => setEditing(true)}>
          {translate(recipe ? 'Modifier la recette' : 'Créer la recette')}
        </Button>
        {row?.needsReview && <Badge tone="bad">{translate('recette à revoir')}</Badge>}
      </div>
      {editing && (
        <RecipeDrawer
          productId={product.productId}
          productLabel={localizedName(product)}
          onSaved={onSaved}
          onClose={() => setEditing(false)}
        />
      )}
    </DrawerSection>
  );
}

/**
 * The packs have a form of their own inside `PackEditor`, while the drawer has to know whether
 * they hold unsaved typing and how to save them. This component links the two through a counter
 * and a reference to the surrounding element.
 */
function IngredientTools({ parts, ...section }: IngredientSectionProps & { parts: EditorParts }) {
  const { ingredient } = section;
  // Whatever is typed into the packs counts as unsaved until they are saved.
  const [keystrokes, setKeystrokes] = useState(0);
  const packs = useRef<HTMLDivElement>(null);
  // `requestSubmit` acts like a press on the form's own button, with validation and the submit
  // event; `submit` would skip both. Nothing happens when no form is drawn.
  const save = () => packs.current?.querySelector('form')?.requestSubmit();
  // The counter stands for the packs' values, which are not known here. Three input events take it
  // from 0 to 3, so typing something and deleting it again still counts as a change.
  const { saved } = useEditorPart(parts, keystrokes, save);
  // Input events bubble, so one handler on the wrapper hears all the pack fields. The editor's key
  // joins the unit and the pack ids, for example "g a,b": when a pack is added or removed or the
  // unit changes, the editor starts afresh from the new data.
  return (
    <>
      <p className="text-ink-soft text-sm">{translate('Ce produit est un ingrédient de vos recettes.')}</p>
      <SoldAtTillToggle {...section} />
      <div ref={packs} onInput={() => setKeystrokes(keystrokes + 1)}>
        <PackEditor
          key={`${ingredient.unit} ${ingredient.packs.map(({ packId }) => packId)}`}
          ingredient={ingredient}
          onDone={async () => saved()}
        />
      </div>
      <RemoveIngredientSection {...section} />
    </>
  );
}

/**
 * The box is drawn unchecked at all times. Once the product is an ingredient and the data has been
 * read again, `CafeSections` draws the ingredient tools in its place.
 */
function UseAsIngredient({
  product: { productId, trackLots },
  onDone,
}: {
  product: Product;
  onDone: () => Promise<unknown>;
}) {
  const { busy, refusal, submit } = useSubmit(async () => {
    await recipesApi.setIngredient(productId, { ingredient: true });
    // Awaited, so that the submit lasts until the new data has been read and the box is not
    // offered again in between.
    await onDone();
  });
  // A product tracked by lot cannot be switched on, and the text under the label then gives the
  // reason instead of the usual hint.
  return (
    <>
      <CheckField checked={false} disabled={trackLots || busy} onChange={() => submit()}>
        {translate('Utilisé comme ingrédient')}
        <span className="block text-ink-soft text-xs">
          {translate(
            trackLots
              ? 'Produit suivi par lot : il ne peut pas être un ingrédient.'
              : 'Ses quantités seront déduites par les recettes des produits vendus.',
          )}
        </span>
      </CheckField>
      {refusal && <Alert>{refusal}</Alert>}
    </>
  );
}
