import { useState } from 'react';
import { translate } from '../../language/translate.ts';
import { Field, Input } from '../forms/fields.tsx';
import { InputProblem } from '../sending/input-problem.ts';
import { useSubmit } from '../sending/use-submit.ts';
import { FormDialog } from './form-dialog.tsx';

/** Ends something for good, and asks why. */
export function ReasonDialog({
  title,
  text,
  action,
  success,
  needsReason = true,
  missing = translate('Indiquez le motif.'),
  onConfirm,
  onClose,
}: {
  title: string;
  /** What will happen. */
  text: string;
  action: string;
  success: string;
  needsReason?: boolean;
  /** What a blank reason is answered with. */
  missing?: string;
  onConfirm: (reason: string) => Promise<unknown>;
  onClose: () => void;
}) {
  const [typed, setTyped] = useState('');
  const state = useSubmit(
    async () => {
      if (needsReason && typed.trim() === '') throw new InputProblem(missing);
      await onConfirm(typed.trim());
    },
    { success, onDone: onClose },
  );
  return (
    <FormDialog
      {...state}
      {...{ title, action, onClose }}
      cancel={translate('back::Retour')}
      variant="danger"
    >
      <p>{text}</p>
      {needsReason && (
        <Field label={translate('Motif')}>
          <Input dir="auto" value={typed} onChange={({ target }) => setTyped(target.value)} />
        </Field>
      )}
    </FormDialog>
  );
}
