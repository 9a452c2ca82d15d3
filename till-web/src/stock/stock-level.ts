import { parseScaled } from '../format/exact-numbers.ts';

/** The colour of a quantity in stock. Whole thousandths are compared, as the engine counts them. */
export function stockLevelTone(onHand: string, reorderThreshold: string | null): string {
  const stock = parseScaled(onHand, 3);
  if (stock < 0n) return 'text-bad';
  return reorderThreshold !== null && stock <= parseScaled(reorderThreshold, 3) ? 'text-warn' : 'text-ink';
}
