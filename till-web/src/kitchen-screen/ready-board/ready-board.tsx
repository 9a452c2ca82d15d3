import { useEffect, useState } from 'react';
import { KeepAwake } from '../../sounds/keep-awake.tsx';
import type { KdsApiClient } from '../hub/hub-client.ts';
import { isUnpaired } from '../hub/hub-error.ts';
import { LanguageToggle } from '../language/language-toggle.tsx';
import { kdsTranslate } from '../language/screen-language.ts';
import { ScreenButton } from '../parts/screen-button.tsx';
import { ScreenDialog } from '../parts/screen-dialog.tsx';
import { LockedSoundBar, SoundToggle, useScreenSound } from '../parts/screen-sound.tsx';
import { SearchingBar } from '../parts/searching-bar.tsx';
import { useReadyOrders } from './use-ready-orders.ts';

const UNPAIR_HOLD_MS = 3000;
/** The width of a bold digit, and a little air, in heights of the type. */
const DIGIT_WIDTH = 0.78;

interface ReadyBoardProps {
  api: KdsApiClient;
  searching: boolean;
  onUnpaired: () => void;
}

/** Above the counter: the numbers of the orders that can be fetched, and nothing of what is in them. */
export function ReadyBoard({ api, searching, onUnpaired }: ReadyBoardProps) {
  const sound = useScreenSound('kavru.kds.readySound');
  const { orders, offline } = useReadyOrders(api, sound.play);
  const [menuOpen, setMenuOpen] = useState(false);
  return (
    <div className="flex h-full select-none flex-col">
      {searching && <SearchingBar />}
      <header className="flex shrink-0 items-center gap-1 px-4 py-3">
        <HeldTitle onHeld={setMenuOpen} />
        <SoundToggle sound={sound} />
        <LanguageToggle />
      </header>
      {sound.locked && <LockedSoundBar />}
      <main aria-live="polite" className="min-h-0 grow p-4">
        {orders.length > 0 ? (
          <Numbers orders={orders} />
        ) : (
          <p className="grid h-full place-items-center text-center text-[max(1.5rem,3vw)] text-on-night-soft">
            {kdsTranslate('Aucune commande prête pour le moment')}
          </p>
        )}
      </main>
      {offline && (
        <p
          role="status"
          className="fixed end-2 bottom-2 rounded-full bg-signal-bad px-4 py-1 font-bold text-lg text-paper"
        >
          {kdsTranslate('Hors ligne')}
        </p>
      )}
      {menuOpen && <UnpairMenu api={api} onUnpaired={onUnpaired} onClose={() => setMenuOpen(false)} />}
      <KeepAwake />
    </div>
  );
}

/** Equal fields that fill the page, with all numbers as large as the longest can be. */
function Numbers({ orders }: Pick<ReturnType<typeof useReadyOrders>, 'orders'>) {
  const columns = Math.ceil(Math.sqrt(orders.length));
  const digits = Math.max(2, ...orders.map(({ number }) => number.length));
  const fontSize = `min(62cqh, ${100 / (digits * DIGIT_WIDTH)}cqw)`;
  return (
    <ul
      className={`grid h-full auto-rows-fr gap-3 ${orders.length > 4 ? 'portrait:grid-cols-2!' : 'portrait:grid-cols-1!'}`}
      style={{ gridTemplateColumns: `repeat(${columns}, 1fr)` }}
    >
      {orders.map(({ key, number, isNew }) => (
        <li
          key={key}
          className={`relative grid place-items-center rounded-panel [container-type:size] ${isNew ? 'bg-signal-ok text-ink' : 'bg-night-raised'}`}
        >
          <span
            dir="ltr"
            className="numeric whitespace-nowrap font-extrabold leading-none"
            style={{ fontSize }}
          >
            {number}
          </span>{' '}
          {isNew && (
            <span className="absolute top-[3cqh] font-bold text-[min(13cqh,12cqw)] leading-none">
              {kdsTranslate('Nouveau')}
            </span>
          )}
        </li>
      ))}
    </ul>
  );
}

/** Customers can reach this screen: only a long press on its title leads to the menu. */
function HeldTitle({ onHeld }: { onHeld: (held: true) => void }) {
  const [pressed, setPressed] = useState(false);
  useEffect(() => {
    if (!pressed) return;
    const timer = setTimeout(() => {
      setPressed(false);
      onHeld(true);
    }, UNPAIR_HOLD_MS);
    return () => clearTimeout(timer);
  }, [pressed, onHeld]);
  const release = () => setPressed(false);
  return (
    <h1
      className="me-auto touch-none py-2 font-extrabold text-[max(1.375rem,4vw)] leading-tight"
      onPointerDown={() => setPressed(true)}
      onPointerUp={release}
      onPointerLeave={release}
      onPointerCancel={release}
      onContextMenu={(event) => event.preventDefault()}
    >
      {kdsTranslate('Commandes prêtes')}
    </h1>
  );
}

function UnpairMenu({
  api,
  onUnpaired,
  onClose,
}: Omit<ReadyBoardProps, 'searching'> & { onClose: () => void }) {
  const [state, setState] = useState<'open' | 'sending' | 'failed'>('open');
  async function unpair(): Promise<void> {
    setState('sending');
    try {
      await api.unpair();
      onUnpaired();
    } catch (error) {
      if (!isUnpaired(error)) setState('failed');
    }
  }
  return (
    <ScreenDialog label={kdsTranslate('Dissocier cet écran')} onClose={onClose}>
      <ScreenButton look="danger" large unavailable={state === 'sending'} onClick={unpair}>
        {kdsTranslate('Dissocier cet écran')}
      </ScreenButton>
      <ScreenButton large onClick={onClose}>
        {kdsTranslate('Annuler')}
      </ScreenButton>
      <p role="alert" className="-my-3 min-h-7 font-semibold text-lg text-signal-warn">
        {state === 'failed' && kdsTranslate('Caisse injoignable — réessayez')}
      </p>
    </ScreenDialog>
  );
}
