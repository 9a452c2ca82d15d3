import type { ReactNode } from 'react';
import { formatDecimal, formatQuantity } from '../format/money.ts';

/** A sold article: its name, how it was sold, and at the end its total or the field for what comes back. */
export function LineRow({
  name,
  details,
  end,
  children,
}: {
  name: string;
  details: ReactNode;
  end: ReactNode;
  children?: ReactNode;
}) {
  return (
    <li className="border-line border-b py-2.5 last:border-b-0">
      <div className="flex items-center justify-between gap-3">
        <div className="min-w-0">
          <p className="break-words font-semibold">
            <bdi>{name}</bdi>
          </p>
          <p className="text-ink-soft text-sm">{details}</p>
        </div>
        <div className="shrink-0">{end}</div>
      </div>
      {children}
    </li>
  );
}

/** "3 pce × 12,00", from left to right in every language. */
export function SoldQuantity({
  quantity,
  unit,
  unitPrice,
}: {
  quantity: string;
  unit?: string | undefined;
  unitPrice: string;
}) {
  return (
    <>
      <bdi className="numeric">{formatQuantity(quantity)}</bdi> {unit && <bdi>{unit} </bdi>}×{' '}
      <bdi className="numeric">{formatDecimal(unitPrice)}</bdi>
    </>
  );
}
