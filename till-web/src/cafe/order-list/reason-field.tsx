import { ORDER_REASON_MAX } from '@kavru/domain/input-limits';
import { Field, TextArea } from '../../ui/forms/fields.tsx';

/** Why an order is changed, cancelled or refunded. */
export function ReasonField({
  label,
  onChange,
  ...native
}: {
  label: string;
  value: string;
  onChange: (reason: string) => void;
  placeholder?: string;
  autoFocus?: boolean;
}) {
  return (
    <Field label={label}>
      <TextArea
        dir="auto"
        maxLength={ORDER_REASON_MAX}
        onChange={({ target }) => onChange(target.value)}
        {...native}
      />
    </Field>
  );
}
