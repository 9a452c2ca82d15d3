import { SCREEN_LABEL_MAX } from '@kavru/domain/input-limits';
import { useEffect, useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { customerDisplayApi } from '../api/calls/customer-display-api.ts';
import type { Answer } from '../api/routes.ts';
import { announce } from '../base/window-events.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Field, Input } from '../ui/forms/fields.tsx';
import { ButtonRow, Note } from '../ui/forms/setting-card.tsx';
import { SettingToggle } from '../ui/forms/setting-toggle.tsx';
import { LoadState } from '../ui/load-state.tsx';
import { Alert, Badge } from '../ui/notices.tsx';
import { type CardActions, useCardActions } from '../ui/sending/use-card-actions.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { AdmissionButtons, DeviceList, DeviceRow, TrustMark } from './device-row.tsx';
import { NoAddressWarning } from './network-notices.tsx';
import type { PairedDevice } from './pairing.ts';
import { PairingDialog, type PairingWay } from './pairing-dialog.tsx';
import { portInUseText, screenPresence } from './presence.ts';

type TabletView = Answer<'GET /api/customer-display/lan'>;

/** The tablets that show the customer display. They are read again whenever somebody comes back to the window. */
export function CustomerTablets() {
  const {
    data: view,
    error,
    reload,
  } = useApiData(async () => ({ ...(await customerDisplayApi.lan()), readAt: Date.now() }));
  const actions = useCardActions(reload);
  const [pairing, setPairing] = useState(false);
  useEffect(() => {
    const onReturn = () => document.visibilityState === 'visible' && reload();
    window.addEventListener('focus', onReturn);
    document.addEventListener('visibilitychange', onReturn);
    return () => {
      window.removeEventListener('focus', onReturn);
      document.removeEventListener('visibilitychange', onReturn);
    };
  }, [reload]);
  if (!view) return <LoadState data={view} error={error} />;

  const setMode = (enabled: boolean) =>
    customerDisplayApi.setLan(enabled).then(() => announce('kavru:customer-display-settings'));
  return (
    <section className="grid grid-cols-1 gap-3 border-line border-t pt-3">
      <SettingToggle
        label={translate('Écran client sur tablette')}
        hint={translate('Une tablette sur le Wi-Fi de la boutique affiche le même écran, sans câble.')}
        checked={view.enabled}
        disabled={actions.busy}
        onChange={(enabled) => actions.run('switch', () => setMode(enabled))}
      />
      {actions.refusal && <Alert>{actions.refusal}</Alert>}
      {view.enabled && (
        <>
          <ButtonRow>
            <Button size="touch" disabled={actions.busy} onClick={() => setPairing(true)}>
              {translate('Associer une tablette')}
            </Button>
          </ButtonRow>
          <ListenerTrouble view={view} />
          <DeviceList label={translate('Tablettes associées')}>
            {view.screens.map((tablet) => (
              <TabletRow key={tablet.screenId} tablet={tablet} now={view.readAt} actions={actions} />
            ))}
          </DeviceList>
          {!pairing && view.screens.some(({ status }) => status === 'pending') && (
            <Note>
              {translate('Vérifiez que le numéro affiché sur la tablette est le même, puis confirmez.')}
            </Note>
          )}
        </>
      )}
      {pairing && (
        <PairTabletDialog
          onClose={() => {
            setPairing(false);
            void reload();
          }}
        />
      )}
    </section>
  );
}

function ListenerTrouble({ view }: { view: TabletView }) {
  if (view.error === 'port_in_use') return <Alert>{portInUseText(view.port)}</Alert>;
  return view.listening && view.addresses.length === 0 && <NoAddressWarning />;
}

function TabletRow({ tablet, now, actions }: { tablet: PairedDevice; now: number; actions: CardActions }) {
  const { screenId, label, status, lastIp, pairIp } = tablet;
  const { text, tone } = screenPresence(tablet, now);
  const revoke = () => customerDisplayApi.revoke(screenId);
  return (
    <DeviceRow
      name={label}
      marks={
        <>
          <Badge dot tone={tone}>
            {text}
          </Badge>
          <LeftToRight>{lastIp ?? pairIp}</LeftToRight>
          {status === 'pending' && <TrustMark device={tablet} />}
        </>
      }
    >
      {status === 'pending' ? (
        <AdmissionButtons device={tablet} api={customerDisplayApi} actions={actions} />
      ) : (
        <Button {...actions.button(`revoke ${screenId}`, revoke, translate('Tablette dissociée'))}>
          {translate('Dissocier')}
        </Button>
      )}
    </DeviceRow>
  );
}

function PairTabletDialog({ onClose }: { onClose: () => void }) {
  const [name, setName] = useState('');
  const way: PairingWay = {
    issue: () => customerDisplayApi.issueCode(name.trim()),
    poll: customerDisplayApi.lan,
    cancel: customerDisplayApi.cancelCode,
    confirm: customerDisplayApi.confirm,
    refuse: customerDisplayApi.refuse,
    instruction: translate(
      "Sur la tablette, scannez le QR code ou ouvrez l'adresse dans le navigateur, puis saisissez le code.",
    ),
    waiting: (device) =>
      translate('Tablette en attente : {ip} — vérifiez le numéro {n} affiché sur la tablette', device),
    paired: translate('Tablette associée'),
  };
  return (
    <PairingDialog
      title={translate('Associer une tablette')}
      way={way}
      ready={name.trim() !== ''}
      onClose={onClose}
    >
      <Field
        label={translate('Nom de la tablette')}
        hint={translate('24 caractères au plus, par exemple « Tablette comptoir ».')}
      >
        <Input
          autoComplete="off"
          maxLength={SCREEN_LABEL_MAX}
          placeholder={translate('Tablette comptoir')}
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
      </Field>
    </PairingDialog>
  );
}
