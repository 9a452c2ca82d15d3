import { Fixed } from '@kavru/decimal/fixed';
import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { type Amount, amountOf, atLeastZero, percentOf, sumOf } from '../amounts.ts';

export interface BasketReduction {
  kind: 'percent' | 'amount';
  value: string;
}

/**
 * Spreads a basket discount over its lines, one share for each gross. A percentage is taken line by line and
 * never corrected to the percentage of the whole; an amount is spread to the last centime.
 */
export function allocateBasketDiscount(
  grosses: readonly Fixed[],
  discount: BasketReduction,
  scale: number,
): Fixed[] {
  if (discount.kind === 'percent') return grosses.map((gross) => percentOf(gross, discount.value));
  return spreadAmount(Fixed.fromString(discount.value, scale), grosses, scale);
}

function spreadAmount(amount: Fixed, grosses: readonly Fixed[], scale: number): Fixed[] {
  const total = sumOf(grosses, scale);
  if (total.isZero()) return grosses.map(() => Fixed.zero(scale));
  const shares = grosses.map((gross) => amount.mulExact(gross).div(total, scale));
  return placeResidual(amount.sub(sumOf(shares, scale)), shares, grosses);
}

/**
 * What rounding left over goes onto the lines one smallest coin at a time. Each coin starts again at the largest
 * line, so that one takes every coin that it can hold. There are fewer coins than lines.
 */
function placeResidual(residual: Fixed, shares: readonly Fixed[], grosses: readonly Fixed[]): Fixed[] {
  const placed = [...shares];
  const coin = Fixed.fromUnits(residual.isNegative() ? -1n : 1n, residual.scale);
  const largestFirst = grosses
    .map((gross, index) => ({ gross, index }))
    .sort((a, b) => b.gross.cmp(a.gross) || a.index - b.index);

  for (let rest = residual; !rest.isZero(); rest = rest.sub(coin)) {
    const taker = largestFirst.find(({ gross, index }) => {
      const share = placed[index]!.add(coin);
      return !share.isNegative() && share.cmp(gross) <= 0;
    });
    if (!taker) throw new RangeError(`cannot allocate basket discount residual ${residual}`);
    placed[taker.index] = placed[taker.index]!.add(coin);
  }
  return placed;
}

/** One product of a formule, for one formule. */
export interface ComboComponent {
  baseUnit: Amount;
  /** What the options change in the unit price. */
  deltaSum: Amount;
  /** What this choice costs on top of the formule. */
  upcharge: Amount;
}

export interface ComboAllocation {
  /** What the customer saves against the single prices. */
  adjustment: Fixed;
  /** True when an upcharge is too large for its line, so that the saving itself was spread. */
  fallback: boolean;
  components: {
    baseGross: Fixed;
    gross: Fixed;
    portion: Fixed | null;
    comboShare: Fixed;
    grossAfterCombo: Fixed;
  }[];
}

/**
 * Splits the price of a formule over its products: together they are charged the formule, the upcharges and the
 * options that cost something. Where the single prices are no dearer, they stay as they are.
 */
export function allocateCombo(input: {
  q: Amount;
  comboPrice: Amount;
  components: readonly ComboComponent[];
  scale: number;
}): ComboAllocation {
  const { scale } = input;
  const quantity = comboQuantity(input.q);
  const times = (amount: Amount): Fixed => quantity.mul(amountOf(amount, scale), scale);

  const lines = input.components.map((component) => {
    const baseGross = times(component.baseUnit);
    const options = times(component.deltaSum);
    const gross = atLeastZero(baseGross.add(options));
    // An option that lowers the price lowers the line's weight; one that raises it is paid apart.
    return {
      baseGross,
      gross,
      weight: options.isNegative() ? gross : baseGross,
      upcharge: times(component.upcharge),
    };
  });
  const weights = lines.map((line) => line.weight);
  const price = times(input.comboPrice);
  const target = price.add(
    sumOf(
      lines.map((line) => line.upcharge),
      scale,
    ),
  );
  const adjustment = atLeastZero(sumOf(weights, scale).sub(target));

  const result = (shares: readonly Fixed[], portions: readonly Fixed[] | null): ComboAllocation => ({
    adjustment,
    fallback: portions === null && !adjustment.isZero(),
    components: lines.map(({ baseGross, gross }, index) => ({
      baseGross,
      gross,
      portion: portions?.[index] ?? null,
      comboShare: shares[index]!,
      grossAfterCombo: gross.sub(shares[index]!),
    })),
  });
  if (adjustment.isZero())
    return result(
      weights.map(() => adjustment),
      null,
    );

  const portions = spreadAmount(price, weights, scale);
  const shares = lines.map((line, index) => line.weight.sub(portions[index]!).sub(line.upcharge));
  if (shares.every((share) => !share.isNegative())) return result(shares, portions);
  return result(spreadAmount(adjustment, weights, scale), null);
}

function comboQuantity(q: Amount): Fixed {
  const quantity = amountOf(q, QUANTITY_SCALE);
  const whole = quantity.rescale(0, 'DOWN');
  if (quantity.units <= 0n || !whole.rescale(quantity.scale).eq(quantity)) {
    throw new RangeError(`combo quantity must be a whole number ≥ 1, got ${q}`);
  }
  return quantity;
}
