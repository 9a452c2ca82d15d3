import type { RevisionLine } from '../../api/records/cafe.ts';
import type { MoveItem } from '../../api/records/restaurant.ts';

export interface CheckLine {
  cafeLineId: string;
  quantity: string;
  nameFr: string;
  nameAr: string | null;
  /** Shared by the lines of one formule. */
  comboInstanceId: string | null;
  comped: boolean;
  lineGross: string;
}

/** How many of each line are chosen, by its `cafeLineId`. Of a weight, 1 stands for all of it. */
export type Picks = ReadonlyMap<string, number>;

export function checkLineOf({ input, nameFr, nameAr, combo, comp, priced }: RevisionLine): CheckLine {
  const { cafeLineId, quantity } = input;
  return {
    cafeLineId,
    quantity,
    nameFr,
    nameAr,
    comboInstanceId: combo?.instanceId ?? null,
    comped: Boolean(comp),
    lineGross: priced.lineGross,
  };
}

/** The pick that takes all of a line. */
export function fullPick({ quantity }: CheckLine): number {
  return /^\d+(\.0*)?$/.test(quantity) ? Number(quantity) : 1;
}

/** A formule and an offered line move whole or not at all. */
export function pickStep(line: CheckLine): number {
  return line.comboInstanceId !== null || line.comped ? fullPick(line) : 1;
}

/** One line of a formule takes the others along. */
export function setPick(lines: readonly CheckLine[], picks: Picks, line: CheckLine, count: number): Picks {
  const next = new Map(picks);
  if (line.comboInstanceId === null) return next.set(line.cafeLineId, count);
  for (const part of lines) {
    if (part.comboInstanceId === line.comboInstanceId)
      next.set(part.cafeLineId, count > 0 ? fullPick(part) : 0);
  }
  return next;
}

export function pickedItems(lines: readonly CheckLine[], picks: Picks): MoveItem[] {
  return lines.flatMap((line) => {
    const { cafeLineId, quantity } = line;
    const count = picks.get(cafeLineId) ?? 0;
    return count > 0 ? [{ cafeLineId, quantity: count >= fullPick(line) ? quantity : String(count) }] : [];
  });
}

/** Something must go, and something must stay. */
export function pickState(lines: readonly CheckLine[], picks: Picks): 'empty' | 'all' | 'ok' {
  if (pickedItems(lines, picks).length === 0) return 'empty';
  return lines.every((line) => (picks.get(line.cafeLineId) ?? 0) >= fullPick(line)) ? 'all' : 'ok';
}
