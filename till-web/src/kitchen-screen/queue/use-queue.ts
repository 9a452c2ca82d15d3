import { KDS_AGE_LATE_MIN, KDS_AGE_WARN_MIN } from '@kavru/domain/cafe-report/kitchen-timing';
import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react';
import { localStore } from '../../base/storage.ts';
import { useEverySecond } from '../../ui/use-every-second.ts';
import { isActive, isLeftBehind, isRecallable } from '../feed/card-store.ts';
import { connectionState } from '../feed/connection.ts';
import { KitchenFeed } from '../feed/kitchen-feed.ts';
import { ALL, currentTab } from '../feed/stations.ts';
import { formatTillTime, hubTimeAt } from '../feed/till-clock.ts';
import type { KdsApiClient, KitchenCard, Me } from '../hub/hub-client.ts';
import type { ScreenFacts } from '../hub/screen-record.ts';
import { screenLocale } from '../language/screen-language.ts';
import { useScreenSound } from '../parts/screen-sound.tsx';
import { useKitchenCardActions } from './card-actions.ts';
import { dishesToMake } from './totals.ts';

const FLASH_MS = 300;

export type Queue = ReturnType<typeof useQueue>;

/** Everything that the kitchen's screen knows; the components beside this file only draw it. */
export function useQueue(api: KdsApiClient, screen: ScreenFacts, firstMe: Me | null) {
  const [feed] = useState(() => new KitchenFeed(api, screen.stations, firstMe));
  const { store, me, stations, clock, utcOffsetMinutes, heardAt, conflict, news } = useSyncExternalStore(
    feed.state.watch,
    feed.state.get,
  );
  const sound = useScreenSound('kavru.kds.chime');
  const play = useEffectEvent(sound.play);
  useEffect(() => feed.start((kind) => play(kind)), [feed]);
  const actions = useKitchenCardActions(api, feed);
  const [chosenTab, setChosenTab] = useState(() => localStore.read('kavru.kds.tab'));

  const now = useEverySecond();
  const tillNow = clock && hubTimeAt(clock, now);
  const connection = connectionState(now - heardAt);
  const tab = currentTab(stations, chosenTab);
  const cardsOf = (id: string) =>
    [...store.cards.values()].filter(({ station }) => id === ALL || station === id);
  const isCurrent = (card: KitchenCard) => tillNow === null || !isLeftBehind(card, tillNow);
  const open = cardsOf(tab).filter(isActive).sort(oldestFirst);
  const active = open.filter(isCurrent);

  return {
    feed,
    sound,
    actions,
    stations,
    title: me ? `${me.storeName} — ${me.screen.label}` : screen.label,
    warnMin: me?.settings.ageWarnMin ?? KDS_AGE_WARN_MIN,
    lateMin: me?.settings.ageLateMin ?? KDS_AGE_LATE_MIN,
    tillNow,
    formatTime: (time: number | string) => formatTillTime(time, utcOffsetMinutes, screenLocale()),
    connection,
    offline: connection === 'offline',
    silenceMs: now - heardAt,
    conflict,
    tab,
    chooseTab(id: string): void {
      localStore.write('kavru.kds.tab', id);
      setChosenTab(id);
    },
    newCountOf: (id: string) => cardsOf(id).filter((card) => card.state === 'new' && isCurrent(card)).length,
    active,
    leftBehind: open.filter((card) => !isCurrent(card)),
    toPrepare: active.filter((card) => card.state !== 'cancelled' && dishesToMake(card).length > 0),
    ready: cardsOf(tab)
      .filter((card) => tillNow !== null && isRecallable(card, tillNow))
      .sort(lastReadyFirst),
    news: news.cards,
    isFlashing: ({ key }: KitchenCard) =>
      now - news.at < FLASH_MS && news.cards.some((card) => card.key === key),
  };
}

function oldestFirst(a: KitchenCard, b: KitchenCard): number {
  return (
    Date.parse(a.firstTicketAt) - Date.parse(b.firstTicketAt) ||
    a.orderNumber - b.orderNumber ||
    (a.key < b.key ? -1 : 1)
  );
}

function lastReadyFirst(a: KitchenCard, b: KitchenCard): number {
  return Date.parse(b.readyAt ?? '') - Date.parse(a.readyAt ?? '') || b.orderNumber - a.orderNumber;
}
