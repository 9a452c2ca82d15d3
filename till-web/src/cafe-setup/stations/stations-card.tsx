/*
 * Draws the settings card for the kitchen stations: a fieldset per active station, then the fields
 * that hold for the whole till, saved together by one button. The outer component loads the
 * kitchen settings and the station list; the inner one holds what is typed, in two separate
 * drafts. One draft is the kitchen settings with the stations' printers, sent in a single call;
 * the other collects unsaved station changes, sent station by station. Saving, test pages and the
 * station buttons share one set of card actions, and so its busy state and its refusal text.
 */
import { AUTO_SEND_MINUTES } from '@kavru/domain/input-limits';
import { useEffect, useState } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { cafeApi } from '../../api/calls/cafe-api.ts';
import { tillApi } from '../../api/calls/till-api.ts';
import type { KitchenSettings } from '../../api/records/device.ts';
import { announce } from '../../base/window-events.ts';
import { StationOptions } from '../../cafe-menu/station-choices.tsx';
import {
  activeStations,
  type StationsView,
  stationLabelById,
  useStationList,
} from '../../cafe-menu/stations.ts';
import { translate } from '../../language/translate.ts';
import { Button } from '../../ui/buttons/button.tsx';
import { Field, FormGrid, Select } from '../../ui/forms/fields.tsx';
import { ButtonRow, CardRefusal, SettingCard } from '../../ui/forms/setting-card.tsx';
import { SettingToggle } from '../../ui/forms/setting-toggle.tsx';
import { type Draft, useDraft } from '../../ui/forms/use-draft.ts';
import { WholeNumberField } from '../../ui/forms/whole-number-field.tsx';
import { LoadState } from '../../ui/load-state.tsx';
import { useCardActions } from '../../ui/sending/use-card-actions.ts';
import {
  canBeSaved,
  changedStations,
  draftOf,
  type KitchenForm,
  printerOf,
  type StationDrafts,
  settingsToSend,
  toKitchenForm,
  withDraft,
  withoutOvertaken,
} from './station-drafts.ts';
import { StationFieldset } from './station-form.tsx';
import { DeletedStations, NewStation, StationButtons } from './station-list.tsx';
import { useKitchenRoutes } from './station-route.tsx';

/** The places where orders are prepared, and how each of them gets its tickets. */
export function KitchenStationsCard() {
  const { data: settings, error } = useApiData(tillApi.kitchenSettings);
  const { view: latest, reload } = useStationList();
  // A reading that fails must not take the form away with all that is typed into it.
  const [view, setView] = useState(latest);
  // Set while rendering, so React draws again at once with the new view. The comparison ends the
  // loop, and an undefined `latest` leaves the last good view in place.
  if (latest && latest !== view) setView(latest);

  return (
    <SettingCard
      title={translate('Postes cuisine')}
      sub={translate(
        "Jusqu'à six postes (cuisine, bar, pâtisserie…). Chaque poste a son nom imprimé, sa sortie (imprimante, écran ou aucune) et son repli papier. Un poste sans imprimante affiche ses tickets en rouge sur la caisse.",
      )}
    >
      {settings && view ? (
        <Stations stored={settings} view={view} reload={reload} />
      ) : (
        <LoadState data={undefined} error={error} />
      )}
    </SettingCard>
  );
}

/**
 * Mounted once settings and view are both there, so the draft can start from stored values and the
 * hooks below never see a missing list.
 */
function Stations({
  stored,
  view,
  reload,
}: {
  stored: KitchenSettings;
  view: StationsView;
  reload: () => Promise<void>;
}) {
  const routes = useKitchenRoutes();
  const kitchen = useDraft(() => toKitchenForm(stored));
  const [drafts, setDrafts] = useState<StationDrafts>(new Map());
  // Each new view drops the drafts it has overtaken. The updater form works on the newest drafts,
  // so something typed while the list was loading is not replaced by an older map.
  useEffect(() => setDrafts((typed) => withoutOvertaken(typed, view.stations)), [view]);
  // Tells the rest of the window that stations changed, then hands back the promise of the reload,
  // so whoever awaits it gets the fresh list first.
  const actions = useCardActions(() => {
    announce('kavru:stations-changed');
    return reload();
  });
  const form = kitchen.values;
  const active = activeStations(view);
  // Holds back both saving and test pages, since a test page saves the whole form first.
  const blocked = actions.busy || !canBeSaved(form, drafts, active);

  /** One store after the other: what was saved before a refusal stays saved. */
  async function save(): Promise<void> {
    // The answer goes back into the draft, so the form shows what the till stored. If this call is
    // refused, no station is sent.
    kitchen.change(toKitchenForm(await tillApi.saveKitchenSettings(settingsToSend(form))));
    // Sent in turn, not in parallel: with three changed stations and a refusal at the second, the
    // first is stored and the third is never sent.
    for (const station of changedStations(drafts, active)) await cafeApi.saveStation(station);
  }

  return (
    <>
      {active.map((station) => {
        const { stationId } = station;
        const printer = printerOf(form, stationId);
        // The name comes from the view, not from the draft, so the message uses the name as last
        // read.
        const sent = translate('Page de test envoyée au poste {station}', {
          station: stationLabelById(view, stationId),
        });
        // A printer change is spread over the station's other printer fields and the other
        // stations' printers; without both spreads they would be lost from the draft. The test
        // call takes nothing but the station's id, so the typed settings must be saved before it.
        // The station's id in the action name tells the test buttons apart, and `disabled` follows
        // the spread so that it has the last word.
        return (
          <StationFieldset
            key={stationId}
            station={station}
            view={view}
            routes={routes}
            draft={draftOf(drafts, station)}
            printer={printer}
            onDraft={(changes) => setDrafts(withDraft(drafts, station, changes))}
            onPrinter={(changes) =>
              kitchen.change({ stations: { ...form.stations, [stationId]: { ...printer, ...changes } } })
            }
          >
            <StationButtons stationId={stationId} view={view} actions={actions}>
              <Button
                {...actions.button(
                  `test ${stationId}`,
                  () => save().then(() => tillApi.printerTest(stationId)),
                  sent,
                )}
                disabled={blocked || !printer.host}
              >
                {translate('Imprimer une page de test')}
              </Button>
            </StationButtons>
          </StationFieldset>
        );
      })}
      <NewStation view={view} actions={actions} />
      <DeletedStations view={view} actions={actions} />
      <KitchenFields kitchen={kitchen} />
      {actions.refusal && <CardRefusal>{actions.refusal}</CardRefusal>}
      <ButtonRow>
        <Button
          size="touch"
          variant="primary"
          {...actions.button('save', save, translate('Réglages enregistrés'))}
          disabled={blocked}
        >
          {translate('Enregistrer les postes')}
        </Button>
      </ButtonRow>
    </>
  );
}

/** What holds for all stations of this till. */
function KitchenFields({ kitchen }: { kitchen: Draft<KitchenForm> }) {
  // These fields write to the same draft as the printers. The bell toggle therefore sends nothing
  // by itself: it waits for the card's save button like the rest.
  return (
    <>
      <FormGrid>
        <Field
          label={translate('Poste par défaut')}
          hint={translate("Pour les produits dont ni le produit ni la catégorie n'a de poste.")}
        >
          <Select {...kitchen.text('defaultStation')}>
            <StationOptions current={kitchen.values.defaultStation} />
          </Select>
        </Field>
        <WholeNumberField
          label={translate("Délai d'envoi automatique (minutes)")}
          hint={translate(
            'Au-delà, un ticket non imprimé attend une action : il ne part plus tout seul. De 2 à 120.',
          )}
          bounds={AUTO_SEND_MINUTES}
          {...kitchen.typed('autoSendWindowMin')}
        />
      </FormGrid>
      <SettingToggle
        label={translate("Sonnerie de l'imprimante à chaque ticket cuisine")}
        checked={kitchen.values.beep}
        onChange={(beep) => kitchen.change({ beep })}
      />
    </>
  );
}
