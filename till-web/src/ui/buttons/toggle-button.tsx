import type { ComponentProps } from 'react';

/** A button that stays marked while its choice holds. */
export function ToggleButton({
  pressed,
  className = '',
  ...native
}: ComponentProps<'button'> & { pressed: boolean }) {
  return (
    <button
      type="button"
      aria-pressed={pressed}
      className={`min-w-0 select-none rounded-key border-2 border-line py-1 [:where(&)]:min-h-11 [:where(&)]:px-2 font-semibold text-sm leading-tight hover:bg-paper-dim disabled:cursor-default disabled:opacity-50 aria-pressed:border-brand-deep aria-pressed:bg-brand-wash ${className}`}
      {...native}
    />
  );
}
