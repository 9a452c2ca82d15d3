import type { ReactNode } from 'react';
import { bringIntoView } from '../bring-into-view.ts';
import { Card, SectionHeader } from '../headers.tsx';
import { Alert } from '../notices.tsx';

/** One subject of the page: its name with how it stands, what it is for, and its settings one below the other. */
export function SettingCard({
  title,
  badge,
  sub,
  action,
  children,
}: {
  title: string;
  badge?: ReactNode;
  sub?: string;
  action?: ReactNode;
  children: ReactNode;
}) {
  return (
    <Card>
      <SectionHeader
        title={
          <span className="flex flex-wrap items-center gap-x-2">
            {title} {badge}
          </span>
        }
        sub={sub}
        action={action}
      />
      <div className="grid grid-cols-1 gap-3">{children}</div>
    </Card>
  );
}

/** Buttons side by side; on a telephone each may take the whole width, and two lines. */
export function ButtonRow({ children }: { children: ReactNode }) {
  return (
    <div className="flex flex-wrap gap-2 *:h-auto *:min-h-11 *:max-w-full *:whitespace-normal! max-sm:*:grow">
      {children}
    </div>
  );
}

/** For a card or a drawer that is longer than the screen: the control that was refused may stand far from here. */
export function CardRefusal({ children }: { children: ReactNode }) {
  return (
    <div ref={bringIntoView} className="scroll-my-4">
      <Alert>{children}</Alert>
    </div>
  );
}

export function Note({ children }: { children: ReactNode }) {
  return <p className="text-ink-soft text-sm">{children}</p>;
}

export const TONE_COLOURS = {
  ok: 'text-ok',
  warn: 'text-warn',
  bad: 'text-bad',
  muted: 'text-ink-soft',
} as const;
