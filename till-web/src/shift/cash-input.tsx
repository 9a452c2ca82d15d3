import type { ComponentProps } from 'react';
import { useLocale } from '../format/locale.ts';
import { ignoreScannedCode } from '../selling/typed-values.ts';
import { NumberInput } from '../ui/fields.tsx';

/** Counted money, in figures that can be read from where the drawer stands. */
export function CashInput(native: ComponentProps<typeof NumberInput>) {
  const { scale } = useLocale();
  return (
    <NumberInput
      placeholder={scale === 0 ? '0' : `0,${'0'.repeat(scale)}`}
      className="h-14 text-2xl"
      onKeyDown={ignoreScannedCode}
      {...native}
    />
  );
}
