import { type ReactNode, useState } from 'react';
import { kitchenScreensApi } from '../api/calls/kitchen-screens-api.ts';
import type { Answer } from '../api/routes.ts';
import { leftToRight, translate } from '../language/translate.ts';
import { AdmissionButtons, DeviceList, DeviceRow, TrustMark } from '../shop-network/device-row.tsx';
import { PairingCode } from '../shop-network/live-code.tsx';
import { NoAddressWarning } from '../shop-network/network-notices.tsx';
import type { IssuedCode, PairedDevice } from '../shop-network/pairing.ts';
import { Button } from '../ui/buttons/button.tsx';
import { ConfirmDialog } from '../ui/dialogs/confirm-dialog.tsx';
import { Modal } from '../ui/dialogs/dialogs.tsx';
import { ButtonRow, Note } from '../ui/forms/setting-card.tsx';
import { SubsectionTitle } from '../ui/headers.tsx';
import { Alert, Badge } from '../ui/notices.tsx';
import type { CardActions } from '../ui/sending/use-card-actions.ts';
import { Figure } from '../ui/values/figures.tsx';
import { LeftToRight } from '../ui/values/left-to-right.tsx';

/** The café as its main till sees it. */
export function PairedTills({
  tills,
  paired,
  actions,
  code,
  onCode,
  onChanged,
}: {
  tills: Answer<'GET /api/cafe/multi-till'>['tills'];
  paired: readonly PairedDevice[];
  actions: CardActions;
  /** The code that is being shown. */
  code: IssuedCode | null;
  onCode: (code: IssuedCode | null) => void;
  onChanged: () => void;
}) {
  const issue = () =>
    kitchenScreensApi.issueCode({ kind: 'till', stations: [], label: translate('Caisse') }).then(onCode);
  const rowsOf = (devices: readonly PairedDevice[]) => (
    <DeviceList label={translate('Caisses associées')}>
      {devices.map((device) => (
        <PairedTillRow
          key={device.screenId}
          device={device}
          actions={actions}
          onConfirmed={() => onCode(null)}
          onChanged={onChanged}
        />
      ))}
    </DeviceList>
  );

  return (
    <section className="grid grid-cols-1 gap-3">
      <div>
        <SubsectionTitle>{translate('Caisses associées')}</SubsectionTitle>
        <Note>
          {translate(
            "Cette caisse est la caisse principale : elle fait tourner l'écran cuisine et relaie les commandes des autres caisses.",
          )}
        </Note>
      </div>
      {tills.length > 1 ? (
        <ul className="grid gap-1">
          {tills.map(({ prefix, name, self, online }) => (
            <li key={prefix} className="flex flex-wrap items-center gap-x-2">
              <LeftToRight className="font-bold">{prefix}</LeftToRight>
              <bdi>{name}</bdi>
              {self && <span className="text-ink-soft text-sm">{translate('(cette caisse)')}</span>}
              <Badge tone={online ? 'ok' : 'warn'}>{translate(online ? 'En ligne' : 'Hors ligne')}</Badge>
            </li>
          ))}
        </ul>
      ) : (
        <Note>{translate('Aucune autre caisse associée.')}</Note>
      )}
      {rowsOf(paired)}
      <ButtonRow>
        <Button size="touch" variant="primary" {...actions.button('issue', issue)}>
          {translate('Associer une caisse')}
        </Button>
      </ButtonRow>
      {code && (
        <TillCodeDialog issued={code} onClose={() => onCode(null)}>
          {rowsOf(paired.filter(({ status }) => status === 'pending'))}
          {actions.refusal && <Alert>{actions.refusal}</Alert>}
        </TillCodeDialog>
      )}
    </section>
  );
}

function PairedTillRow({
  device,
  actions,
  onConfirmed,
  onChanged,
}: {
  device: PairedDevice;
  actions: CardActions;
  onConfirmed: () => void;
  onChanged: () => void;
}) {
  const { screenId, till, label, status, openOrders = [] } = device;
  const api = {
    refuse: kitchenScreensApi.refuse,
    confirm: () => kitchenScreensApi.confirm(screenId).then(onConfirmed),
  };
  const name = [till?.prefix, till?.name || label].filter(Boolean).join(' — ');
  const [unpairing, setUnpairing] = useState(false);
  const revoke = () => kitchenScreensApi.revoke(screenId);
  const unpair = actions.button(`revoke ${screenId}`, revoke, translate('Caisse dissociée'));
  return (
    <DeviceRow name={name} marks={<TrustMark device={device} />}>
      {status === 'pending' ? (
        <AdmissionButtons
          device={device}
          api={api}
          actions={actions}
          confirmed={translate('Caisse associée')}
          refused={translate('Caisse refusée')}
        />
      ) : (
        <Button
          variant="danger"
          {...unpair}
          onClick={openOrders.length > 0 ? () => setUnpairing(true) : unpair.onClick}
        >
          {translate('Dissocier')}
        </Button>
      )}
      {unpairing && (
        <ConfirmDialog
          title={translate('Dissocier la caisse ?')}
          action={translate('Dissocier')}
          danger
          success={translate('Caisse dissociée')}
          onConfirm={() => revoke().finally(onChanged)}
          onClose={() => setUnpairing(false)}
        >
          <bdi className="font-semibold">{name}</bdi>
          <Alert tone="warn" className="mt-3">
            {translate(
              "Ces commandes ouvertes resteront sur cette caisse et disparaîtront des autres : {orders}. Pour les encaisser ici, touchez d'abord « Reprendre ici ». Si la caisse est en panne, ressaisissez-les ensuite d'après le journal d'audit.",
              { orders: leftToRight(openOrders.join(', ')) },
            )}
          </Alert>
        </ConfirmDialog>
      )}
    </DeviceRow>
  );
}

/** The till that has typed the code is shown in here too: behind the dialog nobody could confirm it. */
function TillCodeDialog({
  issued,
  onClose,
  children,
}: {
  issued: IssuedCode;
  onClose: () => void;
  children: ReactNode;
}) {
  const { addresses, port, code } = issued;
  return (
    <Modal title={translate('Associer une caisse')} width={520} onClose={onClose}>
      <div className="grid grid-cols-1 gap-3">
        <p>
          {translate(
            "Sur l'autre caisse : Reçus et impression › Caisses du café › « Rejoindre la caisse principale », puis saisissez :",
          )}
        </p>
        {addresses.length === 0 && <NoAddressWarning />}
        <dl className="grid gap-3 rounded-panel bg-counter p-3">
          <Figure label={translate('Adresse')} className="flex flex-wrap gap-x-4">
            {addresses.map((address) => (
              <LeftToRight key={address}>{`${address}:${port}`}</LeftToRight>
            ))}
          </Figure>
          <Figure label={translate('Code')}>
            <PairingCode code={code} />
          </Figure>
        </dl>
        <Note>
          {translate(
            "Le code est valable 5 minutes. La caisse affichera un numéro : vérifiez qu'il est identique ici avant de confirmer.",
          )}
        </Note>
        {children}
      </div>
    </Modal>
  );
}
