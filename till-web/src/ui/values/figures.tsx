import type { ReactNode } from 'react';

/** Figures side by side, as many in a row as fit, each below its name. */
export function Figures({ className = '', children }: { className?: string; children: ReactNode }) {
  return (
    <dl
      className={`grid grid-cols-[repeat(auto-fit,minmax(min(8rem,100%),1fr))] gap-x-4 gap-y-3 ${className}`}
    >
      {children}
    </dl>
  );
}

/** A name and its figure, each at its edge of the line. */
export function FigureRow({
  label,
  className = '',
  children,
}: {
  label: ReactNode;
  className?: string;
  children: ReactNode;
}) {
  return (
    <div className={`flex justify-between gap-x-4 [:where(&)]:items-baseline ${className}`}>
      <dt className="min-w-0 break-words text-ink-soft">{label}</dt>
      <dd className="numeric shrink-0 text-end">{children}</dd>
    </div>
  );
}

export function Figure({
  label,
  className = '',
  children,
}: {
  label: ReactNode;
  className?: string;
  children: ReactNode;
}) {
  return (
    <div className="flex min-w-0 flex-col justify-between">
      <dt className="text-ink-soft text-sm">{label}</dt>
      <dd className={`break-words font-semibold text-lg ${className}`}>{children}</dd>
    </div>
  );
}

/** The few figures that a page is opened for, at its top: four in a row, two on a telephone. */
export function FigureTiles({ className = '', children }: { className?: string; children: ReactNode }) {
  return (
    <dl className={`grid grid-cols-[repeat(auto-fit,minmax(min(10rem,100%),1fr))] gap-3 ${className}`}>
      {children}
    </dl>
  );
}

export function FigureTile({
  label,
  sub,
  className = '',
  children,
}: {
  label: ReactNode;
  /** Below the figure: what it is compared with, or made of. */
  sub?: ReactNode;
  className?: string;
  children: ReactNode;
}) {
  return (
    // The figures of one row stand on one line, even when a name takes two.
    <div className="row-span-3 grid min-w-0 grid-cols-1 grid-rows-subgrid gap-0 rounded-panel border border-line bg-paper p-3 sm:p-4">
      <dt className="text-ink-soft text-sm">{label}</dt>
      {/* The unit of a large amount goes below it, not into the next tile. */}
      <dd
        className={`numeric font-bold text-lg *:whitespace-normal sm:text-xl [&_bdi+span]:inline-block ${className}`}
      >
        {children}
      </dd>
      {sub && <dd className="mt-0.5 text-ink-soft text-xs">{sub}</dd>}
    </div>
  );
}
