import type { ReactNode } from 'react';

export interface Choice<Value extends string> {
  value: Value;
  label: ReactNode;
  /** The language of the label, where it is another one. */
  lang?: string;
}

/** One of a few possibilities, all in sight: quicker than a list to open. */
export function ChoiceButtons<Value extends string>({
  label,
  choices,
  value,
  onChange,
  className = '',
}: {
  /** What is being chosen, for screen readers. */
  label: string;
  choices: readonly Choice<Value>[];
  value: Value;
  onChange: (value: Value) => void;
  className?: string;
}) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset draws a frame and demands a legend.
    <div role="group" aria-label={label} className={`flex gap-1 rounded-key bg-counter p-1 ${className}`}>
      {choices.map((choice) => (
        <button
          key={choice.value}
          type="button"
          lang={choice.lang}
          aria-pressed={choice.value === value}
          onClick={() => onChange(choice.value)}
          className="min-h-11 min-w-11 flex-auto rounded-key px-1.5 sm:px-3 text-ink-soft hover:text-ink aria-pressed:bg-paper aria-pressed:font-bold aria-pressed:text-ink aria-pressed:shadow-key"
        >
          {choice.label}
        </button>
      ))}
    </div>
  );
}
