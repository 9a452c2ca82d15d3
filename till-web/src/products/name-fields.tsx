import { translate } from '../language/translate.ts';
import { Field, Input, type InputProps } from '../ui/forms/fields.tsx';

/** Two fields of a `FormGrid`: a name in both scripts, each written in its own direction. */
export function NameFields({ french, arabic }: { french: InputProps; arabic: InputProps }) {
  return (
    <>
      <Field label={translate('Nom (français)')}>
        <Input dir="ltr" lang="fr" autoComplete="off" {...french} />
      </Field>
      <Field label={translate('Nom (arabe)')} hint={translate('Facultatif.')}>
        <Input dir="rtl" lang="ar" autoComplete="off" {...arabic} />
      </Field>
    </>
  );
}
