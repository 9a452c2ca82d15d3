import { STATION_TICKET_NAMES } from '../kitchen-ticket/kitchen-labels.ts';
import { translate } from '../language/translate.ts';
import { activeStations, type StationsView, stationLabelById, useStationList } from './stations.ts';

/** What goes here is prepared without a ticket. */
const NO_STATION = 'none';

export function stationOrNoneLabel(view: StationsView | null, stationId: string): string {
  return stationId === NO_STATION ? translate('Aucun ticket') : stationLabelById(view, stationId);
}

/** The options of a `Select` of stations. The `current` one stays among them after it was archived. */
export function StationOptions({ current }: { current: string | null | undefined }) {
  const { view } = useStationList();
  const offered = view ? activeStations(view).map(({ stationId }) => stationId) : STATION_TICKET_NAMES.keys();
  return [...new Set([...offered, current || NO_STATION, NO_STATION])].map((stationId) => (
    <option key={stationId} value={stationId}>
      {stationOrNoneLabel(view, stationId)}
    </option>
  ));
}
