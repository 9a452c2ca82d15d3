import { parseScaled } from '../format/exact-numbers.ts';

/**
 * The colour of a quantity in stock. Whole thousandths are compared, as the engine counts them. A threshold that is no
 * number counts as none.
 */
export function stockLevelTone(onHand: string, reorderThreshold: string | null): string {
  const stock = parseScaled(onHand, 3);
  if (stock < 0n) return 'text-bad';
  if (reorderThreshold === null || Number.isNaN(Number(reorderThreshold))) return 'text-ink';
  return stock <= parseScaled(reorderThreshold, 3) ? 'text-warn' : 'text-ink';
}
