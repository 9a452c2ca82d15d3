import type { ReactNode } from 'react';

/** Figures, dates and serial numbers read from left to right in Arabic too. */
export function LeftToRight({ className = '', children }: { className?: string; children: ReactNode }) {
  return (
    <bdi dir="ltr" className={`numeric ${className}`}>
      {children}
    </bdi>
  );
}
