/*
 * Shows the VAT rates of the till in a drawer, with a form to add or change one and the editor of
 * rates by order mode below it. The three parts share no state: the list and the editor draw the
 * categories handed in, and the two forms each send their own change. After a save they call
 * `onSaved`, and the new rate appears in the list once the parent hands in new categories.
 */
import { tillApi } from '../../api/calls/till-api.ts';
import type { TaxCategory } from '../../api/records/catalogue.ts';
import { useLocale, vatRatesOf } from '../../format/locale.ts';
import { translate } from '../../language/translate.ts';
import { Drawer } from '../../ui/dialogs/dialogs.tsx';
import { ActionForm } from '../../ui/forms/action-form.tsx';
import { CheckField, Field, FormGrid, Input, Select } from '../../ui/forms/fields.tsx';
import { useDraft } from '../../ui/forms/use-draft.ts';
import { SubsectionTitle } from '../../ui/headers.tsx';
import { Table, TableCell, TableHeaderCell, TableRow } from '../../ui/lists/table.tsx';
import { EmptyState } from '../../ui/notices.tsx';
import { InputProblem } from '../../ui/sending/input-problem.ts';
import { useSubmit } from '../../ui/sending/use-submit.ts';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { percentText } from './rate-text.ts';
import { TaxModeRatesEditor } from './vat-by-order-mode.tsx';

/**
 * Both forms get the same `onSaved`, and neither closes the drawer, so several rates can be
 * entered in a row.
 */
export function TaxRatesDrawer({
  taxCategories,
  onSaved,
  onClose,
}: {
  taxCategories: readonly TaxCategory[];
  onSaved: () => void;
  onClose: () => void;
}) {
  return (
    <Drawer
      title={translate('Taux de TVA')}
      sub={translate('Un nom existant met à jour le taux correspondant.')}
      width={520}
      onClose={onClose}
    >
      <div className="grid grid-cols-1 gap-5">
        <Rates taxCategories={taxCategories} />
        <RateForm onSaved={onSaved} />
        <TaxModeRatesEditor taxCategories={taxCategories} onSaved={onSaved} />
      </div>
    </Drawer>
  );
}

/**
 * Lists each category, with tax included or not, whereas the editor of rates by mode takes only
 * those with tax included.
 */
function Rates({ taxCategories }: { taxCategories: readonly TaxCategory[] }) {
  if (taxCategories.length === 0) return <EmptyState title={translate('Aucun taux défini.')} />;
  return (
    <Table>
      <thead>
        <tr>
          <TableHeaderCell>{translate('Nom')}</TableHeaderCell>
          <TableHeaderCell right>{translate('Taux')}</TableHeaderCell>
          <TableHeaderCell>{translate('Prix')}</TableHeaderCell>
        </tr>
      </thead>
      <tbody>
        {taxCategories.map(({ taxCategoryId, name, ratePercent, inclusive }) => (
          <TableRow key={taxCategoryId}>
            <TableCell className="wrap-anywhere font-semibold">
              <bdi>{name}</bdi>
            </TableCell>
            <TableCell right>
              <LeftToRight className="whitespace-nowrap">{percentText(ratePercent)}</LeftToRight>
            </TableCell>
            <TableCell>{inclusive ? translate('TTC') : translate('HT')}</TableCell>
          </TableRow>
        ))}
      </tbody>
    </Table>
  );
}

/**
 * There is no separate way to edit a rate: saving under a name that exists updates that one. The
 * form therefore never loads a rate from the list, and its fields start from the defaults.
 */
function RateForm({ onSaved }: { onSaved: () => void }) {
  // The choices come from the country pack of the locale, so a rate outside that list cannot be
  // picked here, even if a saved category has one.
  const { rates, defaultRate } = vatRatesOf(useLocale().pack);
  // Used for the first drawing and again after a save. `inclusive` is left out on purpose of the
  // reset: the tick stays as it was set for the next rate.
  const empty = { name: '', ratePercent: defaultRate };
  const { values, change, text } = useDraft({ ...empty, inclusive: true });
  const form = useSubmit(
    async () => {
      // The name decides which rate is updated, so blanks around it are cut off first. A name made
      // of blanks alone counts as none and is refused before anything is sent.
      const name = values.name.trim();
      if (name === '') throw new InputProblem(translate('Donnez un nom au taux.'));
      // `name` must come after the spread, or the text as it was typed would replace the trimmed
      // one.
      await tillApi.saveTaxCategory({ ...values, name });
    },
    {
      success: translate('Taux de TVA enregistré.'),
      onDone() {
        // Changes only the name and the rate, and only after a save that succeeded: after a
        // refusal, what was typed is still there to correct.
        change(empty);
        onSaved();
      },
    },
  );
  return (
    <section>
      <SubsectionTitle>{translate('Ajouter ou modifier un taux')}</SubsectionTitle>
      <ActionForm action={translate('Enregistrer le taux')} {...form}>
        <FormGrid>
          <Field label={translate('Nom')}>
            <Input dir="auto" placeholder={translate('Taux standard 20 %')} {...text('name')} />
          </Field>
          <Field label={translate('Taux (%)')}>
            <Select {...text('ratePercent')}>
              {rates.map((rate) => (
                <option key={rate} value={rate}>
                  {percentText(rate)}
                </option>
              ))}
            </Select>
          </Field>
          <CheckField
            className="col-span-full"
            checked={values.inclusive}
            onChange={({ target }) => change({ inclusive: target.checked })}
          >
            {translate('Les prix affichés incluent la TVA (TTC)')}
          </CheckField>
        </FormGrid>
      </ActionForm>
    </section>
  );
}
