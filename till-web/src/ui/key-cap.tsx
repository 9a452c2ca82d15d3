import type { ReactNode } from 'react';

/** The key that does the same as the button it stands on; of no use where there is no keyboard. */
export function KeyHint({ children }: { children: string }) {
  return (
    <kbd
      aria-hidden
      className="rounded-key border border-current px-1.5 font-sans text-xs opacity-70 max-md:hidden pointer-coarse:hidden"
    >
      {children}
    </kbd>
  );
}

/** A key of the keyboard, as printed on it. */
export function KeyCap({ children }: { children: ReactNode }) {
  return (
    <kbd className="inline-block min-w-7 whitespace-nowrap rounded-key border border-line-strong border-b-3 bg-paper-dim px-1.5 py-0.5 text-center font-sans font-semibold text-ink text-xs">
      {children}
    </kbd>
  );
}
