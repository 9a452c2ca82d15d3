/*
 * Edits the VAT rates that differ by order mode for one tax category at a time. The editor offers
 * the categories whose prices include tax and hands the chosen one to a form with a field per
 * mode. The form checks what was typed, sends the filled rates together, and calls `onSaved` so
 * that the parent can act on the change. The form starts anew when another category is chosen or
 * its rates by mode have changed, which drops what was typed but not saved.
 */
import { CAFE_ORDER_MODES } from '@kavru/domain/cafe/order-modes';
import { RATE_SCALE } from '@kavru/domain/scales';
import { useState } from 'react';
import { tillApi } from '../../api/calls/till-api.ts';
import type { TaxCategory } from '../../api/records/catalogue.ts';
import { decimalForField, decimalToSend, isDecimalInput } from '../../format/money.ts';
import { ORDER_MODE_LABELS } from '../../kitchen-ticket/kitchen-labels.ts';
import { translate } from '../../language/translate.ts';
import { ActionForm } from '../../ui/forms/action-form.tsx';
import { AmountField } from '../../ui/forms/amount-input.tsx';
import { Field, FormGrid, Select } from '../../ui/forms/fields.tsx';
import { useDraft } from '../../ui/forms/use-draft.ts';
import { Alert } from '../../ui/notices.tsx';
import { InputProblem } from '../../ui/sending/input-problem.ts';
import { useSubmit } from '../../ui/sending/use-submit.ts';
import { taxChoiceText } from './rate-text.ts';

/** Some countries tax what is eaten in otherwise than what is taken away. */
export function TaxModeRatesEditor({
  taxCategories,
  onSaved,
}: {
  taxCategories: readonly TaxCategory[];
  onSaved: () => void;
}) {
  // A rate by mode leaves the price paid as it is and moves only the share of tax in it, so
  // categories with prices before tax are not offered.
  const inclusive = taxCategories.filter((one) => one.inclusive);
  const [chosenId, setChosenId] = useState<string>();
  // Falls back to the first category before anything is chosen, and also when the chosen one has
  // gone or no longer includes tax. It is `undefined` only when no category includes tax, and a
  // sentence then replaces the form.
  const chosen = inclusive.find((one) => one.taxCategoryId === chosenId) ?? inclusive[0];
  return (
    <details className="border-line border-t pt-1">
      <summary className="py-3 font-bold text-sm">
        {translate('Avancé : TVA selon le mode de commande')}
      </summary>
      <div className="grid grid-cols-1 gap-4">
        <Alert tone="warn">
          {translate('Au Maroc, la TVA ne dépend pas du mode (sur place, à emporter) : laissez vide.')}
        </Alert>
        {chosen ? (
          <>
            <Field label={translate('Taux concerné')}>
              <Select value={chosen.taxCategoryId} onChange={({ target }) => setChosenId(target.value)}>
                {inclusive.map((tax) => (
                  <option key={tax.taxCategoryId} value={tax.taxCategoryId}>
                    {taxChoiceText(tax)}
                  </option>
                ))}
              </Select>
            </Field>
            {/* Each reading of the catalogue brings new objects: only other rates begin the form anew. */}
            <ModeRatesForm
              key={JSON.stringify([chosen.taxCategoryId, chosen.rateByMode])}
              tax={chosen}
              onSaved={onSaved}
            />
          </>
        ) : (
          <p className="text-ink-soft text-sm">
            {translate('Seul un taux TTC peut avoir un taux par mode.')}
          </p>
        )}
      </div>
    </details>
  );
}

function ModeRatesForm({ tax, onSaved }: { tax: TaxCategory; onSaved: () => void }) {
  // The keys must be those of `CAFE_ORDER_MODES`, because `values[mode]` and `typed(mode)` look
  // the fields up by mode. A new mode needs its line here too.
  const { values, typed } = useDraft({
    sur_place: decimalForField(tax.rateByMode?.sur_place),
    emporter: decimalForField(tax.rateByMode?.emporter),
    livraison: decimalForField(tax.rateByMode?.livraison),
  });
  const form = useSubmit(
    async () => {
      // An empty field means the normal rate and is left out, while a typed 0 is a rate of its own
      // and is sent.
      const filled = CAFE_ORDER_MODES.filter((mode) => values[mode] !== '');
      // One invalid rate stops the whole save before anything is sent, so the modes are never
      // saved by halves.
      if (filled.some((mode) => !isDecimalInput(values[mode], RATE_SCALE)))
        throw new InputProblem(translate('Taux invalide (ex. 20).'));
      const rates = Object.fromEntries(filled.map((mode) => [mode, decimalToSend(values[mode])]));
      // With 10 typed for `sur_place` and the rest empty, `rates` holds that one mode. With all
      // fields empty, `null` goes out rather than an empty object.
      await tillApi.setTaxModeRates(tax.taxCategoryId, filled.length > 0 ? rates : null);
    },
    { success: translate('Taux par mode enregistrés.'), onDone: onSaved },
  );
  return (
    <ActionForm action={translate('Enregistrer les taux par mode')} {...form}>
      <p className="text-ink-soft text-sm">
        {translate(
          'Une commande café payée dans ce mode prend ce taux ; le prix payé ne change pas, seule la part de TVA change. Vide = le taux normal.',
        )}
      </p>
      <FormGrid>
        {CAFE_ORDER_MODES.map((mode) => (
          <AmountField
            key={mode}
            label={translate('{mode} (%)', { mode: translate(ORDER_MODE_LABELS[mode]) })}
            placeholder={translate('vide')}
            scale={RATE_SCALE}
            {...typed(mode)}
          />
        ))}
      </FormGrid>
    </ActionForm>
  );
}
