import type { ReturnReasonCode } from '@kavru/domain/payment-methods';
import { markTranslatable, translate } from '../language/translate.ts';
import { RETURN_REASON_LABELS } from '../receipts/return-reason-labels.ts';
import { CheckField, Field, Select } from '../ui/forms/fields.tsx';

/** What the cashier chooses from. */
export const RETURN_REASON_OPTIONS: readonly { code: ReturnReasonCode; label: string }[] = [
  { code: 'defective', label: RETURN_REASON_LABELS.defective },
  { code: 'wrong_item', label: RETURN_REASON_LABELS.wrong_item },
  { code: 'customer_changed_mind', label: RETURN_REASON_LABELS.customer_changed_mind },
  { code: 'expired', label: RETURN_REASON_LABELS.expired },
  { code: 'other', label: markTranslatable('Autre (préciser)') },
];

export function ReturnReasonField({
  value,
  onChange,
}: {
  /** `null` while none is chosen. */
  value: ReturnReasonCode | null;
  onChange: (code: ReturnReasonCode | null) => void;
}) {
  return (
    <Field label={translate('Raison du retour')}>
      <Select
        className="h-11"
        value={value ?? ''}
        onChange={({ target }) => onChange((target.value || null) as ReturnReasonCode | null)}
      >
        <option value="">{translate('Choisir…')}</option>
        {RETURN_REASON_OPTIONS.map(({ code, label }) => (
          <option key={code} value={code}>
            {translate(label)}
          </option>
        ))}
      </Select>
    </Field>
  );
}

/** For an article that the kitchen had not made yet: what it is made of goes back to stock without loss. */
export function NotPreparedCheckbox({
  name,
  checked,
  onChange,
}: {
  /** The article on the line. */
  name: string;
  checked: boolean;
  onChange: (checked: boolean) => void;
}) {
  return (
    <span title={translate('Coché : ses ingrédients reviennent en stock sans perte.')}>
      <CheckField
        aria-label={translate('Non préparé — {name}', { name })}
        checked={checked}
        onChange={(event) => onChange(event.target.checked)}
      >
        {translate('Non préparé')}
      </CheckField>
    </span>
  );
}

/** The returned lines whose ingredients go back to stock without loss; `undefined` when there are none. */
export function unpreparedLineIds(
  lines: readonly { lineId: string; hasRecipe?: boolean }[],
  returnedLineIds: readonly string[],
  notPrepared: ReadonlyMap<string, boolean>,
): string[] | undefined {
  const ids = lines
    .filter((line) => line.hasRecipe && notPrepared.get(line.lineId) && returnedLineIds.includes(line.lineId))
    .map((line) => line.lineId);
  return ids.length > 0 ? ids : undefined;
}
