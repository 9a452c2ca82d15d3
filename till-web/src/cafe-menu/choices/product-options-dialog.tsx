/*
 * Asks how one product is wanted: its options, a note for the kitchen and, for a new article, how
 * many. Selection, note and quantity are kept in local state, and the footer button hands all
 * three to `onDone` in one call. The button stays disabled while `selectionValid` rejects the
 * selection. Nothing is saved here, so what becomes of the choice is up to the caller.
 */
import { KITCHEN_NOTE_MAX } from '@kavru/domain/input-limits';
import { useState } from 'react';
import type { Product } from '../../api/records/catalogue.ts';
import {
  defaultSelection,
  type OptionGroup,
  type OptionSelection,
  selectionValid,
} from '../../basket/options.ts';
import { localizedName, translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Modal } from '../../ui/dialogs/dialogs.tsx';
import { Field, TextArea } from '../../ui/forms/fields.tsx';
import { Stepper } from '../../ui/forms/stepper.tsx';
import { Alert } from '../../ui/notices.tsx';
import { OptionGroupsPicker } from './option-groups-picker.tsx';

/** Where rows for the units of an option come and go, the dialog keeps one height. */
const STEADY_HEIGHT = 680;

/** How one product is wanted. */
export function ProductOptionsDialog({
  product,
  groups,
  allergens,
  initial,
  editing,
  withNote = true,
  onClose,
  onDone,
}: {
  product: Product;
  groups: readonly OptionGroup[];
  allergens: string | null;
  /** The choice to change; absent for a new article. */
  initial?: { selection: OptionSelection; note: string };
  /**
   * Hides the stepper and changes the button's label. It is independent of `initial`, which alone
   * fills the fields.
   */
  editing: boolean;
  /**
   * Without the field, a note that came in through `initial` is still handed back unchanged.
   */
  withNote?: boolean;
  onClose: () => void;
  /**
   * The quantity goes out as text: 2 becomes '2'.
   */
  onDone: (selection: OptionSelection, note: string, quantity: string) => void;
}) {
  // The initialiser runs on mount only, so later changes of `initial` or `groups` do not reach the
  // state. Another product needs a freshly mounted dialog.
  const [selection, setSelection] = useState(() => initial?.selection ?? defaultSelection(groups));
  const [note, setNote] = useState(initial?.note ?? '');
  // Editing shows no stepper, so an edit hands over '1' whatever the quantity of the article.
  const [quantity, setQuantity] = useState(1);
  // An option without `maxQuantity` counts as 1. A single option that allows 3 is enough to fix
  // the height.
  const countsUnits = groups.some(({ options }) => options.some(({ maxQuantity = 1 }) => maxQuantity > 1));

  return (
    <Modal
      title={<bdi>{localizedName(product)}</bdi>}
      width={480}
      {...(countsUnits && { height: STEADY_HEIGHT })}
      onClose={onClose}
      footer={
        <>
          {!editing && <Stepper value={quantity} onChange={setQuantity} />}
          <Button
            variant="primary"
            size="xl"
            className="grow"
            disabled={!selectionValid(groups, selection)}
            onClick={() => onDone(selection, note, String(quantity))}
          >
            {editing ? translate('Enregistrer') : translate('Ajouter')}
          </Button>
        </>
      }
    >
      <div className="grid gap-4">
        {allergens && (
          <Alert tone="warn">
            <strong>{translate('Allergènes :')}</strong> <bdi>{allergens}</bdi>
          </Alert>
        )}
        {/* With the focus in the note, a tablet would draw its keyboard over the options. */}
        <OptionGroupsPicker focusFirst groups={groups} selection={selection} onChange={setSelection} />
        {withNote && (
          <Field
            label={translate('Note pour la cuisine')}
            hint={translate('Facultatif, 140 caractères au plus.')}
          >
            <TextArea
              dir="auto"
              rows={2}
              className="min-h-16!"
              maxLength={KITCHEN_NOTE_MAX}
              placeholder={translate('Ex. bien chaud, sans glaçons…')}
              value={note}
              onChange={({ target }) => setNote(target.value)}
            />
          </Field>
        )}
      </div>
    </Modal>
  );
}
