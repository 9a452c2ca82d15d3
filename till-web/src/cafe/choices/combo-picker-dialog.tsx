import { IconCheck } from '@tabler/icons-react';
import { useState } from 'react';
import type { Combo, ComboSlot } from '../../api/records/cafe.ts';
import { defaultSelection, selectionValid } from '../../basket/options.ts';
import {
  ChoiceGrid,
  ChoiceKey,
  OptionGroupsPicker,
  optionPriceText,
} from '../../cafe-menu/choices/option-groups-picker.tsx';
import { localizedName, translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { Stepper } from '../../ui/forms/stepper.tsx';
import { Alert } from '../../ui/notices.tsx';
import type { ComboPick } from '../order/use-choices.ts';
import { inSortOrder, type OrderMenu } from '../order/use-order-menu.ts';

/** The same for every step: the button to go on stays under the finger. */
const HEIGHT = 640;

type Menu = Pick<OrderMenu, 'productById' | 'sellable' | 'groupsFor'>;

/** A combo, step by step: one product for each, with its options. */
export function ComboPickerDialog({
  combo,
  menu,
  onClose,
  onDone,
}: {
  combo: Combo;
  menu: Menu;
  onClose: () => void;
  onDone: (picks: readonly ComboPick[], quantity: string) => void;
}) {
  const slots = inSortOrder(combo.slots);
  const [step, setStep] = useState(0);
  const [picks, setPicks] = useState<ReadonlyMap<string, ComboPick>>(new Map());
  const [quantity, setQuantity] = useState(1);
  const slot = slots[step];
  if (!slot) return null;

  const pick = picks.get(slot.slotId);
  const picked = slots.flatMap(({ slotId }) => picks.get(slotId) ?? []);
  const last = step === slots.length - 1;
  const settled =
    pick !== undefined && selectionValid(menu.groupsFor(pick.product.productId), pick.selection);

  return (
    <Modal
      title={<bdi>{localizedName(combo)}</bdi>}
      sub={<StepBar slots={slots} step={step} picks={picks} />}
      width={520}
      height={HEIGHT}
      onClose={onClose}
      footer={
        <div className="flex w-full flex-wrap items-center gap-2">
          {step > 0 && (
            <Button size="touch" onClick={() => setStep(step - 1)}>
              {translate('Précédent')}
            </Button>
          )}
          <span className="grow" />
          {last && <Stepper value={quantity} onChange={setQuantity} />}
          <Button
            variant="primary"
            size="xl"
            className="w-full sm:w-44"
            disabled={!settled || (last && picked.length < slots.length)}
            onClick={() => (last ? onDone(picked, String(quantity)) : setStep(step + 1))}
          >
            {last ? translate('Ajouter') : translate('Suivant')}
          </Button>
        </div>
      }
    >
      <SlotChoices
        slot={slot}
        menu={menu}
        pick={pick}
        onPick={(now) => setPicks(new Map(picks).set(slot.slotId, now))}
      />
    </Modal>
  );
}

function StepBar({
  slots,
  step,
  picks,
}: {
  slots: readonly ComboSlot[];
  step: number;
  picks: ReadonlyMap<string, ComboPick>;
}) {
  return (
    <ol aria-label={translate('Étapes de la formule')} className="mt-1 flex flex-wrap gap-1.5">
      {slots.map((slot, place) => (
        <li
          key={slot.slotId}
          aria-current={place === step ? 'step' : undefined}
          className="flex items-center gap-1 rounded-full bg-counter px-3 py-1 font-semibold aria-[current]:bg-night aria-[current]:text-on-night"
        >
          <span className="numeric grid w-4 place-content-center">
            {picks.has(slot.slotId) ? <IconCheck aria-hidden size={16} /> : place + 1}
          </span>
          <bdi>{localizedName(slot)}</bdi>
        </li>
      ))}
    </ol>
  );
}

function SlotChoices({
  slot,
  menu,
  pick,
  onPick,
}: {
  slot: ComboSlot;
  menu: Menu;
  pick: ComboPick | undefined;
  onPick: (pick: ComboPick) => void;
}) {
  const choices = inSortOrder(slot.choices).flatMap(({ productId, upcharge }) => {
    const product = menu.productById.get(productId);
    return product && menu.sellable(productId) ? [{ product, upcharge }] : [];
  });
  return (
    <div className="grid gap-4">
      <section>
        <h3 dir="auto" className="mb-1.5 font-bold text-lg">
          {localizedName(slot)}
        </h3>
        {choices.length === 0 && (
          <Alert tone="warn">
            {translate('Aucun choix disponible pour cette étape (épuisé ou retiré).')}
          </Alert>
        )}
        <ChoiceGrid>
          {choices.map(({ product, upcharge }) => {
            const chosen = pick?.product.productId === product.productId;
            const selection = defaultSelection(menu.groupsFor(product.productId));
            return (
              <ChoiceKey
                key={product.productId}
                chosen={chosen}
                detail={optionPriceText(upcharge)}
                onClick={() => !chosen && onPick({ slotId: slot.slotId, product, selection })}
              >
                {localizedName(product)}
              </ChoiceKey>
            );
          })}
        </ChoiceGrid>
      </section>
      {pick && (
        <OptionGroupsPicker
          groups={menu.groupsFor(pick.product.productId)}
          selection={pick.selection}
          onChange={(selection) => onPick({ ...pick, selection })}
        />
      )}
    </div>
  );
}
