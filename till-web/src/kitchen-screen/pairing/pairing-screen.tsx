import { useEffect, useSyncExternalStore } from 'react';
import { pollHub } from '../hub/hub-poll.ts';
import { type KdsScreenRecord, screenFactsOf } from '../hub/screen-record.ts';
import { LanguageToggle } from '../language/language-toggle.tsx';
import { kdsTranslate } from '../language/screen-language.ts';
import { ScreenButton } from '../parts/screen-button.tsx';
import type { ScreenLife } from '../screen-life.ts';
import { CodeForm } from './code-form.tsx';

const PAIRING_POLL_MS = 2000;

/** The code from the till, then the number that a manager compares there. */
export function PairingScreen({ life }: { life: ScreenLife }) {
  const { record, offered, notice } = useSyncExternalStore(life.state.watch, life.state.get);
  return (
    <main className="mx-auto flex max-w-xl flex-col gap-6 p-5 sm:pt-[10vh]">
      <header className="flex items-center justify-between gap-4">
        <h1 className="font-bold text-2xl">{kdsTranslate('Associer cet écran')}</h1>
        <LanguageToggle />
      </header>
      {record && !offered ? (
        <Confirmation life={life} record={record} />
      ) : (
        <CodeForm api={life.api} offered={offered} notice={notice} onPending={life.awaitConfirmation} />
      )}
      {record && offered && (
        <ScreenButton onClick={life.withdrawOffer}>{kdsTranslate('Annuler')}</ScreenButton>
      )}
      <p className="text-on-night-soft">
        {kdsTranslate(
          'Sur la caisse, ouvrez « Reçus et impression » : « Écran cuisine » ou « Écran client » › « Associer une tablette » donne le code. Cet écran doit être sur le Wi-Fi du personnel, comme la caisse.',
        )}{' '}
        {kdsTranslate(
          "Pour garder l'écran allumé, activez « Rester activé pendant la charge » dans les options pour les développeurs d'Android.",
        )}
      </p>
    </main>
  );
}

function Confirmation({ life, record }: { life: ScreenLife; record: KdsScreenRecord }) {
  useEffect(
    () =>
      pollHub(life.api.me, {
        firstAfterMs: PAIRING_POLL_MS,
        pauseMs: PAIRING_POLL_MS,
        onAnswer: (me) =>
          life.confirmed(
            { ...record, ...screenFactsOf(me.screen), status: 'active', verifyNumber: null },
            me,
          ),
        onUnpaired: () =>
          life.unpaired('Association refusée ou expirée — générez un nouveau code sur la caisse'),
      }),
    [life, record],
  );
  return (
    <section className="flex flex-col items-center gap-3 rounded-panel bg-night-raised p-6 text-center">
      <h2 className="text-xl">{kdsTranslate('Numéro de vérification')}</h2>
      <p className="numeric font-extrabold text-[9rem] leading-none">{record.verifyNumber ?? '—'}</p>
      <p className="font-bold text-xl">{kdsTranslate('Confirmez ce numéro sur la caisse')}</p>
      <p role="status" className="text-on-night-soft">
        {kdsTranslate('En attente de la confirmation sur la caisse…')}
      </p>
    </section>
  );
}
