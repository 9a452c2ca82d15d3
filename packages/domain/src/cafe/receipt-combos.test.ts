/*
 * Checks how receipt lines are grouped into formules and how a formule is titled.
 */
import { expect, it } from 'vitest';
import { comboTitle, groupReceiptComboLines } from './receipt-combos.ts';

/**
 * Without an id the spread adds nothing, so the line has no `combo` and stands alone.
 */
const line = (name: string, instanceId?: string) => ({
  name,
  ...(instanceId && { combo: { instanceId, nameFr: 'Midi', nameAr: null, quantity: '1' } }),
});

// 'eau' belongs to b like 'salade', but 'pain' between them makes it open a second entry for b.
it('keeps two formules of the same kind apart, and joins only lines that follow each other', () => {
  const lines = [line('tajine', 'a'), line('thé', 'a'), line('salade', 'b'), line('pain'), line('eau', 'b')];
  const shown = groupReceiptComboLines(lines).map((entry) =>
    entry.kind === 'line' ? entry.line.name : entry.members.map((member) => member.name),
  );
  expect(shown).toEqual([['tajine', 'thé'], ['salade'], 'pain', ['eau']]);
});

it.each([
  ['Midi', 'Formule Midi'],
  ['Formule du midi', 'Formule du midi'],
])('heads the formule "%s" with "%s"', (nameFr, title) => {
  expect(comboTitle({ nameFr })).toBe(title);
});
