import type { BrandId } from '@kavru/domain/brands';
import { useBrand } from '../base/brand.ts';

/** Letters drawn as single strokes on a field 10 wide and 14 high. */
const LETTERS: Readonly<Record<string, string>> = {
  A: 'M0 14 5 0l5 14M2 9h6',
  D: 'M0 0v14h3a7 7 0 0 0 0-14Z',
  K: 'M0 0v14M9.5 0 0 8.5M3.5 5.5 10 14',
  M: 'M0 14V0l5 8 5-8v14',
  N: 'M0 14V0l10 14V0',
  O: 'M5 0a5 5 0 0 1 5 5v4A5 5 0 0 1 0 9V5a5 5 0 0 1 5-5Z',
  R: 'M0 14V0h5a4 4 0 0 1 0 8H0m5 0 4.5 6',
  U: 'M0 0v9a5 5 0 0 0 10 0V0',
  V: 'M0 0l5 14L10 0',
};
const LETTER_STEP = 15;

/** A receipt that leaves the till: Kavru's with a torn edge, Dunmo's rolled. */
const MARKS: Record<BrandId, string> = {
  kavru: 'M9 6h14v20l-3.5-3-3.5 3-3.5-3L9 26ZM13 12h6M13 17h6',
  dunmo: 'M10 6h7a9 10 0 0 1 0 20h-7ZM15 12v8',
};

/** The product's name in its own letters, in the colour of the text around it. */
export function BrandWordmark({ className = '' }: { className?: string }) {
  const { productName } = useBrand();
  const letters = [...productName.toUpperCase()];
  return (
    <svg
      role="img"
      aria-label={productName}
      viewBox={`-1.5 -1.5 ${letters.length * LETTER_STEP - 2} 17`}
      className={`h-5 w-auto shrink-0 self-start ${className}`}
      fill="none"
      stroke="currentColor"
      strokeWidth="2.6"
      strokeLinejoin="round"
      strokeLinecap="round"
    >
      <title>{productName}</title>
      {letters.map((letter, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a name may hold a letter twice, and never changes its order.
        <path key={place} d={LETTERS[letter]} transform={`translate(${place * LETTER_STEP} 0)`} />
      ))}
    </svg>
  );
}

/** The square sign; the name stands beside it or is said otherwise. */
export function BrandMark({ className = '' }: { className?: string }) {
  const { id } = useBrand();
  return (
    <svg aria-hidden viewBox="0 0 32 32" className={`size-8 ${className}`}>
      <rect width="32" height="32" rx="7" fill="var(--brand)" />
      <path
        d={MARKS[id]}
        fill="none"
        stroke="#fff"
        strokeWidth="2.4"
        strokeLinejoin="round"
        strokeLinecap="round"
      />
    </svg>
  );
}
