import type { ComponentProps, ReactNode } from 'react';

/** As wide as its place; a table that needs more scrolls sideways by itself, never the page. */
export function Table({ className = '', ...native }: ComponentProps<'table'>) {
  return (
    <div className="overflow-x-auto overscroll-x-contain rounded-[inherit]">
      <table className={`w-full border-collapse text-start text-sm ${className}`} {...native} />
    </div>
  );
}

export function TableHeaderCell({
  right = false,
  className = '',
  ...native
}: ComponentProps<'th'> & { right?: boolean }) {
  return (
    <th
      scope="col"
      className={`whitespace-nowrap border-line border-b bg-paper-dim px-3 py-2 font-semibold text-ink-soft text-xs uppercase tracking-wide ${right ? 'text-end' : 'text-start'} ${className}`}
      {...native}
    />
  );
}

export function TableCell({
  right = false,
  mono = false,
  className = '',
  ...native
}: ComponentProps<'td'> & { right?: boolean; mono?: boolean }) {
  return (
    <td
      className={`px-3 py-2.5 align-middle ${right ? 'text-end' : 'text-start'} ${mono ? 'numeric' : ''} ${className}`}
      {...native}
    />
  );
}

export interface TableRowProps {
  /** Makes the whole row something to touch. */
  onClick?: (() => void) | undefined;
  /** The row whose details are open. */
  active?: boolean;
  /** What screen readers call a row that can be touched. */
  label?: string;
  className?: string;
  children: ReactNode;
}

export function TableRow({ onClick, active = false, label, className = '', children }: TableRowProps) {
  const line = `border-line border-b last:border-b-0 ${className}`;
  if (!onClick) return <tr className={line}>{children}</tr>;
  return (
    <tr
      tabIndex={0}
      aria-label={label}
      aria-current={active ? 'true' : undefined}
      className={`h-11 cursor-pointer -outline-offset-3 hover:bg-paper-dim active:bg-counter aria-current:bg-brand-wash ${line}`}
      onClick={(event) => {
        // A dialog opened from inside the row is no part of it, though its touches rise through here.
        if (event.currentTarget.contains(event.target as Node)) onClick();
      }}
      onKeyDown={(event) => {
        if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return;
        event.preventDefault();
        onClick();
      }}
    >
      {children}
    </tr>
  );
}
