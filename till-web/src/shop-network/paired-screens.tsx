/*
 * Lists the paired devices other than tills, with what can be done about each. A pending device
 * gets the confirm and refuse buttons, which act at once through the shared actions; an admitted
 * one gets buttons that open a dialog, which is handed `onChanged` to report back. Devices and
 * time come from the parent, and the only state kept here is which dialog is open and for which
 * device.
 */
import { useState } from 'react';
import { kitchenScreensApi } from '../api/calls/kitchen-screens-api.ts';
import { type StationsView, stationLabelById, useStationList } from '../cafe-menu/stations.ts';
import { translate } from '../language/translate.ts';
import { Button } from '../ui/buttons/button.tsx';
import { Note } from '../ui/forms/setting-card.tsx';
import { SubsectionTitle } from '../ui/headers.tsx';
import { Badge } from '../ui/notices.tsx';
import type { CardActions } from '../ui/sending/use-card-actions.ts';
import { LeftToRight } from '../ui/values/left-to-right.tsx';
import { AdmissionButtons, DeviceList, DeviceRow, TrustMark } from './device-row.tsx';
import type { PairedDevice } from './pairing.ts';
import { hasRecentConflict, screenPresence } from './presence.ts';
import { RevokeScreenDialog, ScreenStationsDialog } from './screen-dialogs.tsx';

/** Every paired device but the other tills, which have a card of their own. */
export function PairedScreens({
  devices,
  now,
  actions,
  onChanged,
}: {
  devices: readonly PairedDevice[];
  /**
   * The time the devices were read, not the time of rendering: KitchenScreenCard passes its
   * `readAt`. Presence and recent conflicts are judged against it.
   */
  now: number;
  actions: CardActions;
  onChanged: () => void;
}) {
  // Can be null, in which case the station labels are still asked for, with null as the view.
  const { view } = useStationList();
  // Dialog and device are set together, so one cannot be open with the other's device. The type is
  // that of RevokeScreenDialog, so a further dialog must accept the same props. The device is the
  // one from the click; later readings do not replace it while the dialog is open.
  const [opened, setOpened] = useState<{ Dialog: typeof RevokeScreenDialog; device: PairedDevice } | null>(
    null,
  );
  // Filtered before the check for an empty list: a shop whose one paired device is a till has 0
  // screens here and gets the note that none is paired.
  const screens = devices.filter(({ kind }) => kind !== 'till');

  return (
    <section>
      <SubsectionTitle>{translate('Écrans associés')}</SubsectionTitle>
      {screens.length === 0 && <Note>{translate('Aucun écran associé.')}</Note>}
      <DeviceList label={translate('Écrans associés')}>
        {screens.map((device) => (
          <DeviceRow
            key={device.screenId}
            name={device.label}
            sub={screenKindText(device, view)}
            marks={<ScreenMarks device={device} now={now} />}
          >
            {device.status === 'pending' ? (
              <AdmissionButtons
                device={device}
                api={kitchenScreensApi}
                actions={actions}
                confirmed={translate('Écran associé')}
                refused={translate('Écran refusé')}
              />
            ) : (
              <>
                {device.kind === 'kitchen' && (
                  <Button
                    disabled={actions.busy}
                    onClick={() => setOpened({ Dialog: ScreenStationsDialog, device })}
                  >
                    {translate('Postes')}
                  </Button>
                )}
                <Button
                  variant="danger"
                  disabled={actions.busy}
                  onClick={() => setOpened({ Dialog: RevokeScreenDialog, device })}
                >
                  {translate('Révoquer')}
                </Button>
              </>
            )}
          </DeviceRow>
        ))}
      </DeviceList>
      {opened && (
        <opened.Dialog device={opened.device} onClose={() => setOpened(null)} onChanged={onChanged} />
      )}
    </section>
  );
}

/**
 * Only kitchen screens have their stations named: two stations labelled Bar and Grill read as
 * "Écran cuisine — Bar, Grill". A kind that is neither 'kitchen' nor 'ready_display' is shown as a
 * customer screen, so a new kind needs its own case here.
 */
function screenKindText({ kind, stations }: PairedDevice, view: StationsView | null): string {
  if (kind !== 'kitchen') return translate(kind === 'ready_display' ? 'Commandes prêtes' : 'Écran client');
  return translate('Écran cuisine — {stations}', {
    stations: stations.map((id) => stationLabelById(view, id)).join(', '),
  });
}

function ScreenMarks({ device, now }: { device: PairedDevice; now: number }) {
  const { text, tone } = screenPresence(device, now);
  // A device that still waits is shown with the address it asked from, an admitted one with the
  // address it last used. If that address is missing, nothing is shown in its place.
  const address = device.status === 'pending' ? device.pairIp : device.lastIp;
  return (
    <>
      {/* A screen that is off is no alarm here: its tickets are printed. */}
      <Badge dot tone={tone === 'bad' ? 'neutral' : tone}>
        {text}
      </Badge>
      {address && <LeftToRight>{address}</LeftToRight>}
      <TrustMark device={device} />
      {hasRecentConflict(device, now) && (
        <Badge tone="warn">{translate('Utilisé depuis deux adresses')}</Badge>
      )}
    </>
  );
}
