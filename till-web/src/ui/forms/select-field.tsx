import type { ReactNode } from 'react';
import { Field, Select } from './fields.tsx';

/** One of several possibilities, from a table of labels or from pairs of a value and its label. */
export function SelectField<Value extends string>({
  options,
  value,
  onChange,
  disabled,
  ...field
}: {
  label: ReactNode;
  hint?: ReactNode;
  error?: ReactNode;
  className?: string;
  options: Readonly<Record<Value, string>> | readonly (readonly [Value, string])[];
  value: Value;
  onChange: (value: Value) => void;
  disabled?: boolean;
}) {
  const pairs: readonly (readonly [string, string])[] = Array.isArray(options)
    ? options
    : Object.entries(options);
  return (
    <Field {...field}>
      <Select value={value} disabled={disabled} onChange={({ target }) => onChange(target.value as Value)}>
        {pairs.map(([option, label]) => (
          <option key={option} value={option}>
            {label}
          </option>
        ))}
      </Select>
    </Field>
  );
}
