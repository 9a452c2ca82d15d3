/*
 * Shows one card for each kitchen station: how long its orders took, how many fell in each delay
 * band, and what went wrong. CafeKitchenTab lays out the cards, or an empty state when there are
 * no stations. StationTimingCard chooses between timings and a printer notice by row.measured,
 * then adds the unmeasured orders and the incidents in both cases. The report supplies medians,
 * bands and counts; the code here turns them into sentences, badges and rows.
 */
import { IconAlertTriangle, IconCheck, IconStopwatch } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import type { CafeReport } from '../../api/records/reports.ts';
import type { Item } from '../../api/routes.ts';
import { minutesAndSeconds } from '../../format/duration.ts';
import { NO_AMOUNT } from '../../format/money.ts';
import { colon, markTranslatable, translate } from '../../language/translate.ts';
import { Card, SectionHeader } from '../../ui/headers.tsx';
import { Alert, Badge, EmptyState } from '../../ui/notices.tsx';
import { FigureRow } from '../../ui/values/figures.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { translateRich } from '../../ui/values/rich-text.tsx';
import { Disclosure, FigureList, SideBySide } from '../report-parts.tsx';
import { reportStationLabel } from './cafe-texts.ts';
import { ReportDownload } from './report-files.tsx';

type Station = Item<CafeReport['kitchen']>;

/**
 * A map takes any string as a key and gives undefined for one it doesn't hold, which lets
 * Incidents fall back to "Autre motif" for a reason not listed here. The labels are translated
 * there at render, since the map is built once at load.
 */
const FALLBACK_REASON_LABELS: ReadonlyMap<string, string> = new Map(
  Object.entries(
    markTranslatable({
      screen_offline: 'Écran hors ligne',
      screen_unseen: 'Écran sans réponse',
      screen_unacked: "Non confirmé à l'écran",
      no_screen: 'Aucun écran',
      screen_disabled: 'Écran désactivé',
      manual: 'Bascule manuelle',
    }),
  ),
);

/** How long each station took, as far as its screen could tell. */
export function CafeKitchenTab({ report, stations }: { report: CafeReport; stations: readonly Station[] }) {
  return (
    <>
      <div className="flex items-center justify-between gap-4 text-ink-soft text-sm">
        {translate("Temps mesurés sur l'écran cuisine, de l'envoi de la commande à « Prêt ».")}
        <ReportDownload kind="cafe-kitchen" label={translate('Cuisine')} />
      </div>
      {stations.length === 0 ? (
        <Card>
          <EmptyState title={translate('Aucune commande envoyée en cuisine sur la période.')} />
        </Card>
      ) : (
        <SideBySide>
          {stations.map((row) => (
            <StationTimingCard key={row.station} row={row} report={report} />
          ))}
        </SideBySide>
      )}
    </>
  );
}

function StationTimingCard({ row, report }: { row: Station; report: CafeReport }) {
  // Orders counted as printer-only and as mixed share one sentence: 4 and 1 read as 5 unmeasured
  // orders. Those that went to paper after a fallback have their own count and sentence below.
  const printed = row.printerOnly + row.mixed;
  // With nothing measured, the card replaces the timings and bands by a notice, so there are no
  // durations to show for that station. Bands can also be null at a measured station, and are then
  // skipped.
  return (
    <Card className="space-y-2 text-sm">
      <SectionHeader
        title={<bdi>{reportStationLabel(row.station, report)}</bdi>}
        sub={translate('Journée de la commande : une commande compte le jour où elle a été prise.')}
      />
      {row.measured === 0 ? (
        <Alert tone="brand">
          {translate('Poste en mode imprimante : pas de données Reçu en cuisine / Prêt sur la période.')}
        </Alert>
      ) : (
        <>
          <p className="text-base">{stageSentence(translate('Temps de préparation'), row.sentToReady)}</p>
          <Disclosure title={translate('Détail')}>
            <p>{stageSentence(translate('Envoi → Reçu en cuisine'), row.sentToAck)}</p>
            <p className="my-1">{stageSentence(translate('Reçu en cuisine → Prêt'), row.ackToReady)}</p>
            <p className="text-ink-soft text-xs">
              {translate('Seulement quand le cuisinier appuie sur Reçu en cuisine.')}
            </p>
          </Disclosure>
          {row.bands && <Bands bands={row.bands} {...report.thresholds} />}
        </>
      )}
      {printed > 0 && <p>{translate('{n} commandes non mesurées (imprimante)', { n: printed })}</p>}
      {row.fallbackUnmeasured > 0 && (
        <p>
          {translate('{n} commandes non mesurées (passées sur papier après une bascule)', {
            n: row.fallbackUnmeasured,
          })}
        </p>
      )}
      <Incidents row={row} />
    </Card>
  );
}

/**
 * One sentence for a stage, in three forms. With n at 0 it says that nothing was measured. With
 * p90 null it gives the median and says there were too few orders for the nine-in-ten figure.
 * Otherwise it gives both, so a median of 245 seconds stands for 4 minutes 5 seconds.
 */
function stageSentence(stage: string, { n, median, p90 }: Station['sentToReady']): ReactNode {
  if (n === 0) return translate('{stage} : aucune commande mesurée.', { stage });
  // Returns an element to keep the duration bold and left to right inside the sentence, which is
  // why translateRich is used below. It also runs for a null p90, though the sentence chosen then
  // has no place for it.
  const duration = (seconds: number | null) => (
    <LeftToRight className="font-bold">
      {seconds === null ? NO_AMOUNT : minutesAndSeconds(seconds)}
    </LeftToRight>
  );
  return translateRich(
    p90 === null
      ? '{stage} : habituel {median} ({n} commandes) — 9 sur 10 : moins de 10 commandes'
      : '{stage} : habituel {median}, 9 commandes sur 10 en moins de {p90} ({n} commandes)',
    { stage, n, median: duration(median), p90: duration(p90) },
  );
}

function Bands({
  bands,
  warnMin,
  lateMin,
}: { bands: NonNullable<Station['bands']> } & CafeReport['thresholds']) {
  // The thresholds only word the labels; the counts come sorted into bands already. With warnMin
  // 10 and lateMin 15 the chips read under 10, 10 to 15, and 15 and more, so an order at exactly
  // 15 minutes belongs to the last by its wording. The constant assertion keeps each tone a
  // literal type instead of a plain string, and the tone doubles as the list key.
  const chips = [
    { tone: 'ok', Icon: IconCheck, count: bands.normal, text: translate('Moins de {n} min', { n: warnMin }) },
    {
      tone: 'warn',
      Icon: IconStopwatch,
      count: bands.attention,
      text: translate('{a} à {b} min (attention)', { a: warnMin, b: lateMin }),
    },
    {
      tone: 'bad',
      Icon: IconAlertTriangle,
      count: bands.late,
      text: translate('{n} min et plus (en retard)', { n: lateMin }),
    },
  ] as const;
  return (
    <ul aria-label={translate('Délais Envoi → Prêt')} className="flex flex-wrap gap-2">
      {chips.map(({ tone, Icon, count, text }) => (
        <li key={tone}>
          <Badge tone={tone} className="py-1">
            <Icon aria-hidden size={16} />
            <span className="font-normal">{text}</span>
            <strong>{count}</strong>
          </Badge>
        </li>
      ))}
    </ul>
  );
}

function Incidents({ row }: { row: Station }) {
  // One piece of text for each reason, such as its label, a colon and 3. With no fallbacks the
  // list is empty, the join below gives an empty string, and CountRow leaves out the second line.
  const reasons = row.fallbacksByReason.map(
    ({ reason, tickets }) =>
      `${translate(FALLBACK_REASON_LABELS.get(reason) ?? 'Autre motif')}${colon()}${tickets}`,
  );
  // The first three rows depend on what the screen recorded, so they are hidden when nothing was
  // measured; a 0 there would look like a good result. Cancellations, recalls and fallbacks are
  // shown in either case. Recalls and recalled orders are separate counts: one order recalled
  // twice would be 2 recalls of 1 order.
  return (
    <FigureList>
      {row.measured > 0 && (
        <>
          <CountRow label={translate('Sans prêt')} count={row.neverReady} />
          <CountRow label={translate('Prêt sans Reçu en cuisine')} count={row.readyWithoutAck} />
          <CountRow label={translate('Modifiées après prêt')} count={row.modifiedAfterReady} />
        </>
      )}
      <CountRow label={translate('Annulées')} count={row.cancelled} />
      <CountRow
        label={translate('Rappels')}
        count={row.recalls}
        sub={row.recalledCards > 0 && translate('{n} commandes rappelées', { n: row.recalledCards })}
      />
      <CountRow
        label={translate("Bascules vers l'imprimante")}
        count={row.fallbacks}
        sub={reasons.join(' · ')}
      />
    </FigureList>
  );
}

/**
 * Callers may pass the result of a condition as sub: false and an empty string both leave the
 * second line out. A count of 0 is still shown.
 */
function CountRow({ label, count, sub }: { label: string; count: number; sub?: string | false }) {
  return (
    <FigureRow
      label={
        <>
          <span className="text-ink">{label}</span>
          {sub && <span className="block text-xs">{sub}</span>}
        </>
      }
    >
      <strong>{count}</strong>
    </FigureRow>
  );
}
