import { isZeroDecimal } from '../format/money.ts';

/** Whether the customer owes the shop, the shop holds a credit for them, or they are even. */
export function balanceSide(balance: string): 'owes' | 'credit' | 'zero' {
  if (isZeroDecimal(balance)) return 'zero';
  return balance.startsWith('-') ? 'credit' : 'owes';
}
