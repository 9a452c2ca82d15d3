/*
 * Picks the account with the highest balance and checks typed amounts in bigint minor units, so no
 * rounding blurs a comparison.
 */
import type { MoneyAccount } from '../api/calls/expenses-api.ts';
import { currentLocale } from '../format/locale.ts';
import { positiveMinorUnits, toMinorUnits } from '../format/money.ts';

export function richestOf(accounts: readonly MoneyAccount[]): MoneyAccount | undefined {
  return accounts.toSorted((one, other) =>
    Number(toMinorUnits(other.balance) - toMinorUnits(one.balance)),
  )[0];
}

/** No account goes below zero. */
export function canPay({ balance }: Pick<MoneyAccount, 'balance'>, typed: string): boolean {
  const { scale } = currentLocale();
  // Text that gives no positive amount counts as 0n and passes here; isPositiveAmount is what
  // tells it apart.
  return (positiveMinorUnits(typed, scale) ?? 0n) <= toMinorUnits(balance, scale);
}

export function isPositiveAmount(typed: string): boolean {
  return positiveMinorUnits(typed, currentLocale().scale) !== null;
}
