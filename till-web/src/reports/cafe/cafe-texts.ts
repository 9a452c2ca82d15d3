/*
 * Words the small pieces of the café reports that need a rule: station names, hours and the gap
 * between two margins. The functions hold no state; the station label depends on the current
 * language as well as on the report.
 */
import type { CafeReport } from '../../api/records/reports.ts';
import { formatScaled, parseScaled } from '../../format/exact-numbers.ts';
import { currentLanguage, markTranslatable, translate } from '../../language/translate.ts';
import { formatSignedDecimal } from '../report-texts.ts';

/** Where the report counts what no station made. */
const STATION_BUCKET_LABELS: ReadonlyMap<string, string> = new Map(
  Object.entries(
    markTranslatable({
      hors_cuisine: 'Hors cuisine',
      sans_commande: 'Sans commande',
      non_attribue: 'Non attribué',
    }),
  ),
);

export function reportStationLabel(
  stationId: string,
  report: Pick<CafeReport, 'stationLabels' | 'stationLabelsAr' | 'archivedStations'>,
): string {
  const bucket = STATION_BUCKET_LABELS.get(stationId);
  if (bucket) return translate(bucket);
  const labelIn = (labels: Readonly<Record<string, string>> = {}) =>
    new Map(Object.entries(labels)).get(stationId);
  // `||` lets an empty label fall through like a missing one. Without any label the id is shown in
  // capitals: 'bar' becomes BAR.
  const station =
    (currentLanguage() === 'ar' && labelIn(report.stationLabelsAr)) ||
    labelIn(report.stationLabels) ||
    stationId.toUpperCase();
  return report.archivedStations?.includes(stationId)
    ? translate('{station} (supprimé)', { station })
    : station;
}

export function hourLabel(hour: number): string {
  return `${String(hour).padStart(2, '0')}h`;
}

/** By how many points the margin that was made is above the recipe's: "−2,5". */
export function marginGapPoints(realised: string | null, theoretical: string | null): string | null {
  if (realised === null || theoretical === null) return null;
  // Subtracts in whole tenths, so no binary rounding creeps in: 62.5 against 65.0 is 625 − 650 =
  // −25, shown as −2,5.
  return formatSignedDecimal(formatScaled(parseScaled(realised, 1) - parseScaled(theoretical, 1), 1));
}
