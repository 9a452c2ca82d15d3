import { compareStationIds } from '@kavru/domain/cafe/kitchen-stations';
import { formatQuantity } from '../../format/money.ts';
import { orderNumberText } from '../../kitchen-ticket/kitchen-labels.ts';
import { optionsText } from '../../kitchen-ticket/ticket-lines.tsx';
import { stationTabLabel } from '../feed/stations.ts';
import type { KitchenCard } from '../hub/hub-client.ts';
import { kdsTranslate } from '../language/screen-language.ts';
import { ScreenDrawer } from '../parts/screen-dialog.tsx';
import { ActionButtons } from './action-buttons.tsx';
import { aggregateTotals, dishesToMake } from './totals.ts';
import { useHeldWhilePressed } from './use-held-while-pressed.ts';
import type { Queue } from './use-queue.ts';

const NOTHING = 'py-12 text-center text-on-night-soft text-xl';
const ROW = 'flex gap-4 border-on-night/15 border-t py-3';

interface DrawerProps {
  queue: Queue;
  onClose: () => void;
}

/** What was marked ready too soon is called back from here. */
export function ReadyDrawer({ queue, onClose }: DrawerProps) {
  const ready = useHeldWhilePressed(queue.ready);
  return (
    <ScreenDrawer label={kdsTranslate('Prêts (60 dernières minutes)')} onClose={onClose}>
      {ready.length === 0 && <p className={NOTHING}>{kdsTranslate('Aucune commande prête')}</p>}
      <ul>
        {ready.map((card) => (
          <li key={card.key} className={`${ROW} items-center justify-between`}>
            <div className="numeric min-w-0">
              <p className="font-extrabold text-2xl">
                <bdi dir="ltr">N° {orderNumberText(card)}</bdi>
              </p>
              <p className="text-lg text-on-night-soft">
                <bdi>{stationTabLabel(queue.stations, card.station)}</bdi> ·{' '}
                {queue.formatTime(card.readyAt ?? '')}
              </p>
            </div>
            <div className="flex">
              <ActionButtons card={card} queue={queue} />
            </div>
          </li>
        ))}
      </ul>
    </ScreenDrawer>
  );
}

export function TotalsDrawer({ queue: { toPrepare, stations }, onClose }: DrawerProps) {
  const ids = [...new Set(toPrepare.map(({ station }) => station))].sort(compareStationIds);
  return (
    <ScreenDrawer label={kdsTranslate('À préparer')} onClose={onClose}>
      {ids.length === 0 && <p className={NOTHING}>{kdsTranslate('Rien à préparer')}</p>}
      {ids.map((id) => (
        <StationTotals
          key={id}
          name={stationTabLabel(stations, id)}
          cards={toPrepare.filter(({ station }) => station === id)}
        />
      ))}
    </ScreenDrawer>
  );
}

function StationTotals({ name, cards }: { name: string; cards: readonly KitchenCard[] }) {
  const dishes = aggregateTotals(cards.flatMap(dishesToMake));
  return (
    <section className="mb-6">
      <h3 className="pb-2 font-bold text-xl">
        <bdi>{name}</bdi>{' '}
        <span className="font-normal text-on-night-soft">
          · {kdsTranslate('{n} commandes', { n: cards.length })}
        </span>
      </h3>
      <ul>
        {dishes.map(({ key, quantity, nameFr, nameAr, options }) => (
          <li key={key} className={`${ROW} text-2xl`}>
            <span className="numeric min-w-20 shrink-0 font-extrabold">{formatQuantity(quantity)} ×</span>{' '}
            <div className="wrap-anywhere min-w-0">
              <bdi lang="fr">
                <b>{nameFr}</b>
                {options.length > 0 && ` — ${optionsText(options)}`}
              </bdi>
              {nameAr && (
                <p lang="ar" className="text-xl">
                  <bdi>{nameAr}</bdi>
                </p>
              )}
            </div>
          </li>
        ))}
      </ul>
    </section>
  );
}
