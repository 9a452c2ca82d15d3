import type { ReactNode } from 'react';

/** A key of the keyboard, as printed on it. */
export function KeyCap({ children }: { children: ReactNode }) {
  return (
    <kbd className="inline-block min-w-7 whitespace-nowrap rounded-key border border-line-strong border-b-3 bg-paper-dim px-1.5 py-0.5 text-center font-sans font-semibold text-ink text-xs">
      {children}
    </kbd>
  );
}
