import type { MobileMoneyMovement } from '@kavru/checkout-engine/reports/mobile-money-payments';
import { figureOf, tallyIn } from '@kavru/checkout-engine/reports/stored-figures';
import { mapSliced, partsOf, type Sliced } from '@kavru/checkout-engine/slices';
import { Fixed } from '@kavru/decimal/fixed';
import {
  matchStatement,
  referenceKey,
  type StatementMatch,
  type StatementRow,
} from '@kavru/domain/mobile-money-statement';
import { MOBILE_MONEY_PROVIDERS, type MobileMoneyProvider } from '@kavru/domain/payment-methods';

interface ProviderTotal {
  provider: MobileMoneyProvider;
  in: string;
  out: string;
  net: string;
  count: number;
}

/** In the order in which the till offers the providers, without those that had no movement. */
export function* providerTotals(
  movements: readonly MobileMoneyMovement[],
  scale: number,
): Sliced<ProviderTotal[]> {
  const sums = new Map<MobileMoneyProvider, { in: Fixed; out: Fixed; count: number }>();
  for (const part of partsOf(movements)) {
    for (const { provider, direction, amount } of part) {
      const sum = tallyIn(sums, provider, () => ({
        in: Fixed.zero(scale),
        out: Fixed.zero(scale),
        count: 0,
      }));
      sum[direction] = sum[direction].add(figureOf(amount, scale));
      sum.count += 1;
    }
    yield;
  }
  return MOBILE_MONEY_PROVIDERS.flatMap((provider) => {
    const sum = sums.get(provider);
    if (!sum) return [];
    return {
      provider,
      in: sum.in.toString(),
      out: sum.out.toString(),
      net: sum.in.sub(sum.out).toString(),
      count: sum.count,
    };
  });
}

/** Only the movements that the statement names are matched in one go: the others are extra however many they are. */
export function* matchMovements(
  movements: readonly MobileMoneyMovement[],
  statement: readonly StatementRow[],
  scale: number,
): Sliced<StatementMatch<MobileMoneyMovement>> {
  const references = new Set(yield* mapSliced(statement, (row) => referenceKey(row.reference)));
  const isNamed = yield* mapSliced(movements, (movement) => references.has(referenceKey(movement.reference)));
  const named = movements.filter((_, index) => isNamed[index]);
  const match = matchStatement(named, statement, { scale });
  yield;
  const leftOver = new Set(match.extra);
  return {
    ...match,
    extra: movements.filter((movement, index) => !isNamed[index] || leftOver.has(movement)),
  };
}
