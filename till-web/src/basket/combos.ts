import type { BasketLine, LineCombo } from './basket.ts';

/** What stands on the ticket: a line, or the several lines that are sold as one combo. */
export type TicketEntry =
  | { kind: 'line'; line: BasketLine; index: number }
  | {
      kind: 'combo';
      instanceId: string;
      combo: LineCombo;
      items: { line: BasketLine; index: number }[];
    };

/** A combo stands where its first line is, with all its lines, wherever these are in the basket. */
export function groupComboLines(basket: readonly BasketLine[]): TicketEntry[] {
  const entries: TicketEntry[] = [];
  const combos = new Map<string, Extract<TicketEntry, { kind: 'combo' }>>();
  for (const [index, line] of basket.entries()) {
    if (!line.combo) {
      entries.push({ kind: 'line', line, index });
      continue;
    }
    const { instanceId } = line.combo;
    let entry = combos.get(instanceId);
    if (!entry) {
      entry = { kind: 'combo', instanceId, combo: line.combo, items: [] };
      combos.set(instanceId, entry);
      entries.push(entry);
    }
    entry.items.push({ line, index });
  }
  return entries;
}

export function removeComboInstance(basket: readonly BasketLine[], instanceId: string): BasketLine[] {
  return basket.filter((line) => line.combo?.instanceId !== instanceId);
}

export function setComboQuantity(
  basket: readonly BasketLine[],
  instanceId: string,
  quantity: string,
): BasketLine[] {
  return basket.map((line) => (line.combo?.instanceId === instanceId ? { ...line, quantity } : line));
}
