/*
 * Warns of ingredients that have run out and offers to mark what depends on them as sold out. The
 * list belongs to the parent: the card keeps only whether the dialog is open, and hands the same
 * items to it. Once the marking is done, `onMarked` tells the parent, and the card changes when
 * new items are passed in.
 */
import { IconAlertTriangle } from '@tabler/icons-react';
import { useState } from 'react';
import type { Depletion } from '../api/records/cafe.ts';
import { MarkSoldOutDialog } from '../cafe-menu/mark-sold-out-dialog.tsx';
import { localizedName, translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { TableCard } from '../ui/lists/table-card.tsx';
import { BaseUnitQuantity } from '../ui/values/tags.tsx';

export function DepletedIngredientsCard({
  items,
  onMarked,
}: {
  items: readonly Depletion[];
  onMarked: () => void;
}) {
  const [marking, setMarking] = useState(false);
  // With nothing depleted the whole card is left out. This return must stay below `useState`,
  // since React needs the same hooks to run on every render.
  if (items.length === 0) return null;
  return (
    <TableCard
      icon={<IconAlertTriangle aria-hidden size={22} className="text-bad" />}
      title={translate('Ingrédients épuisés')}
      sub={translate(
        "Plus de stock pour ces ingrédients : les produits et options qui en dépendent peuvent être marqués épuisés pour aujourd'hui.",
      )}
      action={<Button onClick={() => setMarking(true)}>{translate('Marquer épuisé…')}</Button>}
    >
      <ul>
        {items.map((item) => (
          <li
            key={item.ingredientId}
            className="flex flex-wrap items-baseline gap-x-4 border-line border-t px-4 py-2.5 text-sm"
          >
            <bdi className="font-semibold">{localizedName(item)}</bdi>
            <span className="font-bold text-bad">
              <BaseUnitQuantity qty={item.onHand} unit={item.unit} />
            </span>
            <span className="text-ink-soft">
              {translate('{p} produit(s) et {o} option(s) en dépendent', {
                p: item.products.length,
                o: item.options.length,
              })}
            </span>
          </li>
        ))}
      </ul>
      {marking && (
        <MarkSoldOutDialog
          items={items}
          onClose={() => setMarking(false)}
          onDone={() => {
            // The dialog is closed before the parent hears of it, so the parent need not know that
            // there was one.
            setMarking(false);
            onMarked();
          }}
        />
      )}
    </TableCard>
  );
}
