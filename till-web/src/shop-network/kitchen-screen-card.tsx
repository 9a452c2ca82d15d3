/*
 * Shows and controls the till's listener on the shop's network, together with the screens paired
 * with it. One reading gathers status, settings, screens and security; the poll, the window event
 * and each completed action all ask for it again through the same `reload`. Controls share one
 * CardActions, whose `busy` disables them while something is being sent and whose refusal takes
 * the place of the load state. The number fields are kept in a draft of their own, apart from the
 * readings.
 */
import { SCREEN_SETTING_BOUNDS as BOUNDS } from '@kavru/domain/input-limits';
import { IconLock, IconLockOpen } from '@tabler/icons-react';
import { type ReactNode, useEffect, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { kitchenScreensApi } from '../api/calls/kitchen-screens-api.ts';
import type { Answer } from '../api/routes.ts';
import { announce, onAnnounced } from '../base/window-events.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { FormGrid } from '../ui/forms/fields.tsx';
import { ButtonRow, CardRefusal, Note, SettingCard, TONE_COLOURS } from '../ui/forms/setting-card.tsx';
import { SettingToggle } from '../ui/forms/setting-toggle.tsx';
import { useDraft } from '../ui/forms/use-draft.ts';
import { isWithin, WholeNumberField } from '../ui/forms/whole-number-field.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { OnOffBadge } from '../ui/notices.tsx';
import { type CardActions, useCardActions } from '../ui/sending/use-card-actions.ts';
import { usePoll } from '../ui/use-poll.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import {
  AddressChangedWarning,
  KitchenScreenAdvice,
  NeverContactedWarning,
  PublicNetworkWarning,
} from './network-notices.tsx';
import { PairedScreens } from './paired-screens.tsx';
import { pairingLink } from './pairing.ts';
import { kitchenScreenStatusLine, type ListenerStatus } from './presence.ts';
import { PairScreenDialog } from './screen-dialogs.tsx';

/**
 * Milliseconds between readings. At 5000 that is up to 12 readings a minute, and with three
 * requests in each, up to 36 requests a minute while the card is mounted.
 */
const KITCHEN_SCREEN_POLL_MS = 5000;

/**
 * The three requests run side by side. If the status or the screens cannot be read, the whole
 * reading fails; security alone is optional and becomes null, which hides the encryption box and
 * the public network warning but leaves the rest of the card working.
 */
async function readNetwork() {
  const [{ status, settings }, { screens }, security] = await Promise.all([
    kitchenScreensApi.status(),
    kitchenScreensApi.screens(),
    kitchenScreensApi.security().catch(() => null),
  ]);
  // Taken once all three answers are in. The presence of the screens is judged against this
  // moment, so it changes with a new reading and not with each render.
  return { status, settings, screens, security, readAt: Date.now() };
}

/**
 * Tells whoever listens in the window that something about the screens has changed. This card
 * listens too, and PairButton relies on that: it announces and calls no `reload` itself.
 */
const announceChange = () => announce('kavru:kds-changed');

/** The till's door to the shop's network, and the screens that have come through it. */
export function KitchenScreenCard() {
  const { data, error, reload } = useApiData(readNetwork);
  usePoll(reload, KITCHEN_SCREEN_POLL_MS);
  // What onAnnounced returns is handed to React as the effect's cleanup, so the subscription ends
  // when the card goes away or `reload` changes.
  useEffect(() => onAnnounced('kavru:kds-changed', reload), [reload]);
  // Others are told once the new reading has come back, because the announcement waits for
  // `reload` to resolve.
  const actions = useCardActions(() => reload().then(announceChange));
  const title = translate('Écran cuisine');
  const loadState = <LoadState data={data} error={error} />;
  // Before the first reading there is just the title and the load state. Below this line `data` is
  // present; hooks have to stay above it, since React needs them called in the same order on each
  // render.
  if (!data) return <SettingCard title={title}>{loadState}</SettingCard>;

  const { status, settings, security } = data;
  // The warning that no screen has made contact needs a listener that is both switched on and
  // listening, and a count of exactly 0: the first connection removes it. Pairing depends on the
  // saved `settings.enabled`, not on whether the listener is running.
  return (
    <SettingCard
      title={title}
      badge={<OnOffBadge on={settings.enabled} />}
      sub={translate(
        "Une tablette en cuisine ou au bar affiche les commandes à la place du papier (ou en plus). Si l'écran ne répond pas, le ticket est imprimé.",
      )}
    >
      <SettingToggle
        label={translate('Écran cuisine (réseau local)')}
        checked={settings.enabled}
        disabled={actions.busy}
        onChange={(enabled) =>
          actions.run(
            'switch',
            () => kitchenScreensApi.saveSettings({ enabled }),
            translate(enabled ? 'Écran cuisine activé' : 'Écran cuisine désactivé'),
          )
        }
      />
      <Listener status={status} />
      {security?.networkProfile === 'public' && <PublicNetworkWarning />}
      {security && <Encryption security={security} actions={actions} />}
      {status.enabled && status.listening && status.connectionsSeen === 0 && <NeverContactedWarning />}
      <ListenerSettings settings={settings} actions={actions}>
        <PairButton disabled={actions.busy || !settings.enabled} />
      </ListenerSettings>
      {actions.refusal ? <CardRefusal>{actions.refusal}</CardRefusal> : loadState}
      <PairedScreens devices={data.screens} now={data.readAt} actions={actions} onChanged={announceChange} />
      <KitchenScreenAdvice />
    </SettingCard>
  );
}

/**
 * Keeps the dialog's state to itself. `disabled` prevents opening the dialog but does not close
 * one that is already open, for instance when another reading finds the screens switched off.
 */
function PairButton({ disabled }: { disabled: boolean }) {
  const [pairing, setPairing] = useState(false);
  return (
    <>
      <Button size="touch" variant="primary" disabled={disabled} onClick={() => setPairing(true)}>
        {translate('Associer un écran')}
      </Button>
      {pairing && (
        <PairScreenDialog
          onClose={() => {
            setPairing(false);
            // Announced on each close, since `onClose` does not say whether a screen was paired or
            // the attempt was given up.
            announceChange();
          }}
        />
      )}
    </>
  );
}

/**
 * The addresses appear only while the till is listening and has at least one. They are links
 * without a code, meant to be typed on the tablet. The warning about a changed address stands
 * outside that condition and can appear without the list.
 */
function Listener({ status }: { status: ListenerStatus }) {
  const { text, tone } = kitchenScreenStatusLine(status);
  return (
    <>
      <p role="status" className={`font-semibold text-sm ${TONE_COLOURS[tone]}`}>
        {text}
      </p>
      {status.listening && status.addresses.length > 0 && (
        <div>
          <Note>{translate('Adresse à ouvrir sur la tablette :')}</Note>
          <ul aria-label={translate('Adresses de la caisse')}>
            {status.addresses.map((address) => (
              <li key={address}>
                <LeftToRight className="font-semibold">{pairingLink(address, status.port)}</LeftToRight>
              </li>
            ))}
          </ul>
        </div>
      )}
      {status.addressChanged && <AddressChangedWarning />}
    </>
  );
}

function Encryption({
  security,
  actions,
}: {
  security: Answer<'GET /api/kds/security'>;
  actions: CardActions;
}) {
  // The count of devices not yet encrypted decides icon, colour and text: 0 gives the closed lock
  // and the reassuring line, 2 gives the open lock and a warning that names 2. The switch below
  // follows `requireSecure` alone, whatever the count.
  const { legacyDevices: n, requireSecure, localName } = security;
  const Icon = n > 0 ? IconLockOpen : IconLock;
  return (
    <div className="grid gap-1 rounded-key border border-line p-3">
      <p className={`flex gap-2 text-sm ${n > 0 ? 'text-warn' : 'text-ok'}`}>
        <Icon aria-hidden size={18} className="shrink-0" />
        {n > 0
          ? translate(
              "{n} appareil(s) associé(s) avant la mise à jour ne sont pas encore chiffrés. Ils se chiffrent d'eux-mêmes à leur prochain démarrage ; pour fermer tout risque, associez-les de nouveau à un moment calme.",
              { n },
            )
          : translate('Toutes les liaisons sont chiffrées.')}
      </p>
      <SettingToggle
        label={`${translate('Exiger le chiffrement')} — ${translate('les appareils non chiffrés devront être associés de nouveau')}`}
        checked={requireSecure}
        disabled={actions.busy}
        onChange={(required) =>
          actions.run(
            'encryption',
            () => kitchenScreensApi.setRequireSecure(required),
            translate(
              required
                ? 'Les appareils non chiffrés sont refusés'
                : 'Les appareils non chiffrés sont de nouveau acceptés',
            ),
          )
        }
      />
      <Note>
        {translate('Nom de la caisse sur le réseau :')} <LeftToRight>{localName}</LeftToRight>
      </Note>
    </div>
  );
}

/** Filled once: the readings that follow leave alone what is being typed. */
function ListenerSettings({
  settings,
  actions,
  children,
}: {
  settings: Answer<'GET /api/kds/status'>['settings'];
  actions: CardActions;
  /** Stands beside the button. */
  children: ReactNode;
}) {
  // Kept as text, because a field that is being typed in may be empty or half a number for a
  // while. The conversion back to numbers waits until `save`.
  const draft = useDraft({
    port: String(settings.port),
    ackTimeoutS: String(settings.ackTimeoutS),
    readyDisplayMin: String(settings.readyDisplayMin),
  });
  const { port, ackTimeoutS, readyDisplayMin } = draft.values;
  // One value out of bounds blocks the saving of all three. The names come from BOUNDS, so each
  // name there must also be a field of the draft; the cast is needed because Object.keys returns
  // plain strings.
  const valid = (Object.keys(BOUNDS) as (keyof typeof BOUNDS)[]).every((name) =>
    isWithin(draft.values[name], BOUNDS[name]),
  );
  // Gives a field the same bounds that `valid` checks, so what the field accepts and what the
  // button accepts cannot drift apart.
  const field = (name: keyof typeof BOUNDS) => ({ bounds: BOUNDS[name], ...draft.typed(name) });
  // Sends the three numbers without `enabled`, just as the switch above sends `enabled` without
  // them. The button is disabled unless `valid`, so Number gets texts that have passed isWithin.
  const save = () =>
    kitchenScreensApi.saveSettings({
      port: Number(port),
      ackTimeoutS: Number(ackTimeoutS),
      readyDisplayMin: Number(readyDisplayMin),
    });

  // On the save button `disabled` stands after the spread on purpose: in JSX the later prop wins,
  // so the check of the fields is not overwritten by what `actions.button` brings along.
  return (
    <>
      <FormGrid>
        <WholeNumberField label={translate('Port')} hint={translate('De 1024 à 65535.')} {...field('port')} />
        <WholeNumberField
          label={translate('Délai de confirmation (s)')}
          hint={translate("Ticket non confirmé à l'écran : imprimé après ce délai. De 30 à 900.")}
          {...field('ackTimeoutS')}
        />
        <WholeNumberField
          label={translate('Affichage commandes prêtes (min)')}
          hint={translate('De 2 à 30.')}
          {...field('readyDisplayMin')}
        />
      </FormGrid>
      <ButtonRow>
        <Button
          size="touch"
          {...actions.button('save', save, translate('Réglages enregistrés'))}
          disabled={actions.busy || !valid}
        >
          {translate("Enregistrer les réglages de l'écran")}
        </Button>
        {children}
      </ButtonRow>
    </>
  );
}
