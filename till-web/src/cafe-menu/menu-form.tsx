import type { ReactNode } from 'react';
import type { CafeMenuAnswer } from '../api/records/cafe.ts';
import type { Product } from '../api/records/catalogue.ts';
import { translate } from '../language/translate.ts';
import { bringIntoView } from '../ui/bring-into-view.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Input } from '../ui/forms/fields.tsx';
import { StickyActions } from '../ui/forms/sticky-actions.tsx';
import type { SubmitState } from '../ui/sending/use-submit.ts';

/** What the drawers of option groups and of formules, and the forms in them, are given. */
export interface MenuEditorProps {
  menu: CafeMenuAnswer;
  products: readonly Product[];
  onSaved: () => void;
  onClose: () => void;
}

/** Opens below the list of a drawer, for one of its entries or a new one. */
export function MenuForm({
  title,
  action,
  form,
  onCancel,
  children,
}: {
  title: string;
  action: string;
  form: SubmitState;
  onCancel: () => void;
  children: ReactNode;
}) {
  return (
    <form
      noValidate
      aria-label={title}
      className="mt-4 grid grid-cols-1 gap-4 [&_:not(h3)]:scroll-mb-20"
      onSubmit={form.submit}
    >
      <h3 ref={bringIntoView} className="scroll-mb-72 font-bold text-lg">
        {title}
      </h3>
      {children}
      <StickyActions refusal={form.refusal}>
        <Button variant="ghost" size="touch" disabled={form.busy} onClick={onCancel}>
          {translate('Annuler')}
        </Button>
        <Button type="submit" variant="primary" size="touch" loading={form.busy}>
          {action}
        </Button>
      </StickyActions>
    </form>
  );
}

/** The two names of an option or a step, side by side. `french` and `arabic` are what screen readers call them. */
export function RowNames({
  names,
  french,
  arabic,
  placeholder,
  onChange,
}: {
  names: { nameFr: string; nameAr: string };
  french: string;
  arabic: string;
  placeholder: string;
  onChange: (changes: { nameFr: string } | { nameAr: string }) => void;
}) {
  return (
    <div className="grid grid-cols-1 gap-2 sm:grid-cols-2">
      <Input
        dir="ltr"
        aria-label={french}
        placeholder={placeholder}
        value={names.nameFr}
        onChange={({ target }) => onChange({ nameFr: target.value })}
      />
      <Input
        dir="rtl"
        lang="ar"
        aria-label={arabic}
        placeholder={translate('Arabe')}
        value={names.nameAr}
        onChange={({ target }) => onChange({ nameAr: target.value })}
      />
    </div>
  );
}
