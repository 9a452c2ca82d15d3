import { currencyUnit } from '../../format/locale.ts';
import { formatDecimal } from '../../format/money.ts';
import { LeftToRight } from './left-to-right.tsx';

/** An amount with its unit, smaller than the figure but not paler. Never wraps; reads left to right in Arabic too. */
export function Money({
  value,
  className = '',
  currency = true,
  unit = currencyUnit(),
  scale,
}: {
  value: string | null | undefined;
  className?: string;
  currency?: boolean;
  unit?: string;
  scale?: number;
}) {
  return (
    <span className={`whitespace-nowrap ${className}`}>
      <LeftToRight>{formatDecimal(value, scale)}</LeftToRight>
      {currency && value && (
        <span className="ms-1 font-normal text-[max(0.5em,0.75rem)] leading-none">{unit}</span>
      )}
    </span>
  );
}
