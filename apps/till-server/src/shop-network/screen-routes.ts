import type { ScreenKind } from '@kavru/checkout-engine/kitchen/routing/screen-shape';
import type { KitchenRoute } from '@kavru/checkout-engine/kitchen/routing/station-routes';
import { isTextList } from '@kavru/domain/json-values';
import { needsCafePack } from '../cafe/pack-check.ts';
import { badInputAs400, invalidValue } from '../http/bad-input.ts';
import type { Sent } from '../http/declared-fields.ts';
import { judgedByEngine } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { screenManagement } from './screen-management.ts';
import { screenView, securityView } from './screen-views.ts';

const settingFields = {
  enabled: judgedByEngine<boolean | undefined>(),
  port: judgedByEngine<number | undefined>(),
  ackTimeoutS: judgedByEngine<number | undefined>(),
  readyDisplayMin: judgedByEngine<number | undefined>(),
};
const routeFields = { station: judgedByEngine<string>(), route: judgedByEngine<KitchenRoute>() };
const codeFields = {
  kind: judgedByEngine<ScreenKind>(),
  stations: (value: Sent<string[] | undefined>) => (value === undefined ? [] : stationList(value)),
  label: judgedByEngine<string>(),
};

/** Switching the kitchen screens on, sending stations to them, and pairing devices with the till. */
export const kitchenScreenRoutes = (till: Till) => {
  const { engine, shopNetwork } = till;
  const { tenantId } = till.config;
  const first = needsCafePack(till);
  const { issueCode, confirm, refuse, revoke } = screenManagement(till);
  const settings = () => {
    const { enabled, port, ackTimeoutS, readyDisplayMin } = engine.getKdsSetting(tenantId);
    return { enabled, port, ackTimeoutS, readyDisplayMin };
  };

  return badInputAs400([
    route('GET /api/kds/status', 'manager', { first }, () => ({
      status: shopNetwork.status(),
      settings: settings(),
      routes: engine.listKdsStationRoutes(tenantId),
    })),

    route('POST /api/kds/settings', 'manager', { first, body: settingFields }, async ({ actor, body }) => {
      engine.setKdsSetting({ ...actor, ...body });
      return { settings: settings(), status: await shopNetwork.apply() };
    }),

    route('GET /api/kds/security', 'manager', { first }, () => securityView(till)),

    route(
      'POST /api/kds/security',
      'manager',
      { first, body: { requireSecure: flag } },
      ({ actor, body }) => {
        engine.setKdsRequireSecure({ ...actor, ...body });
        return securityView(till);
      },
    ),

    route('POST /api/kds/routes', 'manager', { first, body: routeFields }, ({ actor, body }) => {
      engine.setKdsStationRoute({ ...actor, ...body });
      return { routes: engine.listKdsStationRoutes(tenantId) };
    }),

    route('POST /api/kds/pairing-codes', 'manager', { first, body: codeFields }, ({ actor, body }) =>
      issueCode(actor, body),
    ),

    route('DELETE /api/kds/pairing-codes/live', 'manager', { first }, ({ actor }) =>
      engine.cancelKdsPairingCode(actor),
    ),

    route('GET /api/kds/screens', 'manager', { first }, () => {
      const { screens: paired, code } = engine.listKdsScreens(tenantId);
      return { screens: paired.map((screen) => screenView(till, screen)), code };
    }),

    route(
      'POST /api/kds/screens/:screenId/stations',
      'manager',
      { first, body: { stations: stationList } },
      ({ actor, params, body }) => {
        const screen = engine.setKdsScreenStations({ ...actor, ...params, ...body });
        return { screen: screenView(till, screen) };
      },
    ),

    route('POST /api/kds/screens/:screenId/confirm', 'manager', { first }, ({ actor, params }) => ({
      screen: screenView(till, confirm(actor, params.screenId)),
    })),

    route('POST /api/kds/screens/:screenId/refuse', 'manager', { first }, ({ actor, params }) =>
      refuse(actor, params.screenId),
    ),

    route('POST /api/kds/screens/:screenId/revoke', 'manager', { first }, ({ actor, params }) =>
      revoke(actor, params.screenId),
    ),
  ]);
};

function stationList(value: Sent<string[]>): string[] {
  if (isTextList(value)) return value;
  throw invalidValue('stations must be a list of stations');
}

function flag(value: Sent<boolean>, name: string): boolean {
  if (typeof value === 'boolean') return value;
  throw invalidValue(`${name} must be true or false`);
}
