import type { ReactNode } from 'react';

/** One row that is moved sideways when it holds more than its width. Its end fades, to show that more may follow. */
export function ChipRow({
  label,
  className = '',
  children,
}: {
  /** What the row chooses, for screen readers. */
  label?: string;
  className?: string;
  children: ReactNode;
}) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset draws a frame and demands a legend.
    <div role="group" aria-label={label} className={`sideways-row gap-2 py-1.5 ${className}`}>
      {children}
    </div>
  );
}

/** One filter that can be touched. */
export function FilterChip({
  active,
  onClick,
  children,
}: {
  active: boolean;
  onClick: () => void;
  children: ReactNode;
}) {
  return (
    <button
      type="button"
      aria-pressed={active}
      onClick={({ currentTarget }) => {
        // One that was half out of sight shows its whole name once it is chosen.
        currentTarget.scrollIntoView({ block: 'nearest', inline: 'nearest' });
        onClick();
      }}
      className="h-11 min-w-11 shrink-0 whitespace-nowrap rounded-full border border-line bg-paper px-4 font-semibold text-sm -outline-offset-3 hover:bg-paper-dim aria-pressed:border-night aria-pressed:bg-night aria-pressed:text-on-night"
    >
      {children}
    </button>
  );
}
