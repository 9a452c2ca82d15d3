import { Field, TextArea } from '../../ui/fields.tsx';

const REASON_MAX = 500;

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
        maxLength={REASON_MAX}
        onChange={({ target }) => onChange(target.value)}
        {...native}
      />
    </Field>
  );
}
