import type { ReactNode } from 'react';
import { SubsectionTitle } from '../ui/headers.tsx';

/** One subject of the customer's drawer, below a line. */
export function DrawerSection({
  title,
  action,
  children,
}: {
  title: string;
  action?: ReactNode;
  children: ReactNode;
}) {
  return (
    <section aria-label={title} className="min-w-0 border-line border-t pt-4">
      <SubsectionTitle action={action}>{title}</SubsectionTitle>
      {children}
    </section>
  );
}
