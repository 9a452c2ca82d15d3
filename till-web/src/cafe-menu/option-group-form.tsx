/*
 * Shows the form that makes or changes one option group, with its rows of options and, for stored
 * options, a panel for their default ingredient effects. The typed values live in one draft held
 * by the form; the rows keep no copy and pass each change up as a new list. Effects typed in the
 * panels are kept apart, in a map of save functions shared with the form. Submitting checks the
 * draft, saves the group, then runs those functions, and only then closes the form.
 */
import { type ReactNode, useState } from 'react';
import type { MenuGroup } from '../api/records/cafe.ts';
import { announce } from '../base/window-events.ts';
import { currencyUnit, useLocale } from '../format/locale.ts';
import { localizedName, translate } from '../language/translate.ts';
import { OptionDefaultEffectEditor, type UnsavedEffects } from '../recipes/recipe/default-effects.tsx';
import { Button } from '../ui/buttons/button.tsx';
import { AddButton, MoveButtons, RemoveButton } from '../ui/buttons/icon-button.tsx';
import { DrawerSection } from '../ui/dialogs/drawer-section.tsx';
import { AmountField, AmountInput } from '../ui/forms/amount-input.tsx';
import { CheckField, Field, FormGrid, Input, Select } from '../ui/forms/fields.tsx';
import { useDraft } from '../ui/forms/use-draft.ts';
import { Alert } from '../ui/notices.tsx';
import { unlessProblem } from '../ui/sending/input-problem.ts';
import { useRepeatableRequest } from '../ui/sending/repeatable-request.ts';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { type MenuEditorProps, MenuForm, RowNames } from './menu-form.tsx';
import { saveGroup } from './menu-saving.ts';
import {
  groupFormToBody,
  groupToForm,
  namesBelowZero,
  newOptionForm,
  type OptionForm,
} from './option-group-draft.ts';
import { StationOptions } from './station-choices.tsx';

/**
 * The group is read only when the draft is first made, so whoever shows this form has to remount
 * it to edit another group.
 */
export function OptionGroupForm({
  group,
  menu,
  products,
  onSaved,
  onClose,
}: MenuEditorProps & { group: MenuGroup | undefined }) {
  const { scale } = useLocale();
  // Kept from one attempt to the next, so that a retry after a lost answer changes the group
  // already made instead of making a second one.
  const request = useRepeatableRequest();
  const draft = useDraft(() => groupToForm(group));
  // One Map for the life of the form, which is why the state has no setter. Open panels leave
  // their pending saves in it and the submit below reads them; changing it does not redraw
  // anything.
  const [unsavedEffects] = useState<UnsavedEffects>(() => new Map());
  const form = useSubmit(
    async () => {
      // The group first: an option has to be on the menu again before its effects can be saved.
      await saveGroup(request, unlessProblem(groupFormToBody(draft.values, scale)).body);
      // Copied into an array first, so that a save may take its own entry out of the map without
      // disturbing the loop. They run one after another, and a failure stops the rest and fails
      // the submit although the group is already stored; the next attempt then sends the group
      // again.
      for (const saveEffects of [...unsavedEffects.values()]) await saveEffects();
    },
    {
      typed: draft.values,
      success: translate("Groupe d'options enregistré."),
      onDone() {
        onClose();
        announce('kavru:cafe-menu');
        onSaved();
      },
    },
  );
  // Worked out again from the typed text on each draw, so the warning follows the typing. It only
  // informs and does not hold back the save.
  const belowZero = namesBelowZero(draft.values, menu, products);

  return (
    <MenuForm
      title={translate(group ? 'Modifier le groupe' : "Nouveau groupe d'options")}
      action={translate('Enregistrer le groupe')}
      form={form}
      onCancel={onClose}
    >
      <FormGrid>
        <Field label={translate('Nom du groupe (français)')}>
          <Input
            autoFocus={!group}
            dir="ltr"
            placeholder={translate('Sucre, Lait, Suppléments…')}
            {...draft.text('nameFr')}
          />
        </Field>
        <Field label={translate('Nom du groupe (arabe)')} hint={translate('Facultatif.')}>
          <Input dir="rtl" lang="ar" {...draft.text('nameAr')} />
        </Field>
        <AmountField
          label={translate('Choix minimum')}
          hint={translate('0 = facultatif.')}
          scale={0}
          inputMode="numeric"
          {...draft.typed('minChoices')}
        />
        <AmountField
          label={translate('Choix maximum')}
          scale={0}
          inputMode="numeric"
          {...draft.typed('maxChoices')}
        />
        <CheckField
          checked={draft.values.active}
          onChange={({ target }) => draft.change({ active: target.checked })}
        >
          {translate('Groupe actif')}
        </CheckField>
      </FormGrid>
      <Options
        options={draft.values.options}
        unsavedEffects={unsavedEffects}
        onChange={(options) => draft.change({ options })}
      />
      {belowZero.length > 0 && (
        <Alert tone="warn">
          {translate('Le prix de {names} peut descendre sous 0 avec ces réductions : il sera plafonné à 0.', {
            names: belowZero.join(', '),
          })}
        </Alert>
      )}
    </MenuForm>
  );
}

/**
 * Lists the options in the order in which they will be saved. Adding, changing, moving and
 * removing each hand a whole new list to the form, which stores it in the draft.
 */
function Options({
  options,
  unsavedEffects,
  onChange,
}: {
  /**
   * Never changed in place: with, toSpliced and the spread all make copies.
   */
  options: readonly OptionForm[];
  /**
   * Passed on to each open panel, so that the form's submit finds what was typed there.
   */
  unsavedEffects: UnsavedEffects;
  onChange: (options: readonly OptionForm[]) => void;
}) {
  // Several may be open: a panel that made way for the next one would take its typing with it.
  const [showing, showEffectsOf] = useState<readonly string[]>([]);
  return (
    <DrawerSection title={translate('Options du groupe')}>
      {options.map((option, place) => {
        const { key, optionId } = option;
        // Counted from 1 for the labels, while place stays the index from 0 that the list changes
        // use.
        const n = place + 1;
        // A new option has no id yet and so no panel: effects are stored under the id of an
        // option, which the first save of the group gives it.
        const isOpen = optionId !== undefined && showing.includes(optionId);
        // Goes by id and not by place, so the right panel closes even after rows have moved.
        const close = () => showEffectsOf(showing.filter((id) => id !== optionId));
        // The key stays with the option, so a row that moves keeps its fields and its open panel;
        // keyed by place, they would pass to the neighbour. Only an option without an id can be
        // removed here. A stored one is unticked as active instead, as saving never deletes it.
        return (
          <div key={key} className="grid grid-cols-1 gap-3 rounded-key border border-line p-3">
            <OptionFields
              option={option}
              n={n}
              onChange={(changes) => onChange(options.with(place, { ...option, ...changes }))}
            >
              {optionId && (
                <Button
                  aria-expanded={isOpen}
                  onClick={() => (isOpen ? close() : showEffectsOf([...showing, optionId]))}
                >
                  {translate('Effet par défaut')}
                </Button>
              )}
              <MoveButtons
                list={options}
                index={place}
                up={translate("Monter l'option {n}", { n })}
                down={translate("Descendre l'option {n}", { n })}
                onChange={onChange}
              />
              {!optionId && (
                <RemoveButton
                  label={translate("Retirer l'option {n}", { n })}
                  onClick={() => onChange(options.toSpliced(place, 1))}
                />
              )}
            </OptionFields>
            {isOpen && (
              <OptionDefaultEffectEditor
                optionId={optionId}
                optionName={localizedName(option)}
                unsaved={unsavedEffects}
                onClose={close}
              />
            )}
          </div>
        );
      })}
      <AddButton onClick={() => onChange([...options, newOptionForm()])}>
        {translate('Ajouter une option')}
      </AddButton>
      <div className="text-ink-soft text-sm">
        <p>
          {translate(
            'Une option déjà utilisée ne se supprime pas : décochez « Active » pour la retirer de la caisse.',
          )}
        </p>
        <p>{translate('Un supplément négatif est une réduction (ex. -3 pour « sans lait »).')}</p>
      </div>
    </DrawerSection>
  );
}

/**
 * The fields of one option. It holds no state of its own: each field shows a value from the draft
 * and reports its change at once.
 */
function OptionFields({
  option,
  n,
  onChange,
  children: buttons,
}: {
  /**
   * Numbers are still text here, so a half-typed amount such as '-' can stay in its field until it
   * is checked on saving.
   */
  option: OptionForm;
  /**
   * Used in the labels read out by screen readers, where rows would otherwise all sound alike.
   */
  n: number;
  /**
   * Carries only the field that changed; Options merges it over the rest of the row.
   */
  onChange: (changes: Partial<OptionForm>) => void;
  /**
   * The row's own buttons, built by Options because they act on the whole list, and placed after
   * the two checkboxes.
   */
  children: ReactNode;
}) {
  // The quantity field takes a single character, but '0' or nothing can still be typed and is
  // refused only on saving. The empty station choice means that the option follows its product,
  // and is sent as null.
  return (
    <>
      <RowNames
        names={option}
        french={translate("Nom de l'option {n} (français)", { n })}
        arabic={translate("Nom de l'option {n} (arabe)", { n })}
        placeholder={translate('Nom')}
        onChange={onChange}
      />
      <div className="grid grid-cols-2 items-start gap-2 sm:grid-cols-3">
        <Field label={`${translate('Supplément')} (${currencyUnit()})`}>
          <AmountInput
            signed
            dir="ltr"
            aria-label={translate("Supplément de l'option {n} ({currency})", { n, currency: currencyUnit() })}
            value={option.priceDelta}
            onChange={(priceDelta) => onChange({ priceDelta })}
          />
        </Field>
        <Field label={translate('Quantité max')} hint={translate('1 = une seule fois')}>
          <AmountInput
            aria-label={translate("Quantité max de l'option {n}", { n })}
            scale={0}
            inputMode="numeric"
            maxLength={1}
            value={option.maxQuantity}
            onChange={(maxQuantity) => onChange({ maxQuantity })}
          />
        </Field>
        <Field
          label={translate('Poste cuisine')}
          hint={translate("Où l'option est préparée")}
          className="max-sm:col-span-full"
        >
          <Select
            aria-label={translate("Poste de l'option {n}", { n })}
            value={option.station}
            onChange={({ target }) => onChange({ station: target.value })}
          >
            <option value="">{translate('Suit le produit')}</option>
            <StationOptions current={option.station} />
          </Select>
        </Field>
      </div>
      <div className="flex flex-wrap items-center gap-x-4">
        <CheckField
          aria-label={translate('Option {n} par défaut', { n })}
          checked={option.isDefault}
          onChange={({ target }) => onChange({ isDefault: target.checked })}
        >
          {translate('Par défaut')}
        </CheckField>
        <CheckField
          aria-label={translate('Option {n} active', { n })}
          checked={option.active}
          onChange={({ target }) => onChange({ active: target.checked })}
        >
          {translate('Active')}
        </CheckField>
        <div className="ms-auto flex items-center gap-1">{buttons}</div>
      </div>
    </>
  );
}
