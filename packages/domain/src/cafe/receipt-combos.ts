/** What ties the lines of one formule together on a receipt. */
export interface ReceiptCombo {
  instanceId: string;
  nameFr: string;
  nameAr: string | null;
  /** How many formules, as a whole number. */
  quantity: string;
}

/** "Formule Midi", but a shop's own "Formule du midi" as it stands. */
export function comboTitle({ nameFr }: { nameFr: string }): string {
  return /^formule\b/i.test(nameFr) ? nameFr : `Formule ${nameFr}`;
}

export type ReceiptEntry<Line> =
  { kind: 'line'; line: Line } | { kind: 'combo'; combo: ReceiptCombo; members: Line[] };

/** The articles as a receipt shows them: lines of one formule that follow each other stand under its name. */
export function groupReceiptComboLines<Line extends { combo?: ReceiptCombo }>(
  lines: readonly Line[],
): ReceiptEntry<Line>[] {
  const entries: ReceiptEntry<Line>[] = [];
  for (const line of lines) {
    const { combo } = line;
    const last = entries.at(-1);
    if (!combo) {
      entries.push({ kind: 'line', line });
    } else if (last?.kind === 'combo' && last.combo.instanceId === combo.instanceId) {
      last.members.push(line);
    } else {
      entries.push({ kind: 'combo', combo, members: [line] });
    }
  }
  return entries;
}
