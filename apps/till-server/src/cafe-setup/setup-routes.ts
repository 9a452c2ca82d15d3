import { assertLabelFree } from '@kavru/checkout-engine/cafe-setup/station-rules';
import { KDS_ROUTES, type KitchenRoute } from '@kavru/checkout-engine/kitchen/routing/station-routes';
import { needsCafePack } from '../cafe/pack-check.ts';
import { judgedByEngine, oneOf, optional, requiredFlag, textAsSent } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { defaultStationOf } from '../kitchen/kitchen-till.ts';
import { loadKitchenSettings } from '../printing/settings/kitchen-settings.ts';
import { type StationView, stationViews } from '../printing/settings/station-labels.ts';

export interface StationsView {
  /** An archived station has no output. */
  stations: (StationView & { output: KitchenRoute | null })[];
  defaultStation: string;
}

const stationFields = {
  output: optional(oneOf(...KDS_ROUTES)),
  stationId: textAsSent,
  labelFr: judgedByEngine<string>(),
  labelAr: judgedByEngine<string | null | undefined>(),
  fallback: judgedByEngine<string | undefined>(),
};

/** The café's switch, its kitchen stations, and its menu as a whole. */
export const cafeSetupRoutes = (till: Till) => {
  const { engine, config } = till;
  const { tenantId } = config;
  const first = needsCafePack(till);

  return [
    route('GET /api/cafe', 'auth', () => engine.getCafeSetting(tenantId)),

    route('POST /api/cafe', 'manager', { body: { enabled: requiredFlag } }, async ({ actor, body }) => {
      const setting = engine.setCafeSetting({ ...actor, ...body });
      await till.shopNetwork.apply();
      return setting;
    }),

    route('GET /api/cafe/menu', 'auth', () =>
      engine.getCafeMenu({
        tenantId,
        outletId: till.config.outletId,
        businessDate: till.businessDate(),
        defaultStation: defaultStationOf(till),
      }),
    ),

    route('GET /api/cafe/stations', 'auth', () => stationsView(till)),

    route('POST /api/cafe/stations', 'manager', { first, body: stationFields }, ({ actor, body }) => {
      // A station without a label of its own goes by that of its printer, which the engine does not know.
      if (typeof body.labelFr === 'string') {
        assertLabelFree(stationsView(till).stations, body.stationId ?? null, body.labelFr);
      }
      const { stationId } = engine.saveCafeStation({ ...actor, ...body });
      return { saved: stationId, ...stationsView(till) };
    }),

    route('POST /api/cafe/stations/:stationId/archive', 'manager', { first }, ({ actor, params }) => {
      engine.archiveCafeStation({ ...actor, ...params, deviceDefaultStation: defaultStationOf(till) });
      return stationsView(till);
    }),

    route('POST /api/cafe/stations/:stationId/restore', 'manager', { first }, ({ actor, params }) => {
      engine.restoreCafeStation({ ...actor, ...params });
      return stationsView(till);
    }),
  ];
};

function stationsView({ engine, config }: Till): StationsView {
  const kitchen = loadKitchenSettings(config.dbPath);
  const routes = new Map(
    engine.listKdsStationRoutes(config.tenantId).map(({ station, route }) => [station, route]),
  );
  return {
    stations: stationViews(engine, config.tenantId, kitchen).map((view) => ({
      ...view,
      output: routes.get(view.stationId) ?? null,
    })),
    defaultStation: kitchen.defaultStation,
  };
}
