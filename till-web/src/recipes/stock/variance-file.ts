/*
 * Writes a variance report as a CSV file, and holds the titles and order of the stock movements
 * that the on-screen table uses too. A download builds the file name from the end of the report
 * and the shop's time zone, turns the rows into translated text, and hands both to the browser
 * helper that saves them.
 */
import { toCsv } from '@kavru/domain/csv';
import { businessDateIn } from '@kavru/domain/time/local-time';
import type { Variance, VarianceRow } from '../../api/records/recipes.ts';
import { baseUnitLabel, displayQuantity } from '../../format/units.ts';
import { markTranslatable, translate } from '../../language/translate.ts';
import { saveFile } from '../../ui/save-file.ts';

/** What came in and went out before the count, in the order of the table and of the file. */
export const MOVEMENT_TITLES = markTranslatable({
  opening: 'Début',
  receipts: 'Entrées',
  theoretical: 'Théorique',
  waste: 'Pertes',
  other: 'Autres',
});
/**
 * Object keys keep the order in which they are written, so moving a title above moves its column
 * both on screen and in the file.
 */
export const MOVEMENTS = Object.keys(MOVEMENT_TITLES) as (keyof typeof MOVEMENT_TITLES)[];

function varianceCsv(rows: readonly VarianceRow[]): string {
  // Header and cells are matched by position alone: two columns, the five movements, then five
  // more make twelve in each list. A column added to one must be added at the same place in the
  // other.
  const header = [
    translate('Ingrédient'),
    translate('Unité'),
    ...MOVEMENTS.map((movement) => translate(MOVEMENT_TITLES[movement])),
    translate("Écart d'inventaire"),
    translate('Écart %'),
    translate('Valeur'),
    translate('Fin'),
    translate('Remarque'),
  ];
  const cells = rows.map((row) => [
    row.nameFr,
    baseUnitLabel(row.unit),
    ...MOVEMENTS.map((movement) => displayQuantity(row[movement], row.unit)),
    displayQuantity(row.countAdjustment, row.unit),
    row.variancePercent,
    row.varianceValue,
    displayQuantity(row.closing, row.unit),
    remarkOf(row),
  ]);
  return toCsv(header, cells, ',');
}

function remarkOf({ initial, sinceEarlierCount, estimated }: VarianceRow): string {
  if (initial) return translate('comptage initial');
  // An initial count returns before this and hides the other two remarks. Here both may apply,
  // joined by " ; ", and a row with neither gets an empty cell.
  return [
    sinceEarlierCount && translate("non compté à l'inventaire précédent"),
    estimated && translate('coût actuel'),
  ]
    .filter(Boolean)
    .join(' ; ');
}

/** Named after the shop's day of the count, or the period's last: a period ends where the next day begins. */
export function varianceFileName({ mode, hi }: Pick<Variance, 'mode' | 'hi'>, timeZone: string): string {
  // One millisecond is taken off for a free period only: a `hi` at the very start of the 8th names
  // the file after the 7th. The moment of a count is kept as it is.
  return `ecarts-${businessDateIn(timeZone, Date.parse(hi) - (mode === 'range' ? 1 : 0))}.csv`;
}

export function downloadVarianceCsv(variance: Variance, timeZone: string): void {
  saveFile(varianceFileName(variance, timeZone), 'text/csv;charset=utf-8', varianceCsv(variance.rows));
}
