/*
 * Shows a form for a new customer and sends it to the sample API. `ModelFormPage` holds the values
 * in one object, `Fields` draws them and reports changes, and `useSubmit` runs the sending and
 * gives back whether it is busy and what was refused. Saving, cancelling and deleting all lead to
 * the list.
 */
import { useState } from 'react';
import { navigate } from '../src/base/hash-route.ts';
import { decimalToSend, isDecimalInput } from '../src/format/money.ts';
import { translate } from '../src/language/translate.ts';
import { Button } from '../src/ui/buttons/button.tsx';
import { ConfirmDialog } from '../src/ui/dialogs/confirm-dialog.tsx';
import { AmountField } from '../src/ui/forms/amount-input.tsx';
import { DateField } from '../src/ui/forms/date-field.tsx';
import { Field, FormGrid, Input, TextArea } from '../src/ui/forms/fields.tsx';
import { SettingToggle } from '../src/ui/forms/setting-toggle.tsx';
import { Card, PageHeader, SectionHeader } from '../src/ui/headers.tsx';
import { Alert } from '../src/ui/notices.tsx';
import { useSubmit } from '../src/ui/sending/use-submit.ts';
import { sampleApi } from './sample-api.ts';

/**
 * The start of the form and the source of its type: a field added here becomes part of `Form`. The
 * amount is held as typed text, so that empty and zero stay apart.
 */
const EMPTY = { name: '', phone: '', amount: '', dueDate: '', note: '', active: true };
type Form = typeof EMPTY;

/**
 * A form to take after. What is missing is said at its field, once sending was tried; what the till refuses stands
 * above the buttons. In a `Drawer` the same fields go into the body, and the buttons into the `footer`.
 */
export function ModelFormPage() {
  const [form, setForm] = useState(EMPTY);
  const [tried, setTried] = useState(false);
  // Worked out at each drawing, so the message goes as soon as a letter is typed. Spaces alone
  // count as no name.
  const nameMissing = form.name.trim() === '';
  const { busy, refusal, submit } = useSubmit(
    async () => {
      // Has to come before the check, or a first try that fails would show no message at the name.
      setTried(true);
      // Returns before anything is sent. An empty amount is allowed and is not tested; other text
      // has to be a decimal.
      if (nameMissing || (form.amount !== '' && !isDecimalInput(form.amount))) return false;
      // The later `amount` replaces the typed one from the spread: an empty field goes out as
      // `null`, other text through `decimalToSend`.
      return sampleApi.saveCustomer({ ...form, amount: form.amount ? decimalToSend(form.amount) : null });
    },
    { success: translate('Réglages enregistrés'), onDone: () => navigate('/list') },
  );

  return (
    <>
      <PageHeader title={translate('Nouveau client')} />
      <form noValidate className="grid max-w-180 gap-4" onSubmit={submit}>
        <Card>
          <SectionHeader title={translate('Client')} />
          <Fields
            form={form}
            change={(changes) => setForm((shown) => ({ ...shown, ...changes }))}
            nameError={tried && nameMissing ? translate('Le nom est obligatoire.') : undefined}
          />
        </Card>
        {refusal && <Alert>{refusal}</Alert>}
        <div className="flex flex-wrap gap-2">
          <Button type="submit" variant="primary" size="touch" loading={busy}>
            {translate('Enregistrer')}
          </Button>
          <Button variant="ghost" size="touch" onClick={() => navigate('/list')}>
            {translate('Annuler')}
          </Button>
          <DeleteButton name={form.name || translate('Client')} />
        </div>
      </form>
    </>
  );
}

function Fields({
  form,
  change,
  nameError,
}: {
  form: Form;
  /**
   * Takes only the fields that change, such as `{ active: false }`. `ModelFormPage` lays them over
   * the latest values, so the other fields keep theirs.
   */
  change: (changes: Partial<Form>) => void;
  nameError: string | undefined;
}) {
  return (
    <FormGrid>
      <Field label={translate('Nom')} error={nameError}>
        <Input value={form.name} onChange={({ target }) => change({ name: target.value })} />
      </Field>
      <Field label={translate('Téléphone')} hint={translate('Facultatif')}>
        <Input
          mono
          type="tel"
          dir="ltr"
          value={form.phone}
          onChange={({ target }) => change({ phone: target.value })}
        />
      </Field>
      <AmountField
        label={translate('Montant')}
        value={form.amount}
        onChange={(amount) => change({ amount })}
      />
      <Field label={translate('Échéance')}>
        <DateField value={form.dueDate} onChange={(dueDate) => change({ dueDate })} />
      </Field>
      <Field label={translate('Note')} className="col-span-full">
        <TextArea value={form.note} onChange={({ target }) => change({ note: target.value })} />
      </Field>
      <SettingToggle
        label={translate('Actif')}
        checked={form.active}
        onChange={(active) => change({ active })}
      />
    </FormGrid>
  );
}

/**
 * Asks before it deletes. The dialog exists only while `asking` is true, and the list opens once
 * the deletion has succeeded; if it fails, the step in `then` does not run and the page stays.
 */
function DeleteButton({ name }: { name: string }) {
  const [asking, setAsking] = useState(false);
  return (
    <>
      <Button variant="ghost" size="touch" className="ms-auto text-bad" onClick={() => setAsking(true)}>
        {translate('Supprimer')}
      </Button>
      {asking && (
        <ConfirmDialog
          danger
          title={translate('Supprimer')}
          action={translate('Supprimer')}
          onConfirm={() => sampleApi.deleteCustomer().then(() => navigate('/list'))}
          onClose={() => setAsking(false)}
        >
          <bdi>{name}</bdi>
        </ConfirmDialog>
      )}
    </>
  );
}
