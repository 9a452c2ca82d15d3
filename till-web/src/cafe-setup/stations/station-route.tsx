import { useEffect } from 'react';
import { useApiData } from '../../api/api-data.ts';
import { kitchenScreensApi } from '../../api/calls/kitchen-screens-api.ts';
import type { Station } from '../../api/records/cafe.ts';
import { onAnnounced } from '../../base/window-events.ts';
import { markTranslatable, translate } from '../../language/translate.ts';
import { errorMessage } from '../../refusals/error-text.ts';
import { ChoiceButtons } from '../../ui/forms/choice-buttons.tsx';
import { Note } from '../../ui/forms/setting-card.tsx';
import { Alert } from '../../ui/notices.tsx';
import { useCardActions } from '../../ui/sending/use-card-actions.ts';
import { useToast } from '../../ui/toasts.tsx';

const ROUTE_LABELS = markTranslatable({
  printer: 'Imprimante',
  screen: 'Écran',
  both: 'Écran + imprimante',
  none: 'Aucune (caisse)',
});

type Route = keyof typeof ROUTE_LABELS;

export interface KitchenRoutes {
  offered: readonly Route[];
  routeOf: (station: Station) => Route;
  /** Whether a confirmed kitchen screen shows the station. */
  isShown: (stationId: string) => boolean;
  save: (stationId: string, route: Route) => Promise<void>;
}

/** Where each station's tickets go. Whoever may not look at the screens is offered paper or nothing. */
export function useKitchenRoutes(): KitchenRoutes {
  const { data, reload } = useApiData(() =>
    Promise.all([kitchenScreensApi.status(), kitchenScreensApi.screens()]).then(
      ([{ settings, routes }, { screens }]) => ({ settings, routes, screens }),
      () => null,
    ),
  );
  useEffect(() => onAnnounced('kavru:kds-changed', reload), [reload]);
  useEffect(() => onAnnounced('kavru:stations-changed', reload), [reload]);
  return {
    offered: data?.settings.enabled ? ['printer', 'screen', 'both', 'none'] : ['printer', 'none'],
    routeOf: ({ stationId, output }) =>
      data?.routes.find(({ station }) => station === stationId)?.route ?? output ?? 'printer',
    isShown: (stationId) =>
      data?.screens.some(
        ({ kind, status, stations }) =>
          kind === 'kitchen' && status === 'active' && stations.includes(stationId),
      ) ?? false,
    save: (stationId, route) => kitchenScreensApi.setRoute(stationId, route).then(reload),
  };
}

/** Unlike the rest of a station's settings, this choice is saved at once. */
export function StationRouteSelector({
  station,
  name,
  routes,
}: {
  station: Station;
  name: string;
  routes: KitchenRoutes;
}) {
  const toast = useToast();
  const { busy, run } = useCardActions();
  const route = routes.routeOf(station);

  function choose(chosen: Route): void {
    if (busy || chosen === route) return;
    void run('route', () =>
      routes.save(station.stationId, chosen).catch((error: unknown) => toast(errorMessage(error), 'bad')),
    );
  }

  return (
    <div className="grid gap-1">
      <p className="font-semibold text-sm">{translate('kitchen::Envoi')}</p>
      <ChoiceButtons
        label={translate('Envoi — {station}', { station: name })}
        className="flex-wrap *:px-2"
        choices={routes.offered.map((value) => ({ value, label: translate(ROUTE_LABELS[value]) }))}
        value={route}
        onChange={choose}
      />
      {route === 'screen' && !routes.isShown(station.stationId) && (
        <Alert tone="warn">{translate('Aucun écran associé : les tickets seront imprimés')}</Alert>
      )}
      {route === 'none' && (
        <Note>
          {translate(
            "Pas de papier ni d'écran : les tickets restent dans « Commandes › Cuisine » de la caisse (Reçu / Prêt).",
          )}
        </Note>
      )}
    </div>
  );
}
