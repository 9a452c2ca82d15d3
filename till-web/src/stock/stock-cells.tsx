import { formatQuantity, NO_AMOUNT } from '../format/money.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';

/** The rows that a card of alerts shows at first: the list of products stands below these cards. */
export const ALERTS_PAGE = 8;

export function Quantity({ value, className = '' }: { value: string | null; className?: string }) {
  return (
    <LeftToRight className={className}>{value === null ? NO_AMOUNT : formatQuantity(value)}</LeftToRight>
  );
}

export function NameAndSku({ name, sku }: { name: string; sku: string }) {
  return (
    <span className="wrap-anywhere">
      <bdi className="font-semibold">{name}</bdi>
      <span className="block text-ink-soft text-xs">
        <LeftToRight>{sku}</LeftToRight>
      </span>
    </span>
  );
}
