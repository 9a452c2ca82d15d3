/*
 * Shows how a lot stands and takes down the lot that goods arrive in. The badge looks up its text
 * and its tone by the same status; the two entry fields keep no state and report every change to
 * whoever holds the values.
 */
import type { Lot } from '../../api/records/stock.ts';
import { markTranslatable, translate } from '../../language/translate.ts';
import { DateField } from '../../ui/forms/date-field.tsx';
import { Field, Input } from '../../ui/forms/fields.tsx';
import { Badge } from '../../ui/notices.tsx';

const LOT_STATUS_LABELS = markTranslatable({
  ok: 'En date',
  expiring: 'Expire bientôt',
  expired: 'Périmé',
  recalled: 'Rappelé',
});
/**
 * Expired and recalled lots share a tone, so only the label tells them apart. A status added to
 * `Lot` needs an entry in both tables.
 */
const LOT_STATUS_TONES = { ok: 'ok', expiring: 'warn', expired: 'bad', recalled: 'bad' } as const;

export function LotStatusBadge({ status }: { status: Lot['status'] }) {
  return (
    <Badge dot tone={LOT_STATUS_TONES[status]}>
      {translate(LOT_STATUS_LABELS[status])}
    </Badge>
  );
}

export interface LotEntry {
  lotNumber: string;
  expiryDate: string;
}

/** Two fields of a `FormGrid`: the lot that goods arrive in. */
export function LotEntryFields({
  value,
  onChange,
}: {
  value: LotEntry;
  /**
   * Carries just the field that changed. The caller must merge it into its values, or the other
   * field would be lost.
   */
  onChange: (changes: Partial<LotEntry>) => void;
}) {
  return (
    <>
      <Field label={translate('N° de lot')} hint={translate('Obligatoire pour ce produit (suivi des lots).')}>
        <Input
          mono
          dir="ltr"
          autoComplete="off"
          value={value.lotNumber}
          onChange={({ target }) => onChange({ lotNumber: target.value })}
        />
      </Field>
      <Field label={translate('Date de péremption')} hint={translate('Facultatif.')}>
        <DateField value={value.expiryDate} onChange={(expiryDate) => onChange({ expiryDate })} />
      </Field>
    </>
  );
}
