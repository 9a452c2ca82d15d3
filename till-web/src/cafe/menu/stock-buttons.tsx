/*
 * Adds the counter's buttons for booking a loss and for producing a preparation. Both depend on a
 * menu that carries ingredient ids and on the right to adjust stock. The loss dialog gets its
 * choices from the menu and the product map, while the produce button fetches its own list of
 * preparations. After either booking, or when its outcome is in doubt, the menu is reloaded.
 */
import { IconSoup, IconTrashX } from '@tabler/icons-react';
import { useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { recipesApi } from '../../api/calls/recipes-api.ts';
import type { CafeMenuAnswer } from '../../api/records/cafe.ts';
import type { Product } from '../../api/records/catalogue.ts';
import { sessionHas } from '../../api/session.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { type WasteChoice, wasteChoiceOf } from '../../recipes/waste-choices.ts';
import { lazyPart } from '../../ui/lazy-page.tsx';
import type { OrderController } from '../order/use-cafe-order.ts';
import { ToolButton } from './tool-button.tsx';

/**
 * The import runs only when the part is asked for, so the dialog's code is not loaded together
 * with the counter.
 */
const WasteDialog = lazyPart(async () => (await import('../../recipes/stock/waste-form.tsx')).WasteDialog);
const ProduceDialog = lazyPart(
  async () => (await import('../../recipes/stock/produce-dialog.tsx')).ProduceDialog,
);

/** What was spilt and what was cooked ahead is booked without leaving the counter. */
export function StockButtons({ cafe: { me, menu, productById, reloadMenu } }: { cafe: OrderController }) {
  const [declaring, setDeclaring] = useState(false);
  // An empty ingredientIds array passes this test; only a missing one hides the buttons. Returning
  // here also keeps ProduceButton unmounted, so its list is not requested for someone without the
  // right.
  if (!menu?.ingredientIds || !sessionHas(me, 'stock.adjust')) return null;
  const close = () => setDeclaring(false);
  return (
    <>
      <ToolButton
        icon={IconTrashX}
        aria-label={translate('Déclarer une perte')}
        onClick={() => setDeclaring(true)}
      >
        {translate('Perte')}
      </ToolButton>
      {declaring && (
        <WasteDialog
          choices={wasteChoices(menu, productById)}
          onClose={close}
          onInDoubt={reloadMenu}
          onDone={() => {
            close();
            void reloadMenu();
          }}
        />
      )}
      <ProduceButton onProduced={reloadMenu} />
    </>
  );
}

export function wasteChoices(menu: CafeMenuAnswer, productById: ReadonlyMap<string, Product>): WasteChoice[] {
  // The set removes repeated ids and later tells which dishes are already listed as ingredients.
  const ingredientIds = new Set(menu.ingredientIds);
  const ingredients = [...ingredientIds].flatMap((productId) => {
    // An id without a known product is skipped. Whether the product is active is not asked here,
    // unlike for the dishes below.
    const product = productById.get(productId);
    return product ? [wasteChoiceOf({ productId, label: localizedName(product), unit: product.unit })] : [];
  });
  // What is bought ready to sell has no ingredients to lose: its loss is booked on the stock page.
  const dishes = (menu.dishIds ?? []).flatMap((productId): WasteChoice[] => {
    const product = productById.get(productId);
    // Dishes must be active and counted by the piece. One that is also an ingredient is already in
    // the first list, and a second entry would repeat its productId.
    if (!product?.active || product.unit !== 'piece' || ingredientIds.has(productId)) return [];
    return [{ productId, label: localizedName(product), target: { kind: 'product' } }];
  });
  return [...ingredients, ...dishes];
}

function ProduceButton({ onProduced }: { onProduced: () => void }) {
  const { data, reload } = useApiData(recipesApi.producible);
  const [producing, setProducing] = useState(false);
  // Hides the button while the list is loading and when there is nothing to produce.
  if (!data?.length) return null;
  return (
    <>
      <ToolButton
        icon={IconSoup}
        aria-label={translate('Produire une préparation')}
        onClick={() => {
          // Not awaited: the dialog opens at once with the list at hand and receives the newer one
          // through data when it arrives.
          void reload();
          setProducing(true);
        }}
      >
        {translate('Produire')}
      </ToolButton>
      {producing && (
        <ProduceDialog
          preparations={data}
          onClose={() => setProducing(false)}
          onInDoubt={onProduced}
          onDone={() => {
            setProducing(false);
            // Refreshes the preparations kept here; onProduced then has the caller reload the
            // menu, which is a separate answer.
            void reload();
            onProduced();
          }}
        />
      )}
    </>
  );
}
