import type { Icon } from '@tabler/icons-react';
import type { ReactNode } from 'react';

/** The title of a section, after its icon. */
export function TitleWithIcon({ icon: Mark, children }: { icon: Icon; children: ReactNode }) {
  return (
    <span className="flex items-center gap-2">
      <Mark aria-hidden size={20} className="shrink-0" />
      {children}
    </span>
  );
}
