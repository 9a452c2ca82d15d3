import type { ComponentProps, ReactNode } from 'react';
import { Card, SectionHeader } from '../headers.tsx';

/** A section of a page whose table reaches from edge to edge, below its heading. */
export function TableCard({
  icon,
  title,
  children,
  ...header
}: ComponentProps<typeof SectionHeader> & { icon?: ReactNode; children: ReactNode }) {
  return (
    // The outer columns stand in line with the heading.
    <Card className="p-0 sm:[&_tr>:first-child]:ps-4 sm:[&_tr>:last-child]:pe-4!">
      <div className="px-4 pt-4">
        <SectionHeader
          {...header}
          title={
            <span className="flex items-center gap-2 *:shrink-0">
              {icon}
              {title}
            </span>
          }
        />
      </div>
      {children}
    </Card>
  );
}
