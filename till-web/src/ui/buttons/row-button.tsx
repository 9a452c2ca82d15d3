import type { ComponentProps, ReactNode } from 'react';

/** A button as wide as its place, for a choice that takes more than a word. */
export function RowButton({
  name,
  sub,
  end,
  className = '',
  ...native
}: Omit<ComponentProps<'button'>, 'name' | 'children'> & {
  name: ReactNode;
  /** What else there is to know, below the name. */
  sub?: ReactNode;
  /** Stands at the end of the line, such as an amount. */
  end?: ReactNode;
}) {
  return (
    <button
      type="button"
      className={`flex min-h-14 w-full min-w-0 items-center justify-between gap-3 rounded-key border border-line-strong bg-paper px-3 py-2 text-start hover:bg-paper-dim disabled:cursor-default disabled:border-line disabled:opacity-60 disabled:hover:bg-paper aria-pressed:border-brand-deep aria-pressed:bg-brand-wash aria-pressed:outline-1 aria-pressed:outline-brand-deep ${className}`}
      {...native}
    >
      <span className="min-w-0">
        <span className="block break-words font-semibold">{name}</span>
        {sub && <span className="block break-words text-ink-soft text-sm">{sub}</span>}
      </span>
      {end && <span className="shrink-0">{end}</span>}
    </button>
  );
}
