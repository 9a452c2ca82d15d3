import { SCREEN_LABEL_MAX } from '@kavru/domain/input-limits';
import { useState } from 'react';
import { useApiData } from '../api/api-data.ts';
import { kitchenScreensApi } from '../api/calls/kitchen-screens-api.ts';
import {
  activeStations,
  type StationsView,
  stationLabelById,
  useStationList,
} from '../cafe-menu/stations.ts';
import { STATION_TICKET_NAMES } from '../kitchen-ticket/kitchen-labels.ts';
import { translate } from '../language/translate.ts';
import { ConfirmDialog } from '../ui/dialogs/confirm-dialog.tsx';
import { FormDialog } from '../ui/dialogs/form-dialog.tsx';
import { CheckList } from '../ui/forms/check-list.tsx';
import { ChoiceButtons } from '../ui/forms/choice-buttons.tsx';
import { Field, Input } from '../ui/forms/fields.tsx';
import { useSubmit } from '../ui/sending/use-submit.ts';
import { PublicNetworkWarning } from './network-notices.tsx';
import type { PairedDevice } from './pairing.ts';
import { PairingDialog, type PairingWay } from './pairing-dialog.tsx';

/** Pairs a kitchen screen, or a display of the orders that are ready. */
export function PairScreenDialog({ onClose }: { onClose: () => void }) {
  const { data: security } = useApiData(kitchenScreensApi.security);
  const { view } = useStationList();
  const [kind, setKind] = useState<'kitchen' | 'ready_display'>('kitchen');
  const [ticked, setTicked] = useState<readonly string[] | null>(null);
  const [name, setName] = useState('');
  const offered = offeredStations(view);
  const stations = ticked ?? (offered.includes('cuisine') ? ['cuisine'] : offered.slice(0, 1));
  const kitchen = kind === 'kitchen';

  const way: PairingWay = {
    issue: () => kitchenScreensApi.issueCode({ kind, stations: kitchen ? stations : [], label: name.trim() }),
    poll: kitchenScreensApi.screens,
    cancel: kitchenScreensApi.cancelCode,
    confirm: kitchenScreensApi.confirm,
    refuse: kitchenScreensApi.refuse,
    instruction: translate(
      "Sur la tablette, scannez le QR code ou ouvrez l'adresse, puis saisissez le code.",
    ),
    waiting: (device) =>
      translate("Écran en attente : {ip} — vérifiez le numéro {n} affiché sur l'écran", device),
    paired: translate('Écran associé'),
    refused: translate('Écran refusé'),
    namesIntruders: true,
  };

  return (
    <PairingDialog
      title={translate('Associer un écran')}
      way={way}
      ready={name.trim() !== '' && (!kitchen || stations.length > 0)}
      notice={security?.networkProfile === 'public' && <PublicNetworkWarning />}
      onClose={onClose}
    >
      <ChoiceButtons
        label={translate("Type d'écran")}
        choices={[
          { value: 'kitchen', label: translate('Écran cuisine') },
          { value: 'ready_display', label: translate('Affichage commandes prêtes') },
        ]}
        value={kind}
        onChange={setKind}
      />
      {/* They keep their place, so that the dialog does not move under the finger that chooses. */}
      <div className={kitchen ? '' : 'invisible'}>
        <StationBoxes values={stations} onChange={setTicked} />
      </div>
      <Field
        label={translate("Nom de l'écran")}
        hint={translate('24 caractères au plus, par exemple « Tablette cuisine ».')}
      >
        <Input
          autoComplete="off"
          maxLength={SCREEN_LABEL_MAX}
          placeholder={translate('Tablette cuisine')}
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
      </Field>
    </PairingDialog>
  );
}

function offeredStations(view: StationsView | null): string[] {
  return view ? activeStations(view).map(({ stationId }) => stationId) : [...STATION_TICKET_NAMES.keys()];
}

function StationBoxes({
  values,
  onChange,
}: {
  values: readonly string[];
  onChange: (stations: string[]) => void;
}) {
  const { view } = useStationList();
  const choices = offeredStations(view).map((value) => ({ value, label: stationLabelById(view, value) }));
  return (
    <CheckList label={translate('Postes affichés')} choices={choices} values={values} onChange={onChange} />
  );
}

interface DeviceDialogProps {
  device: PairedDevice;
  onClose: () => void;
  onChanged: () => void;
}

export function ScreenStationsDialog({ device, onClose, onChanged }: DeviceDialogProps) {
  const { view } = useStationList();
  const [ticked, setTicked] = useState<readonly string[]>(device.stations);
  // The boxes cannot untick a deleted station.
  const stations = view ? ticked.filter((id) => offeredStations(view).includes(id)) : ticked;
  const sending = useSubmit(
    () => kitchenScreensApi.setScreenStations(device.screenId, stations).finally(onChanged),
    { success: translate("Postes de l'écran enregistrés"), onDone: onClose },
  );
  return (
    <FormDialog
      title={translate("Postes de l'écran")}
      ready={stations.length > 0}
      {...sending}
      onClose={onClose}
    >
      <p>
        <bdi className="font-semibold">{device.label}</bdi> —{' '}
        {translate(
          'La tablette affiche les nouveaux postes à sa prochaine mise à jour, sans nouvelle association.',
        )}
      </p>
      <StationBoxes values={stations} onChange={setTicked} />
    </FormDialog>
  );
}

export function RevokeScreenDialog({ device, onClose, onChanged }: DeviceDialogProps) {
  return (
    <ConfirmDialog
      title={translate("Révoquer l'écran ?")}
      action={translate('Révoquer')}
      danger
      success={translate('Écran révoqué')}
      onConfirm={() => kitchenScreensApi.revoke(device.screenId).finally(onChanged)}
      onClose={onClose}
    >
      <bdi className="font-semibold">{device.label}</bdi> —{' '}
      {translate(
        "L'écran ne pourra plus rien afficher ni marquer : associez-le de nouveau pour le réutiliser.",
      )}
    </ConfirmDialog>
  );
}
