import { useId } from 'react';

/** A setting that is on or off, with its words beside the switch. */
export function SettingToggle({
  label,
  hint,
  checked,
  disabled = false,
  onChange,
}: {
  label: string;
  hint?: string;
  checked: boolean;
  disabled?: boolean;
  onChange: (checked: boolean) => void;
}) {
  const labelId = useId();
  const flip = () => disabled || onChange(!checked);
  return (
    <div className="flex items-center gap-3">
      <button
        type="button"
        role="switch"
        aria-checked={checked}
        aria-labelledby={labelId}
        aria-describedby={hint ? `${labelId}hint` : undefined}
        disabled={disabled}
        data-sends
        onClick={flip}
        className="group flex h-11 w-14 shrink-0 items-center disabled:opacity-50"
      >
        <span className="flex h-8 w-14 items-center rounded-full bg-line-strong p-1 transition-colors group-aria-checked:bg-brand-deep">
          <span className="size-6 rounded-full bg-paper shadow-key transition-[margin] group-aria-checked:ms-6" />
        </span>
      </button>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the words are a larger place to touch; the switch beside them is for keys. */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: see above. */}
      <span className="min-w-0 cursor-pointer select-none" data-sends onClick={flip}>
        <span id={labelId}>{label}</span>
        {hint && (
          <span id={`${labelId}hint`} className="block text-ink-soft text-xs">
            {hint}
          </span>
        )}
      </span>
    </div>
  );
}
