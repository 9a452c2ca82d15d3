import { toMinorUnits } from '../../format/money.ts';

interface Hour {
  hour: number;
  saleCount: number;
  salesTotal: string;
}

export type HeatMode = 'count' | 'amount';

const SHADES = 4n;

export function heatValue({ saleCount, salesTotal }: Hour, mode: HeatMode): bigint {
  return mode === 'count' ? BigInt(saleCount) : toMinorUnits(salesTotal);
}

/** Of hours in their order, the first with the most. None where nothing was sold. */
export function busiestOf<Row extends Hour>(hours: readonly Row[], mode: HeatMode): Row | undefined {
  let busiest: Row | undefined;
  for (const row of hours) {
    if (heatValue(row, mode) > (busiest ? heatValue(busiest, mode) : 0n)) busiest = row;
  }
  return busiest;
}

/** Every hour from the first with a sale to the last. */
export function heatmapRows(cells: readonly Hour[]): number[] {
  const open = cells.filter(({ saleCount }) => saleCount > 0).map(({ hour }) => hour);
  if (open.length === 0) return [];
  const first = Math.min(...open);
  return Array.from({ length: Math.max(...open) - first + 1 }, (_, place) => first + place);
}

/** 0 for nothing, then 1 to 4: each quarter of the busiest value that is begun. */
export function heatLevel(value: bigint, busiest: bigint): number {
  if (value <= 0n || busiest <= 0n) return 0;
  return Math.min(Number(SHADES), Number((SHADES * value + busiest - 1n) / busiest));
}
