import type { ComponentProps } from 'react';
import { useLocale } from '../format/locale.ts';
import { AmountField } from '../ui/forms/amount-input.tsx';

/** Counted money, in figures that can be read from where the drawer stands. */
export function CashField(field: ComponentProps<typeof AmountField>) {
  const { scale } = useLocale();
  return (
    <AmountField
      placeholder={scale === 0 ? '0' : `0,${'0'.repeat(scale)}`}
      className="h-14 text-2xl"
      {...field}
    />
  );
}
