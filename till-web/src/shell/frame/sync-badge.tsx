import { IconWifiOff } from '@tabler/icons-react';
import { useCallback, useEffect, useState } from 'react';
import { tillApi } from '../../api/calls/till-api.ts';
import type { SyncView } from '../../api/records/device.ts';
import { timeAgo } from '../../format/dates.ts';
import { translate, translateWithBrand } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Alert, Badge, type Tone } from '../../ui/notices.tsx';
import { usePoll } from '../../ui/use-poll.ts';
import { FigureRow } from '../../ui/values/figures.tsx';
import { onAnnounced } from '../window-events.ts';
import { HeaderPanel } from './header-panel.tsx';

const RELOAD_MS = 10_000;
/** By then the engine has tried to send what a change left to send. */
const SENT_MS = 1_500;

export interface SyncState {
  name: 'bad' | 'rejected' | 'offline' | 'throttled' | 'pending' | 'ok';
  text: string;
  tone: Tone;
}

/** The connection matters only while something waits to be sent. */
export function syncState({ storageOk, pending: n, connection }: SyncView): SyncState {
  if (!storageOk) return { name: 'bad', text: translate('Stockage à vérifier'), tone: 'bad' };
  if (n === 0) return { name: 'ok', text: translate('Synchronisé'), tone: 'ok' };
  switch (connection) {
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

interface SyncProps {
  view: SyncView;
  load: () => Promise<void>;
}

function SyncPill({ view, load }: SyncProps) {
  const [open, setOpen] = useState(false);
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
      <SyncDetails view={view} rejected={name === 'rejected'} load={load} />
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

function SyncDetails({ view, rejected, load }: SyncProps & { rejected: boolean }) {
  const [sending, setSending] = useState(false);
  const { catalogue } = view;

  async function sendNow(): Promise<void> {
    setSending(true);
    // The next view tells whether anything was sent.
    await tillApi.syncNow().catch(() => {});
    await new Promise((resolve) => setTimeout(resolve, SENT_MS));
    await load();
    setSending(false);
  }

  return (
    <div className="grid gap-3 text-sm">
      <dl className="grid gap-1.5 [&_dd]:font-semibold">
        <FigureRow label={translate("Ventes en attente d'envoi")}>{view.pending}</FigureRow>
        {view.oldestPendingAt && (
          <FigureRow label={translate('Plus ancienne')}>{timeAgo(view.oldestPendingAt)}</FigureRow>
        )}
        <FigureRow label={translate('Dernier envoi réussi')}>{timeAgo(view.lastSuccessAt)}</FigureRow>
        <FigureRow label={translate('Dernière tentative')}>{timeAgo(view.lastAttemptAt)}</FigureRow>
        <FigureRow label={translate('Base locale')}>
          {view.storageOk ? translate('Intègre') : translate('À vérifier')}
        </FigureRow>
        {catalogue && (
          <FigureRow label={translate('Catalogue en ligne')}>
            {catalogue.lastPulledAt
              ? translate('mis à jour {ago}', { ago: timeAgo(catalogue.lastPulledAt) })
              : translate('pas encore synchronisé')}
          </FigureRow>
        )}
      </dl>
      {(catalogue?.lastRound?.conflicts ?? 0) > 0 && (
        <Alert tone="warn">
          {translate(
            "Une modification faite sur ce poste a été remplacée par celle du tableau de bord en ligne (la plus récente côté serveur l'emporte).",
          )}
        </Alert>
      )}
      {rejected && (
        <Alert>
          {translateWithBrand(
            'Le serveur répond mais refuse ce poste (il ne le reconnaît pas ou il a été révoqué). Les ventes restent enregistrées ici ; contactez le support {brand}.',
          )}
          {view.rejectedReason && <span className="block">{view.rejectedReason}</span>}
        </Alert>
      )}
      <p className="text-ink-soft">
        {translate(
          "Les ventes sont enregistrées sur ce poste d'abord. Hors ligne, l'envoi est retenté automatiquement (de quelques secondes à 5 minutes d'intervalle), sans perte.",
        )}
      </p>
      <Button size="touch" loading={sending} onClick={sendNow}>
        {translate('Synchroniser maintenant')}
      </Button>
    </div>
  );
}
