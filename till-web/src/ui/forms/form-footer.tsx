import { translate } from '../../language/translate.ts';
import { Button, type ButtonVariant } from '../buttons/button.tsx';
import { Alert } from '../notices.tsx';

/** The `footer` of a dialog with a form. What was refused stands here, in sight however far the form is scrolled. */
export function FormFooter({
  form,
  action = translate('Enregistrer'),
  cancel = translate('Annuler'),
  variant = 'primary',
  ready = true,
  busy,
  refusal,
  onCancel,
}: {
  /** The id of the form that the button sends. */
  form: string;
  action?: string;
  cancel?: string;
  variant?: ButtonVariant;
  ready?: boolean;
  busy: boolean;
  refusal: string | null;
  onCancel: () => void;
}) {
  return (
    <>
      {refusal && <Alert className="w-full">{refusal}</Alert>}
      <Button size="touch" variant="ghost" disabled={busy} onClick={onCancel}>
        {cancel}
      </Button>
      <Button type="submit" form={form} size="touch" variant={variant} loading={busy} disabled={!ready}>
        {action}
      </Button>
    </>
  );
}
