import { startAtChosenTab } from '../../ui/tabs.tsx';
import { stationTabLabel, tabsOf } from '../feed/stations.ts';
import { LanguageToggle } from '../language/language-toggle.tsx';
import { kdsTranslate } from '../language/screen-language.ts';
import { ScreenButton } from '../parts/screen-button.tsx';
import { SoundToggle } from '../parts/screen-sound.tsx';
import type { Queue } from './use-queue.ts';

export type DrawerName = 'ready' | 'totals';

export function QueueHeader({ queue, onOpen }: { queue: Queue; onOpen: (drawer: DrawerName) => void }) {
  const { tillNow, conflict, connection } = queue;
  const online = connection === 'online' && !conflict;
  const state = online ? 'En ligne' : 'Connexion instable';
  return (
    <header className="flex shrink-0 flex-col gap-2 border-on-night/15 border-b px-3 py-2">
      <div className="flex items-center gap-x-4 gap-y-2 max-lg:flex-wrap">
        <div className="flex min-w-0 grow items-center gap-3 max-lg:w-full">
          <div className="flex min-w-0 grow gap-x-3 max-sm:flex-col sm:items-baseline">
            <h1 dir="auto" className="font-bold max-sm:leading-tight sm:truncate sm:text-xl">
              {queue.title}
            </h1>
            <p className="shrink-0 text-lg text-on-night-soft">
              {kdsTranslate('{n} en cours', { n: queue.active.length })}
            </p>
          </div>
          <p
            role="timer"
            aria-label={kdsTranslate('Heure de la caisse')}
            className="numeric font-bold text-2xl"
          >
            {tillNow === null ? '--:--' : queue.formatTime(tillNow)}
          </p>
          <p
            role="status"
            className={`shrink-0 rounded-full px-3 py-1 font-bold text-ink max-sm:text-xs ${online ? 'bg-signal-ok' : 'bg-signal-warn'}`}
          >
            {kdsTranslate(conflict ? 'Conflit' : state)}
          </p>
        </div>
        <div className="flex shrink-0 justify-end gap-1 whitespace-nowrap max-lg:grow max-sm:*:px-2 max-sm:*:text-base sm:gap-2">
          <SoundToggle sound={queue.sound} />
          <LanguageToggle />
          <ScreenButton onClick={() => onOpen('ready')}>
            {kdsTranslate('Prêts ({n})', { n: queue.ready.length })}
          </ScreenButton>
          <ScreenButton onClick={() => onOpen('totals')}>
            {kdsTranslate('À préparer ({n})', { n: queue.toPrepare.length })}
          </ScreenButton>
        </div>
      </div>
      <StationTabs queue={queue} />
    </header>
  );
}

function StationTabs({ queue }: { queue: Queue }) {
  const tabs = tabsOf(queue.stations);
  if (tabs.length === 0) return null;
  return (
    <div
      // The till may tell of more stations than the tablet remembers: the row begins anew.
      key={tabs.join()}
      ref={startAtChosenTab}
      role="tablist"
      aria-label={kdsTranslate('Postes')}
      className="sideways-row gap-2"
    >
      {tabs.map((tab) => {
        const count = queue.newCountOf(tab);
        return (
          <ScreenButton
            key={tab}
            role="tab"
            aria-selected={tab === queue.tab}
            look={tab === queue.tab ? 'light' : 'plain'}
            className="shrink-0 sm:min-w-40"
            onClick={() => queue.chooseTab(tab)}
          >
            {stationTabLabel(queue.stations, tab)}
            {count > 0 && ` (${count})`}
          </ScreenButton>
        );
      })}
    </div>
  );
}
