import type { Choice } from './choice-buttons.tsx';
import { CheckField } from './fields.tsx';

/** Any number of a few possibilities. What is ticked joins the end; values that are not offered stay as they are. */
export function CheckList<Value extends string>({
  label,
  choices,
  values,
  onChange,
  className = '',
}: {
  label?: string;
  choices: readonly Choice<Value>[];
  values: readonly Value[];
  onChange: (values: Value[]) => void;
  className?: string;
}) {
  return (
    <fieldset className={`min-w-0 ${className}`}>
      {label && <legend className="mb-1 font-semibold text-sm">{label}</legend>}
      <div className="flex flex-wrap gap-x-6">
        {choices.map(({ value, label: words }) => (
          <CheckField
            key={value}
            checked={values.includes(value)}
            onChange={({ target }) =>
              onChange(target.checked ? [...values, value] : values.filter((one) => one !== value))
            }
          >
            <bdi>{words}</bdi>
          </CheckField>
        ))}
      </div>
    </fieldset>
  );
}
