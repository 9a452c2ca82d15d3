import { Fixed } from '@kavru/decimal/fixed';
import { pointsForAmount } from '@kavru/domain/loyalty-points';
import type { CustomerLoyalty, RedemptionSettings } from '../api/records/promotions.ts';
import { toMinorUnits } from '../format/money.ts';
import { translate } from '../language/translate.ts';

/** What is known about paying with points: the shop's rules, and what the engine said about this customer. */
export interface PointsTerms {
  settings: RedemptionSettings | null;
  answer: CustomerLoyalty | null;
}

/** The part that is paid with points. */
export interface PointsPart {
  points: bigint;
  /** Why the engine would refuse the amount. */
  issue: 'max' | 'min' | null;
}

export function pointsPart(
  amount: bigint | null,
  { settings, answer }: PointsTerms,
  scale: number,
): PointsPart {
  if (amount === null || !settings) return { points: 0n, issue: null };
  const points =
    amount > 0n ? BigInt(pointsForAmount(Fixed.fromUnits(amount, scale), settings.pointsPerMad)) : 0n;
  if (answer?.maxAmount !== undefined && amount > toMinorUnits(answer.maxAmount, scale)) {
    return { points, issue: 'max' };
  }
  return { points, issue: points < BigInt(settings.minPoints) ? 'min' : null };
}

/** Why nothing can be paid with points, once the engine has said so. */
export function noPointsText({ redemption, spendable }: CustomerLoyalty): string {
  const n = spendable?.points ?? 0;
  const min = redemption.minPoints;
  if (n < min) {
    return translate(
      "Ce client n'a pas assez de points : il en faut au moins {min} pour payer avec ({n} disponibles).",
      { min, n },
    );
  }
  if (n === 0 || !redemption.enabled) {
    return translate("Ce client n'a pas de points à utiliser sur cette caisse ({n} disponibles).", { n });
  }
  return translate('Il reste trop peu à payer pour utiliser des points : il en faut au moins {min}.', {
    min: Math.max(min, 1),
  });
}
