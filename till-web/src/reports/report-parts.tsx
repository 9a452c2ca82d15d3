import { IconInfoCircle } from '@tabler/icons-react';
import type { ReactNode, RefObject } from 'react';
import type { ApiData } from '../api/api-data.ts';
import { ownDirection } from '../language/translate.ts';
import { type Columns, ColumnTable } from '../ui/lists/column-table.tsx';
import { TableCard } from '../ui/lists/table-card.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { EmptyState } from '../ui/notices.tsx';
import { usePrintArea } from '../ui/print-area.ts';
import { FigureRow } from '../ui/values/figures.tsx';
import { Money } from '../ui/values/money.tsx';

/** A report, or why there is none. While the next one is on its way the last stays in its place, but pale. */
export function ReportResult<Report>({
  of: { data, error, loading },
  children,
}: {
  of: ApiData<Report>;
  children: (report: Report) => ReactNode;
}) {
  if (error !== undefined || data === undefined) return <LoadState data={data} error={error} />;
  return (
    <div aria-busy={loading} className="space-y-4 transition-opacity delay-150 aria-busy:opacity-50">
      {children(data)}
    </div>
  );
}

/** What the page prints. On paper it needs a heading of its own: the page's stays behind. */
export function PrintedReport({
  ref,
  title,
  sub,
  children,
}: {
  ref: RefObject<HTMLDivElement | null>;
  title: string;
  sub: string;
  children: ReactNode;
}) {
  usePrintArea(ref, 'A4');
  return (
    <div
      ref={ref}
      className="space-y-4 print:px-px print:[zoom:0.8] print:[&_section:not(:has(tr:nth-child(12)))]:break-inside-avoid"
    >
      <div className="not-print:hidden">
        <h1 className="font-bold text-xl">{title}</h1>
        <p className="text-ink-soft text-sm">{sub}</p>
      </div>
      {children}
    </div>
  );
}

/** Cards two in a row where the screen is wide. */
export function SideBySide({ children }: { children: ReactNode }) {
  return <div className="items-start gap-4 max-lg:space-y-4 lg:grid lg:grid-cols-2">{children}</div>;
}

export interface ReportCardProps<Row> {
  title: string;
  sub?: ReactNode;
  action?: ReactNode;
  columns: Columns<Row>;
  rows: readonly Row[];
  /** Stands in place of a table without rows. */
  empty?: string;
  headless?: boolean;
  /** Below the table. */
  children?: ReactNode;
}

export function ReportCard<Row>({ title, sub, action, empty, children, ...table }: ReportCardProps<Row>) {
  return (
    <TableCard title={title} sub={sub} action={action}>
      {table.rows.length === 0 ? <EmptyState title={empty} /> : <ColumnTable {...table} />}
      {children}
    </TableCard>
  );
}

/** Closes a card whose table reaches from edge to edge. */
export function CardFootnote({ children }: { children: ReactNode }) {
  return <div className="space-y-1.5 border-line border-t px-4 py-3 text-ink-soft text-xs">{children}</div>;
}

export function InfoNote({ children }: { children: ReactNode }) {
  return (
    <p className="flex gap-2 text-ink-soft text-sm">
      <IconInfoCircle aria-hidden size={18} className="h-lh shrink-0" />
      <span>{children}</span>
    </p>
  );
}

/** A name, and below it in small type whichever of the details there are. */
export function Named({
  name,
  badge,
  details = [],
}: {
  name: string;
  badge?: ReactNode;
  details?: readonly (string | null | undefined | false)[];
}) {
  const below = details.flatMap((detail) => (detail ? ownDirection(detail) : [])).join(' · ');
  return (
    <div className="wrap-anywhere min-w-20">
      <bdi>{name}</bdi> {badge}
      {below && <div className="text-ink-soft text-xs">{below}</div>}
    </div>
  );
}

export function FigureList({ className = '', children }: { className?: string; children: ReactNode }) {
  return <dl className={`divide-y divide-line text-sm *:py-2 ${className}`}>{children}</dl>;
}

export function AmountRow({
  label,
  value,
  strong = false,
}: {
  label: string;
  value: string;
  strong?: boolean;
}) {
  return (
    <FigureRow label={label} className={strong ? 'font-bold *:text-ink' : ''}>
      <Money value={value} currency={false} />
    </FigureRow>
  );
}

/** Closed at first. */
export function Disclosure({
  title,
  className = '',
  children,
}: {
  title: string;
  className?: string;
  children: ReactNode;
}) {
  return (
    <details>
      <summary className={`min-h-11 content-center font-semibold text-brand-deep text-sm ${className}`}>
        {title}
      </summary>
      {children}
    </details>
  );
}
