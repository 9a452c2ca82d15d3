import { useState } from 'react';
import { createPortal } from 'react-dom';
import { orderNumberText } from '../../kitchen-ticket/kitchen-labels.ts';
import { KeepAwake, wakeScreen } from '../../sounds/keep-awake.tsx';
import { kindOf } from '../feed/new-tickets.ts';
import type { KdsApiClient, Me } from '../hub/hub-client.ts';
import type { ScreenFacts } from '../hub/screen-record.ts';
import { kdsTranslate } from '../language/screen-language.ts';
import { ScreenButton } from '../parts/screen-button.tsx';
import { ScreenDialog } from '../parts/screen-dialog.tsx';
import { LockedSoundBar } from '../parts/screen-sound.tsx';
import { SearchingBar } from '../parts/searching-bar.tsx';
import { CardGrid } from './card-grid.tsx';
import { ConflictBar, OfflineBar } from './queue-bars.tsx';
import { ReadyDrawer, TotalsDrawer } from './queue-drawers.tsx';
import { type DrawerName, QueueHeader } from './queue-header.tsx';
import { useHeldWhilePressed } from './use-held-while-pressed.ts';
import { type Queue, useQueue } from './use-queue.ts';

const ANNOUNCEMENTS = {
  new: 'Nouveau ticket N° {n}',
  modified: 'Commande modifiée N° {n}',
  cancelled: 'Commande annulée N° {n}',
};

interface QueueScreenProps {
  api: KdsApiClient;
  screen: ScreenFacts;
  /** None after the page was loaded anew. */
  me: Me | null;
  searching: boolean;
  onPairAgain: () => void;
}

/** What the cooks look at: the open orders of their stations. */
export function KitchenQueueScreen({ api, screen, me, searching, onPairAgain }: QueueScreenProps) {
  const queue = useQueue(api, screen, me);
  const [over, setOver] = useState<'start' | DrawerName | null>('start');
  const close = () => setOver(null);
  const shown = useHeldWhilePressed({
    cards: queue.active,
    leftBehind: queue.leftBehind,
    conflict: queue.conflict,
    offline: queue.offline,
    soundLocked: over !== 'start' && queue.sound.locked,
    searching,
  });
  return (
    <div className="flex h-full select-none flex-col">
      {shown.searching && <SearchingBar />}
      <QueueHeader queue={queue} onOpen={setOver} />
      {shown.conflict && <ConflictBar />}
      {shown.offline && <OfflineBar silenceMs={queue.silenceMs} onPairAgain={onPairAgain} />}
      {shown.soundLocked && <LockedSoundBar />}
      <CardGrid queue={queue} cards={shown.cards} leftBehind={shown.leftBehind} covered={over !== null} />
      {over === 'start' && <StartOverlay title={queue.title} onStart={close} />}
      {over === 'ready' && <ReadyDrawer queue={queue} onClose={close} />}
      {over === 'totals' && <TotalsDrawer queue={queue} onClose={close} />}
      <Messages queue={queue} />
      <KeepAwake />
    </div>
  );
}

/** The browser wants one touch before it plays anything. */
function StartOverlay({ title, onStart }: { title: string; onStart: () => void }) {
  function start(): void {
    wakeScreen();
    onStart();
  }
  return (
    <ScreenDialog label={title}>
      <h2 className="font-bold text-2xl">
        <bdi>{title}</bdi>
      </h2>
      <ScreenButton look="go" large className="h-24" onClick={start}>
        {kdsTranslate('Démarrer')}
      </ScreenButton>
      <p className="text-lg text-on-night-soft">
        {kdsTranslate("Touchez « Démarrer » pour activer le son et garder l'écran allumé.")}
      </p>
    </ScreenDialog>
  );
}

/** Beside the page, since a refused recall is told while its drawer is open. */
function Messages({ queue: { actions, news } }: { queue: Queue }) {
  return createPortal(
    <>
      <p
        role="status"
        className="pointer-events-none fixed inset-x-3 bottom-20 z-50 mx-auto w-fit rounded-panel bg-on-night px-6 py-3 text-center font-bold text-2xl text-ink shadow-dialog empty:opacity-0"
      >
        {actions.toast && kdsTranslate(actions.toast)}
      </p>
      <p aria-live="polite" className="sr-only top-0">
        {news
          .map((card) => kdsTranslate(ANNOUNCEMENTS[kindOf(card)], { n: orderNumberText(card) }))
          .join('. ')}
      </p>
    </>,
    document.body,
  );
}
