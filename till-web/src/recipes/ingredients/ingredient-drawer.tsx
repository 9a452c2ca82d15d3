/*
 * Shows the stock, cost and use of one ingredient, and below them the sections that change it. The
 * drawer keeps no copy of the record: what it shows comes from the `ingredient` prop, so a saved
 * change appears when the caller passes a new one. The sections share one callback for this,
 * except removal, which closes the drawer as well.
 */
import type { Ingredient } from '../../api/records/recipes.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { Drawer } from '../../ui/dialogs/dialogs.tsx';
import { Alert } from '../../ui/notices.tsx';
import { FigureRow } from '../../ui/values/figures.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { PackQuantity, UnitCost, usedByText } from '../cost-cells.tsx';
import { RemoveIngredientSection, SoldAtTillToggle } from './ingredient-flags.tsx';
import { OpeningStockSection } from './opening-stock.tsx';
import { PackEditor } from './pack-editor.tsx';
import { ThresholdsSection } from './thresholds.tsx';

/** Each section saves by itself. The caller then reads its list again, and hands in the ingredient as it is now. */
export function IngredientDrawer({
  ingredient,
  onChanged,
  onClose,
}: {
  ingredient: Ingredient;
  /**
   * Should settle only when the new list has been read, because a section may wait for it before
   * it takes another press.
   */
  onChanged: () => Promise<unknown>;
  onClose: () => void;
}) {
  // `cost.source` also decides which sections appear: once it is 'average', the opening stock
  // section is left out.
  const { unit, cost } = ingredient;
  // Spread into the sections, so that each of them works on the same record and reports back the
  // same way.
  const section = { ingredient, onDone: onChanged };
  return (
    <Drawer
      width={600}
      title={<bdi>{localizedName(ingredient)}</bdi>}
      sub={<LeftToRight>{ingredient.sku}</LeftToRight>}
      onClose={onClose}
    >
      <div className="grid grid-cols-1 gap-5">
        <dl className="grid gap-1 [&_dd]:shrink [&_dd]:font-semibold [&_dt]:shrink-0">
          <FigureRow label={translate('En stock')}>
            <PackQuantity qty={ingredient.onHand} unit={unit} packs={ingredient.packs} />
          </FigureRow>
          <FigureRow label={translate('Coût')}>
            <UnitCost cost={cost} unit={unit} />
          </FigureRow>
          <FigureRow label={translate('Utilisé par')}>{usedByText(ingredient.usedBy)}</FigureRow>
        </dl>
        {ingredient.needsReview && (
          <Alert tone="warn">
            {translate(
              'À revoir : une recette, une option ou un format enregistré dans une autre unité utilise cet ingrédient.',
            )}
          </Alert>
        )}
        <PackEditor {...section} />
        {cost.source !== 'average' && <OpeningStockSection {...section} />}
        <ThresholdsSection {...section} />
        <div className="grid grid-cols-1 gap-3 border-line border-t pt-4">
          <SoldAtTillToggle {...section} />
          <RemoveIngredientSection
            ingredient={ingredient}
            onDone={() => {
              // The drawer closes before the list is read again, since a removed ingredient has no
              // more place in it. The promise is returned so that whoever calls `onDone` can wait
              // for the reading.
              onClose();
              return onChanged();
            }}
          />
        </div>
      </div>
    </Drawer>
  );
}
