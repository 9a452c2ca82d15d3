/*
 * Sends a manager's requests for the kitchen screens: which route a station has, the codes that
 * pair a screen, the security setting, and the decisions on a single screen. Those decisions name
 * the screen by its `screenId`, which fills the placeholder in the path.
 */
import { tillRequests } from '../request.ts';
import type { Body } from '../routes.ts';

const call = tillRequests({ sessionAware: false, announcing: false });

/** The screens on the shop's network, as a manager sets them up at the till. */
export const kitchenScreensApi = {
  status: () => call('GET /api/kds/status'),
  saveSettings: (patch: Body<'POST /api/kds/settings'>) => call('POST /api/kds/settings', patch),
  // `route` has the type of that one field of the body; the station is given apart and joined to
  // it here.
  setRoute: (station: string, route: Body<'POST /api/kds/routes'>['route']) =>
    call('POST /api/kds/routes', { station, route }),
  issueCode: (screen: Body<'POST /api/kds/pairing-codes'>) => call('POST /api/kds/pairing-codes', screen),
  // Takes no id, because the address itself names the live code.
  cancelCode: () => call('DELETE /api/kds/pairing-codes/live'),
  screens: () => call('GET /api/kds/screens'),
  confirm: (screenId: string) => call('POST /api/kds/screens/:screenId/confirm', { screenId }),
  refuse: (screenId: string) => call('POST /api/kds/screens/:screenId/refuse', { screenId }),
  revoke: (screenId: string) => call('POST /api/kds/screens/:screenId/revoke', { screenId }),
  security: () => call('GET /api/kds/security'),
  setRequireSecure: (requireSecure: boolean) => call('POST /api/kds/security', { requireSecure }),
  setScreenStations: (screenId: string, stations: readonly string[]) =>
    call('POST /api/kds/screens/:screenId/stations', { screenId, stations }),
};
