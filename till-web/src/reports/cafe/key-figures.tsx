/*
 * Shows the café's sales summary as four tiles, then a sentence on the period before, then the
 * sales, refunds and tips in words. KeyFigures hands each tile its own entry of previous.deltas,
 * and KpiDelta turns that into an icon, a colour and a signed change by way of deltaDirection.
 * Without a previous period the tiles keep their figures but lose the change below them, and
 * PeriodComparison is left out. Totals and changes arrive ready in the report; the code here only
 * formats them.
 */
import { IconArrowDownRight, IconArrowUpRight, IconMinus } from '@tabler/icons-react';
import type { CafeReport } from '../../api/records/reports.ts';
import { currencyUnit } from '../../format/locale.ts';
import { formatDecimal, isZeroDecimal } from '../../format/money.ts';
import { leftToRight, markTranslatable, translate } from '../../language/translate.ts';
import { Alert } from '../../ui/notices.tsx';
import { FigureTile, FigureTiles } from '../../ui/values/figures.tsx';
import { LeftToRight } from '../../ui/values/left-to-right.tsx';
import { Money } from '../../ui/values/money.tsx';
import { translateRich } from '../../ui/values/rich-text.tsx';
import { amountInText, formatSignedDecimal, formatSignedPercent } from '../report-texts.ts';
import { SummaryLine } from './report-files.tsx';

/**
 * The comparison with its empty case taken out, so KpiDelta and PeriodComparison need no check of
 * their own. KeyFigures does that check before it renders them.
 */
type Previous = NonNullable<CafeReport['previous']>;

/** Articles are no money: they keep their decimals in a currency that has none. */
const ITEMS_SCALE = 2;

/**
 * Looked up with the result of deltaDirection. The words are only marked here and translated in
 * KpiDelta at render, because this object is built once, when the module loads. They are read
 * aloud in place of the hidden icon; flat and none look the same on screen and differ only in
 * these words.
 */
const DIRECTIONS = {
  up: { Icon: IconArrowUpRight, colour: 'text-ok', words: markTranslatable('en hausse') },
  down: { Icon: IconArrowDownRight, colour: 'text-bad', words: markTranslatable('en baisse') },
  flat: { Icon: IconMinus, colour: '', words: markTranslatable('stable') },
  none: { Icon: IconMinus, colour: '', words: markTranslatable('pas de comparaison') },
};

/** The period's sales in four figures, each against the period before. */
export function KeyFigures({
  summary,
  previous,
}: {
  summary: NonNullable<CafeReport['summary']>;
  previous: Previous | undefined;
}) {
  // Undefined when there is no previous period, which leaves the sub of each tile undefined as
  // well.
  const deltas = previous?.deltas;
  const { tips } = summary;
  return (
    <>
      <FigureTiles>
        <FigureTile label={translate('Commandes')} sub={deltas && <KpiDelta of={deltas.orders} scale={0} />}>
          {summary.orders}
        </FigureTile>
        <FigureTile label={translate('Ticket moyen')} sub={deltas && <KpiDelta of={deltas.averageTicket} />}>
          <Money value={summary.averageTicket} />
        </FigureTile>
        <FigureTile
          label={translate('Articles par commande')}
          sub={deltas && <KpiDelta of={deltas.itemsPerOrder} scale={ITEMS_SCALE} />}
        >
          {formatDecimal(summary.itemsPerOrder, ITEMS_SCALE)}
        </FigureTile>
        <FigureTile label={translate('Net après retours')} sub={deltas && <KpiDelta of={deltas.net} />}>
          <Money value={summary.net} />
        </FigureTile>
      </FigureTiles>
      {previous && <PeriodComparison previous={previous} />}
      <SummaryLine kind="cafe-summary" compare={previous && 'previous'}>
        <p>
          {translateRich(
            'Ventes {sales} − retours {refunds} = net {net} : mêmes montants que le Rapport du jour sur la période.',
            {
              sales: amountInText(summary.salesTotal),
              refunds: amountInText(summary.refundTotal),
              net: <strong className="text-ink">{amountInText(summary.net)}</strong>,
            },
          )}
        </p>
        {tips && (
          <p>
            {translate(
              "Pourboires (hors chiffre d'affaires) : {total} {currency}, dont {cash} en espèces et {card} par carte.",
              {
                total: amountInText(tips.total),
                currency: currencyUnit(),
                cash: amountInText(tips.cash),
                card: amountInText(tips.card),
              },
            )}
          </p>
        )}
      </SummaryLine>
    </>
  );
}

/**
 * The order of the tests matters. Null has no sign to look at, and a zero such as "0.00" has no
 * minus, so without the second test it would count as up. "-3.50" gives down and "12.00" gives up.
 */
function deltaDirection(delta: string | null): keyof typeof DIRECTIONS {
  if (delta === null) return 'none';
  if (isZeroDecimal(delta)) return 'flat';
  return delta.startsWith('-') ? 'down' : 'up';
}

function KpiDelta({
  of: { previous, delta, percent },
  scale,
}: {
  of: Previous['deltas']['net'];
  /**
   * Decimals of the earlier value: 0 for orders, ITEMS_SCALE for articles, left out for money.
   */
  scale?: number;
}) {
  const { Icon, colour, words } = DIRECTIONS[deltaDirection(delta)];
  return (
    <>
      <span className={`flex flex-wrap items-center gap-x-1 font-semibold ${colour}`}>
        <Icon aria-hidden size={16} />
        <span className="sr-only">{translate(words)}</span>
        <LeftToRight>{formatSignedDecimal(delta)}</LeftToRight>
        <LeftToRight>({formatSignedPercent(percent)})</LeftToRight>
      </span>
      {translate('avant : {value}', { value: leftToRight(formatDecimal(previous, scale)) })}
    </>
  );
}

function PeriodComparison({
  previous: { from, to, deltas, clockChangedDays, ramadanDays },
}: {
  previous: Previous;
}) {
  // Each entry is a sentence or false, and the filter drops the false ones. With clockChangedDays
  // at 0 and 4 ramadan days against 0, one sentence remains; with 4 against 4 none does, and no
  // alert is shown.
  const caveats = [
    clockChangedDays > 0 &&
      translate("l'heure légale n'était pas la même sur {n} jours.", { n: clockChangedDays }),
    ramadanDays.current !== ramadanDays.previous &&
      translate(
        'jours de ramadan (dates approximatives) : {current} sur cette période, {previous} sur la précédente.',
        ramadanDays,
      ),
  ].filter(Boolean);
  // The lead-in is joined in front of the caveats here rather than put in the list, so it can't
  // appear alone.
  return (
    <>
      <p className="text-sm">
        {translate('Comparé au {from} – {to} (mêmes jours de la semaine) : ventes TTC {delta} ({percent}).', {
          from: leftToRight(from),
          to: leftToRight(to),
          delta: leftToRight(formatSignedDecimal(deltas.salesTotal.delta)),
          percent: leftToRight(formatSignedPercent(deltas.salesTotal.percent)),
        })}
      </p>
      {caveats.length > 0 && (
        <Alert tone="warn">{[translate('La comparaison est indicative :'), ...caveats].join(' ')}</Alert>
      )}
    </>
  );
}
