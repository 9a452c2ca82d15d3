import { storedAmount } from '@kavru/domain/money';
import type { ComponentProps } from 'react';
import { currentLocale } from '../format/locale.ts';
import { Money } from '../ui/values/money.tsx';

/** Purchases are valued with two decimals in every currency. Nobody owes or pays less than its smallest coin. */
export function inCoins(amount: string): string {
  return storedAmount(amount, currentLocale().scale).toString();
}

export function PurchaseMoney({ value, ...look }: ComponentProps<typeof Money> & { value: string }) {
  return <Money {...look} value={inCoins(value)} />;
}
