/*
 * Draws the sales of a period as a table of hours by weekdays, shaded by number of sales or by
 * amount. The chosen mode drives everything: it picks the busiest cell, and that cell's value is
 * the measure against which the other cells are shaded. The arithmetic lives in busy-hours.ts;
 * here its levels become classes and its hours become rows. The busiest cell is passed down as the
 * very object found in the heatmap, since the grid recognises it by identity.
 */
import { useState } from 'react';
import type { CafeReport } from '../../api/records/reports.ts';
import type { Item } from '../../api/routes.ts';
import { formatDecimal, NO_AMOUNT } from '../../format/money.ts';
import { leftToRight, markTranslatable, translate } from '../../language/translate.ts';
import { ChoiceButtons } from '../../ui/forms/choice-buttons.tsx';
import { Card, SectionHeader } from '../../ui/headers.tsx';
import { EmptyState } from '../../ui/notices.tsx';
import { amountInText } from '../report-texts.ts';
import { busiestOf, type HeatMode, heatLevel, heatmapRows, heatValue } from './busy-hours.ts';
import { hourLabel } from './cafe-texts.ts';
import { ReportDownload } from './report-files.tsx';

type Heatmap = NonNullable<CafeReport['heatmap']>;
type Cell = Item<Heatmap['cells']>;

/**
 * Monday comes first. A cell's weekday counts from 1, so it is looked up at weekday − 1, while
 * weekdayDays is read by the same positions from 0. Moving a day here would put the headings out
 * of step with both.
 */
const WEEKDAYS = [
  markTranslatable({ short: 'lun.', long: 'lundi' }),
  markTranslatable({ short: 'mar.', long: 'mardi' }),
  markTranslatable({ short: 'mer.', long: 'mercredi' }),
  markTranslatable({ short: 'jeu.', long: 'jeudi' }),
  markTranslatable({ short: 'ven.', long: 'vendredi' }),
  markTranslatable({ short: 'sam.', long: 'samedi' }),
  markTranslatable({ short: 'dim.', long: 'dimanche' }),
];

/**
 * Indexed by heatLevel, so there must be five entries, from 0 for nothing to 4 for the top
 * quarter. With a busiest value of 8, a cell of 3 gives (4 × 3 + 7) / 8 = 2 in whole numbers and
 * takes the third entry; a cell of 1 gives 11 / 8 = 1.
 */
const SHADES = ['text-ink-soft', 'bg-brand/12', 'bg-brand/28', 'bg-brand/50', 'bg-brand-deep text-paper'];

/** When the café is busy, by weekday and hour. */
export function SalesHeatmap({ heatmap }: { heatmap: Heatmap }) {
  const [mode, setMode] = useState<HeatMode>('count');
  const title = translate('Jours et heures');
  // Undefined when no cell has a value above zero in this mode. That can be so for amounts while
  // the count still finds a cell, so the result has to be worked out again for each mode.
  const busiest = busiestOf(heatmap.cells, mode);
  const sub = busiest && busiestText(busiest, mode);
  return (
    <Card className="break-inside-avoid!">
      <SectionHeader title={title} sub={sub} action={<ReportDownload kind="cafe-heatmap" label={title} />} />
      {/* A day on which everything was offered has sales and no amount: the way back must stay. */}
      {(busiest || mode === 'amount') && (
        <ChoiceButtons
          className="mb-3 w-fit text-sm print:hidden"
          label={translate('Valeur affichée')}
          value={mode}
          onChange={setMode}
          choices={[
            { value: 'count', label: translate('Nombre de ventes') },
            { value: 'amount', label: translate('Montant TTC') },
          ]}
        />
      )}
      {busiest ? (
        <>
          <Grid heatmap={heatmap} mode={mode} busiest={busiest} />
          <p className="mt-3 text-ink-soft text-xs">
            {translate(
              'Journée comptable de la vente × heure du magasin ; totaux de la période, retours non déduits. Plus la case est foncée, plus il y a de ventes ; le chiffre fait foi.',
            )}
          </p>
        </>
      ) : (
        <EmptyState title={translate('Aucune vente sur la période.')} />
      )}
    </Card>
  );
}

function busiestText({ weekday, hour, saleCount, salesTotal }: Cell, mode: HeatMode): string {
  // The `!` relies on weekday lying between 1 and 7; another number would find no entry and throw
  // on `.long`. Weekday 1 at hour 9 gives "lundi" and "09h".
  const when = { day: translate(WEEKDAYS[weekday - 1]!.long), hour: leftToRight(hourLabel(hour)) };
  return mode === 'count'
    ? translate('Créneau le plus chargé : {day} {hour} ({count} ventes)', { ...when, count: saleCount })
    : translate('Créneau le plus chargé : {day} {hour} ({amount} TTC)', {
        ...when,
        amount: amountInText(salesTotal),
      });
}

function Grid({
  heatmap: { cells, weekdayDays },
  mode,
  busiest,
}: {
  heatmap: Heatmap;
  mode: HeatMode;
  busiest: Cell;
}) {
  // Rows run from the first hour with a sale to the last, quiet ones between included: sales at 9
  // and 12 alone give 9, 10, 11 and 12. This goes by the count, so both modes show the same rows.
  // Cells are placed in the order they come, with no filler for a missing one, so the data must
  // hold all seven weekdays of an hour, Monday first, to stay under their headings. A weekday with
  // no day in the period gets a dash instead of a zero, which would read as a day without sales.
  return (
    <div dir="ltr" className="relative overflow-x-auto">
      <table className="numeric w-full border-separate border-spacing-0.5 whitespace-nowrap text-center text-xs [print-color-adjust:exact] sm:table-fixed">
        <caption className="sr-only">
          {translate('Ventes par jour de la semaine et par heure')} — {busiestText(busiest, mode)}
        </caption>
        <thead>
          <tr>
            <th scope="col" className="font-normal text-ink-soft sm:w-14">
              {translate('Heure')}
            </th>
            {WEEKDAYS.map(({ short, long }, day) => (
              <th
                key={short}
                scope="col"
                title={translate(long)}
                className={weekdayDays[day] ? '' : 'font-normal text-ink-soft'}
              >
                {translate(short)}
                <bdi className="block font-normal text-ink-soft">
                  {translate('{n} j', { n: weekdayDays[day] ?? 0 })}
                </bdi>
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {heatmapRows(cells).map((hour) => (
            <tr key={hour}>
              <th scope="row" className="font-normal text-ink-soft">
                {hourLabel(hour)}
              </th>
              {cells
                .filter((cell) => cell.hour === hour)
                .map((cell) =>
                  weekdayDays[cell.weekday - 1] ? (
                    <td
                      key={cell.weekday}
                      className={`rounded-[3px] p-1 ${SHADES[heatLevel(heatValue(cell, mode), heatValue(busiest, mode))]} ${cell === busiest ? 'font-bold underline' : ''}`}
                    >
                      {mode === 'count' ? cell.saleCount : formatDecimal(cell.salesTotal)}
                    </td>
                  ) : (
                    <td key={cell.weekday} className="text-ink-soft">
                      <span aria-hidden>{NO_AMOUNT}</span>
                      <span className="sr-only">{translate('hors période')}</span>
                    </td>
                  ),
                )}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
