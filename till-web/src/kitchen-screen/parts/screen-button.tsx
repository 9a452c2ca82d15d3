import type { ComponentProps } from 'react';

const LOOKS = {
  quiet: 'text-on-night-soft active:bg-night-raised',
  plain: 'key-edge bg-on-night/15 text-on-night',
  light: 'key-edge bg-on-night text-ink',
  go: 'key-edge bg-signal-ok text-ink',
  warn: 'key-edge bg-signal-warn text-ink',
  danger: 'key-edge bg-signal-bad text-paper',
};

interface ScreenButtonProps extends ComponentProps<'button'> {
  look?: keyof typeof LOOKS;
  /** For a wet hand. */
  large?: boolean;
  /** It does nothing, but unlike a disabled button it keeps the focus and can say why. */
  unavailable?: boolean;
}

/** The button of the dark screens. */
export function ScreenButton(props: ScreenButtonProps) {
  const { look = 'plain', large, unavailable, className = '', onClick, ...native } = props;
  const size = large ? 'min-h-16 px-5 text-2xl' : 'min-h-12 px-3 text-lg';
  const colours = unavailable ? 'bg-line-strong/40 text-on-night-soft' : LOOKS[look];
  return (
    <button
      type="button"
      aria-disabled={unavailable || undefined}
      onClick={unavailable ? undefined : onClick}
      className={`inline-flex min-w-12 select-none items-center justify-center gap-2 rounded-key font-bold disabled:opacity-50 ${size} ${colours} ${className}`}
      {...native}
    />
  );
}
