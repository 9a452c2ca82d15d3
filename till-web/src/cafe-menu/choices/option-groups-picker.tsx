/*
 * Draws each option group as a grid of keys, with a stepper below for chosen options that may be
 * taken more than once. It keeps no state of its own: the selection comes in from the caller, and
 * a tap or a step hands a whole new one to `onChange`. What appears as chosen, full or sold out is
 * worked out from that selection at each render.
 */
import { OPTION_QUANTITY_MAX } from '@kavru/domain/input-limits';
import { IconCheck } from '@tabler/icons-react';
import type { ComponentProps, ReactNode } from 'react';
import {
  distinctChoiceCount,
  type MenuOption,
  modifierPriceText,
  type OptionGroup,
  type OptionSelection,
  optionCount,
  setOptionQuantity,
} from '../../basket/options.ts';
import { formatSignedMoney } from '../../format/money.ts';
import { leftToRight, localizedName, translate } from '../../language/translate.ts';
import { ToggleButton } from '../../ui/buttons/toggle-button.tsx';
import { Stepper } from '../../ui/forms/stepper.tsx';
import { groupRuleText } from './group-rule.ts';

interface Choosing {
  /**
   * Holds the choices of all groups together; a change in one group copies the map and leaves the
   * others as they were.
   */
  selection: OptionSelection;
  onChange: (selection: OptionSelection) => void;
}

/** The questions of one product, all in sight. */
export function OptionGroupsPicker({
  groups,
  focusFirst = false,
  ...choosing
}: Choosing & { groups: readonly OptionGroup[]; focusFirst?: boolean }) {
  return groups.map((group, place) => (
    <GroupPicker key={group.groupId} group={group} focusFirst={focusFirst && place === 0} {...choosing} />
  ));
}

function GroupPicker({
  group,
  focusFirst,
  selection,
  onChange,
}: Choosing & { group: OptionGroup; focusFirst: boolean }) {
  const chosen = selection.get(group.groupId) ?? [];
  const single = group.maxChoices === 1;
  // At the maximum, options not yet chosen are locked. A group with one choice is never full in
  // this sense, because a tap on another option replaces the first.
  const full = !single && distinctChoiceCount(group, chosen) >= group.maxChoices;
  const unitsOf = (option: MenuOption) => optionCount(chosen, option.optionId);
  // A sold-out option that is already chosen stays usable, or it could not be taken off again.
  const isGone = (option: MenuOption) => option.soldOut === true && unitsOf(option) === 0;
  // Skips sold-out options, so that the focus does not go to a disabled key.
  const first = group.options.find((option) => !isGone(option));

  return (
    <fieldset role={single ? 'radiogroup' : undefined} className="min-w-0">
      <legend className="mb-1.5">
        <bdi className="font-bold">{localizedName(group)}</bdi>{' '}
        <span className={`mx-1 text-sm ${group.minChoices > 0 ? 'text-warn' : 'text-ink-soft'}`}>
          {groupRuleText(group)}
        </span>
      </legend>
      <ChoiceGrid>
        {group.options.map((option) => {
          const units = unitsOf(option);
          const gone = isGone(option);
          return (
            <ChoiceKey
              key={option.optionId}
              chosen={units > 0}
              radio={single}
              autoFocus={focusFirst && option === first}
              disabled={gone || (full && units === 0)}
              detail={gone ? translate('Épuisé') : optionPriceText(option.priceDelta, units)}
              onClick={() => onChange(touchOption(selection, group, option))}
            >
              {localizedName(option)}
            </ChoiceKey>
          );
        })}
      </ChoiceGrid>
      {group.options.map((option) => {
        const name = localizedName(option);
        // The same ceiling that `setOptionQuantity` applies, so the stepper does not offer units
        // that would be cut off.
        const most = Math.min(OPTION_QUANTITY_MAX, option.maxQuantity ?? 1);
        if (most === 1 || unitsOf(option) === 0) return null;
        return (
          <div key={option.optionId} className="mt-2 flex items-center justify-between gap-3">
            <bdi className="min-w-0 break-words">{name}</bdi>
            <Stepper
              label={translate('Quantité de {name}', { name })}
              less={translate('Moins de {name}', { name })}
              more={translate('Plus de {name}', { name })}
              value={unitsOf(option)}
              min={0}
              max={most}
              onChange={(units) => onChange(setOptionQuantity(selection, group.groupId, option, units))}
            >
              {leftToRight(`×${unitsOf(option)}`)}
            </Stepper>
          </div>
        );
      })}
    </fieldset>
  );
}

/**
 * Turns a tap into the next selection. With several choices allowed it toggles between no unit and
 * one, so tapping an option with 3 units clears all of them.
 */
function touchOption(selection: OptionSelection, group: OptionGroup, option: MenuOption): OptionSelection {
  const isChosen = selection.get(group.groupId)?.includes(option.optionId) === true;
  if (group.maxChoices !== 1) return setOptionQuantity(selection, group.groupId, option, isChosen ? 0 : 1);
  // A required single choice cannot be tapped away, only exchanged; the unchanged selection is
  // returned.
  if (isChosen && group.minChoices > 0) return selection;
  // Writing a fresh one-element list drops the option chosen before.
  return new Map(selection).set(group.groupId, isChosen ? [] : [option.optionId]);
}

/** The empty text for what changes nothing. */
export function optionPriceText(priceDelta: string, units = 1): string {
  // With 0 units the price of one is shown, because `modifierQuantity` raises everything below 2
  // to 1. A reduction of 0.50 thus reads −0.50 before it is chosen and −1.50 at three units.
  const price = modifierPriceText({ priceDelta, quantity: units });
  return price === null ? '' : leftToRight(formatSignedMoney(price));
}

export function ChoiceGrid({ children }: { children: ReactNode }) {
  return <div className="grid grid-cols-2 gap-2 sm:grid-cols-3">{children}</div>;
}

/** An option, or a product of a combo. Its mark lies in a corner: no word moves when it is chosen. */
export function ChoiceKey({
  chosen,
  radio = false,
  detail,
  children,
  ...native
}: ComponentProps<'button'> & { chosen: boolean; radio?: boolean; detail: string }) {
  // A radio tells its state by `aria-checked`, so `aria-pressed` is set to undefined for it.
  // `native` is spread last: a `className` given by a caller would replace the one here and not
  // add to it.
  return (
    <ToggleButton
      pressed={chosen}
      {...(radio && { role: 'radio', 'aria-checked': chosen, 'aria-pressed': undefined })}
      className="relative min-h-14 px-4 aria-checked:border-brand-deep aria-checked:bg-brand-wash"
      {...native}
    >
      {chosen && <IconCheck aria-hidden size={16} className="absolute end-0.5 top-0.5 text-brand-deep" />}
      <bdi className="block break-words">{children}</bdi>{' '}
      {detail && <span className="numeric block font-normal text-ink-soft">{detail}</span>}
    </ToggleButton>
  );
}
