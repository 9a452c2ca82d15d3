import type { CoversPrompt, TableShape } from '@kavru/domain/cafe/table-service';
import {
  badField,
  edited,
  integer,
  judgedByEngine,
  requiredFlag,
  textAsSent,
  textOf,
  whenSent,
} from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { needsRestaurantPack, tablePositions, textElse } from './restaurant-fields.ts';

const SETTING_FIELDS = {
  enabled: whenSent(requiredFlag),
  ownTablesOnly: whenSent(requiredFlag),
  logoutAfterSend: whenSent(requiredFlag),
  coversPrompt: whenSent(textElse<CoversPrompt>('coversPrompt must be required, optional or off')),
  longStayMinutes: whenSent(integer),
};

const AREA_FIELDS = { areaId: textAsSent, nameFr: textOf, nameAr: edited, sortOrder: whenSent(integer) };

const cells = judgedByEngine<number>();
const TABLE_FIELDS = {
  tableId: textAsSent,
  areaId: textOf,
  label: textOf,
  seats: judgedByEngine<number>(),
  shape: judgedByEngine<TableShape>(),
  x: cells,
  y: cells,
  w: cells,
  h: cells,
};

/** The restaurant's settings, its floor plan, and who sits where. Every edit answers with the whole plan. */
export const floorRoutes = (till: Till) => {
  const { engine, config } = till;
  const first = needsRestaurantPack(till);
  const floor = () => engine.listFloor(config.tenantId);

  return [
    route('GET /api/restaurant', 'auth', () => engine.getRestaurantSetting(config.tenantId)),

    route('POST /api/restaurant', 'manager', { body: SETTING_FIELDS }, ({ actor, body }) => {
      if (Object.values(body).every((value) => value === undefined)) throw badField('nothing to save');
      return engine.setRestaurantSetting({ ...actor, ...body });
    }),

    route('GET /api/restaurant/floor', 'auth', floor),

    route('GET /api/restaurant/state', 'auth', { first }, () => engine.floorState(config.tenantId)),

    route('POST /api/restaurant/areas', 'manager', { first, body: AREA_FIELDS }, ({ actor, body }) => ({
      saved: engine.saveArea({ ...actor, ...body }).areaId,
      ...floor(),
    })),

    route('POST /api/restaurant/areas/:areaId/archive', 'manager', { first }, ({ actor, params }) => {
      engine.archiveArea({ ...actor, ...params });
      return floor();
    }),

    route('POST /api/restaurant/tables', 'manager', { first, body: TABLE_FIELDS }, ({ actor, body }) => ({
      saved: engine.saveTable({ ...actor, ...body }).tableId,
      ...floor(),
    })),

    route(
      'POST /api/restaurant/tables/positions',
      'manager',
      { first, body: { positions: tablePositions } },
      ({ actor, body }) => engine.moveTables({ ...actor, ...body }),
    ),

    route('POST /api/restaurant/tables/:tableId/archive', 'manager', { first }, ({ actor, params }) => {
      engine.archiveTable({ ...actor, ...params });
      return floor();
    }),

    route(
      'POST /api/restaurant/categories/:categoryId/course',
      'manager',
      { first, body: { course: integer } },
      ({ actor, params, body }) => {
        engine.setCategoryCourse({ ...actor, ...params, ...body });
        return floor();
      },
    ),
  ];
};
