import type { ReactNode } from 'react';
import { Alert } from '../notices.tsx';

/**
 * The buttons of a long form that comes and goes inside a dialog, and so cannot use its `footer`. They end the
 * dialog's body and stay in sight, with what was refused, while the form scrolls.
 */
export function StickyActions({ refusal, children }: { refusal: string | null; children: ReactNode }) {
  return (
    <div className="sticky -bottom-5 z-1 -mx-5 mt-auto -mb-5 flex flex-wrap justify-end gap-2 border-line border-t bg-paper-dim px-5 py-3 max-sm:*:grow">
      {refusal && <Alert className="w-full">{refusal}</Alert>}
      {children}
    </div>
  );
}
