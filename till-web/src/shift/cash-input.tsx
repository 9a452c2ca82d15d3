import { useLocale } from '../format/locale.ts';
import { ignoreScannedCode } from '../selling/typed-values.ts';
import { Input, type InputProps } from '../ui/fields.tsx';

/** Counted money, in figures that can be read from where the drawer stands. */
export function CashInput({
  value,
  onChange,
  ...native
}: Omit<InputProps, 'value' | 'onChange'> & { value: string; onChange: (typed: string) => void }) {
  const { scale } = useLocale();
  return (
    <Input
      mono
      inputMode="decimal"
      autoComplete="off"
      placeholder={scale === 0 ? '0' : `0,${'0'.repeat(scale)}`}
      className="h-14! text-2xl"
      value={value}
      onKeyDown={ignoreScannedCode}
      onChange={(event) => onChange(event.target.value)}
      {...native}
    />
  );
}
