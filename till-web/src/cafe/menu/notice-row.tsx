import type { ReactNode } from 'react';
import { Alert, type Tone } from '../../ui/notices.tsx';

/** A notice above the catalogue. Its buttons stand beside its words, or below them where there is no room. */
export function NoticeRow({ tone, text, children }: { tone: Tone; text: string; children?: ReactNode }) {
  return (
    <Alert tone={tone} className="items-center! py-1!">
      <div className="flex min-h-9 flex-wrap items-center gap-x-3 gap-y-1">
        <strong className="grow basis-48">{text}</strong>
        <span className="flex flex-wrap gap-1.5 empty:hidden">{children}</span>
      </div>
    </Alert>
  );
}
