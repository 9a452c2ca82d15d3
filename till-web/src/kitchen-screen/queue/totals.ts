import { QUANTITY_SCALE } from '@kavru/domain/scales';
import { compareFrench } from '@kavru/domain/text-order';
import { formatScaled, parseScaled } from '../../format/exact-numbers.ts';
import type { TicketLine, TicketOption } from '../../kitchen-ticket/ticket-view.ts';
import type { KitchenCard } from '../hub/hub-client.ts';

interface Dish {
  key: string;
  nameFr: string;
  nameAr: string | null;
  options: readonly TicketOption[];
}

const countOf = ({ quantity }: TicketOption): number => Math.max(1, quantity ?? 1);

/** Without those that were served before the rest was ordered. */
export function dishesToMake({ latest, toMake }: KitchenCard): readonly TicketLine[] {
  return [...(toMake ?? latest?.content.lines ?? []), ...(latest?.content.movedAway ?? [])];
}

/** How many of each dish one station has to make, the most first. The same dish with other options is another dish. */
export function aggregateTotals(lines: readonly TicketLine[]): (Dish & { quantity: string })[] {
  const totals = new Map<string, Dish & { thousandths: bigint }>();
  for (const line of lines) {
    for (const [dish, times] of dishesOf(line)) {
      const total = totals.get(dish.key) ?? { ...dish, thousandths: 0n };
      total.thousandths += parseScaled(line.quantity, QUANTITY_SCALE) * BigInt(times);
      totals.set(dish.key, total);
    }
  }
  return [...totals.values()]
    .filter(({ thousandths }) => thousandths > 0n)
    .sort(
      (a, b) =>
        Number(b.thousandths - a.thousandths) ||
        compareFrench(a.nameFr, b.nameFr) ||
        (a.key < b.key ? -1 : 1),
    )
    .map(({ thousandths, ...dish }) => ({ ...dish, quantity: formatScaled(thousandths, QUANTITY_SCALE) }));
}

function dishesOf({
  productId,
  nameFr,
  nameAr,
  modifiers,
  optionsOnly,
}: TicketLine): [Dish, times: number][] {
  if (optionsOnly) {
    return modifiers.map((option) => [
      { key: `option|${option.optionId}`, nameFr: option.nameFr, nameAr: option.nameAr ?? null, options: [] },
      countOf(option),
    ]);
  }
  const options = [...modifiers].sort(
    (a, b) => a.optionId.localeCompare(b.optionId) || countOf(a) - countOf(b),
  );
  const key = [productId, ...options.map((option) => `${option.optionId}*${countOf(option)}`)].join('|');
  return [[{ key, nameFr, nameAr, options }, 1]];
}
