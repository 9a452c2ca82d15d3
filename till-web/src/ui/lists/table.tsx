import { type ComponentProps, type ReactNode, useRef } from 'react';
import { useMeasured } from '../use-measured.ts';

/**
 * As wide as its place, with a head that stays in sight while the page scrolls. A table that needs more width scrolls
 * by itself, never the page; then it does so downwards too, for only that keeps its head in sight.
 */
export function Table({ className = '', ...native }: ComponentProps<'table'>) {
  const place = useRef<HTMLDivElement>(null);
  const wide = useMeasured(place, isTooWide);
  return (
    <div
      ref={place}
      tabIndex={wide ? 0 : undefined}
      className={`relative isolate min-w-0 rounded-[inherit] not-first:rounded-t-none print:max-h-none print:overflow-visible ${wide ? 'max-h-[80dvh] overflow-auto overscroll-x-contain' : 'overflow-clip'}`}
    >
      <table className={`w-full border-collapse text-start text-sm ${className}`} {...native} />
    </div>
  );
}

const isTooWide = (place: HTMLElement) => (place.firstElementChild?.clientWidth ?? 0) > place.clientWidth + 1;

/** Said alike by the head of a column and by each of its cells. */
interface ColumnProps {
  /** For figures. They keep their distance from the words of the next column. */
  right?: boolean;
  /** Left out on a telephone, which keeps what names the row, its main figure and at most one more column. */
  secondary?: boolean;
}

function columnClasses(right: boolean, secondary: boolean): string {
  return `px-3 ${right ? 'text-end sm:not-last:pe-8' : 'text-start'} ${secondary ? 'not-print:max-sm:hidden' : ''}`;
}

export function TableHeaderCell({
  right = false,
  secondary = false,
  className = '',
  ...native
}: ComponentProps<'th'> & ColumnProps) {
  return (
    <th
      scope="col"
      // A border would stay behind when the head is held at the top.
      className={`sticky top-0 z-1 whitespace-nowrap bg-paper-dim py-2 font-semibold text-ink-soft text-xs uppercase tracking-wide shadow-[inset_0_-1px_var(--color-line)] ${columnClasses(right, secondary)} ${className}`}
      {...native}
    />
  );
}

export function TableCell({
  right = false,
  secondary = false,
  mono = false,
  className = '',
  ...native
}: ComponentProps<'td'> & ColumnProps & { mono?: boolean }) {
  return (
    <td
      className={`py-2.5 align-middle ${columnClasses(right, secondary)} ${mono ? 'numeric' : ''} ${className}`}
      {...native}
    />
  );
}

/** The last row, after the body: one cell for each column, so that each sum stands below its figures. */
export function TableTotals({ children }: { children: ReactNode }) {
  return (
    <tfoot className="print:table-row-group">
      <tr className="border-line-strong border-t bg-paper-dim font-bold">{children}</tr>
    </tfoot>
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
      className={`h-11 scroll-mt-10 cursor-pointer -outline-offset-3 hover:bg-paper-dim active:bg-counter aria-current:bg-brand-wash ${line}`}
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
