import { IconWifiOff } from '@tabler/icons-react';
import { useCallback, useEffect, useState } from 'react';
import { tillApi } from '../../api/calls/till-api.ts';
import type { SyncView } from '../../api/records/device.ts';
import { onAnnounced } from '../../base/window-events.ts';
import { translate } from '../../language/translate.ts';
import { lazyPart } from '../../ui/lazy-page.tsx';
import { Badge, type Tone } from '../../ui/notices.tsx';
import { usePoll } from '../../ui/use-poll.ts';
import { HeaderPanel } from './header-panel.tsx';

const SyncDetails = lazyPart(async () => (await import('./sync-details.tsx')).SyncDetails);

const RELOAD_MS = 10_000;
/** By then the engine has tried to send what a change left to send. */
const SENT_MS = 1_500;

export interface SyncState {
  name: 'bad' | 'rejected' | 'offline' | 'throttled' | 'pending' | 'ok';
  text: string;
  tone: Tone;
}

/** The connection matters only while something waits to be sent. */
export function syncState({ storageOk, pending, connection, staffRefusal }: SyncView): SyncState {
  // Once every sale was sent, a refused change of the staff may be left.
  const n = pending || (staffRefusal?.waiting ?? 0);
  if (!storageOk) return { name: 'bad', text: translate('Stockage à vérifier'), tone: 'bad' };
  if (n === 0) return { name: 'ok', text: translate('Synchronisé'), tone: 'ok' };
  switch (pending ? connection : 'rejected') {
    case 'rejected':
      return {
        name: 'rejected',
        text: translate('Poste refusé par le serveur · {n} en attente', { n }),
        tone: 'bad',
      };
    case 'offline':
      return { name: 'offline', text: translate('Hors ligne · {n} en attente', { n }), tone: 'warn' };
    case 'throttled':
      return { name: 'throttled', text: translate('Serveur occupé · {n} en attente', { n }), tone: 'brand' };
    default:
      return { name: 'pending', text: translate('{n} à envoyer', { n }), tone: 'brand' };
  }
}

/** Whether every sale has reached the cloud. Shows nothing rather than something old. */
export function SyncBadge() {
  const { view, load } = useSyncView();
  return view && <SyncPill view={view} load={load} />;
}

function SyncPill({ view, load }: { view: SyncView; load: () => Promise<void> }) {
  const [open, setOpen] = useState(false);
  const reloadOnceSent = async () => {
    await new Promise((resolve) => setTimeout(resolve, SENT_MS));
    await load();
  };
  const { name, text, tone } = syncState(view);
  return (
    <HeaderPanel
      open={open}
      onClose={() => setOpen(false)}
      trigger={
        // A live region around the button: a change of state is heard, wherever the focus is.
        <div role="status">
          <button
            type="button"
            aria-expanded={open}
            onClick={() => setOpen(!open)}
            className="flex min-h-11 items-center rounded-key"
          >
            <Badge
              tone={tone}
              dot={name !== 'offline'}
              className="py-1 text-start max-sm:max-w-46 max-sm:whitespace-normal max-sm:rounded-panel max-sm:text-[0.75rem] max-sm:leading-3.5"
            >
              {name === 'offline' && <IconWifiOff aria-hidden size={16} className="shrink-0" />}
              {text}
            </Badge>
          </button>
        </div>
      }
    >
      <SyncDetails view={view} reloadOnceSent={reloadOnceSent} />
    </HeaderPanel>
  );
}

function useSyncView() {
  const [view, setView] = useState<SyncView>();
  const load = useCallback(
    () =>
      tillApi.sync().then(
        (answer) => setView(answer),
        () => setView(undefined),
      ),
    [],
  );

  usePoll(load, RELOAD_MS);
  useEffect(() => {
    let afterSending: ReturnType<typeof setTimeout> | undefined;
    void load();
    const stopListening = onAnnounced('kavru:changed', () => {
      void load();
      clearTimeout(afterSending);
      afterSending = setTimeout(load, SENT_MS);
    });
    return () => {
      clearTimeout(afterSending);
      stopListening();
    };
  }, [load]);

  return { view, load };
}
