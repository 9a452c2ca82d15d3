/*
 * Lets a manager export the café menu as a file and import such a file on another till. Both
 * routes ask for the café pack first, and the engine judges the file itself.
 */
import type { MenuFile } from '@kavru/checkout-engine/cafe-setup/travelling-menus/menu-file';
import { needsCafePack } from '../cafe/pack-check.ts';
import { badInputAs400 } from '../http/bad-input.ts';
import { judgedByEngine, offUnlessTrue } from '../http/fields.ts';
import { route } from '../http/route.ts';
import type { Till } from '../http/route-context.ts';
import { defaultStationOf } from '../kitchen/kitchen-till.ts';

/** The café menu as a signed file, from one till of the shop to another. */
export const menuFileRoutes = (till: Till) => {
  const { engine, storeName } = till;
  const first = needsCafePack(till);

  return badInputAs400([
    route('GET /api/cafe/menu/export', 'manager', { first }, ({ actor }) => {
      const file = engine.exportCafeMenu({ ...actor, storeName });
      const { prefix } = file.exporter;
      // The name takes the first ten characters of the ISO timestamp, its day, and a dash with the
      // prefix only if there is one.
      return {
        file,
        filename: `kavru-menu-${file.exportedAt.slice(0, 10)}${prefix ? `-${prefix}` : ''}.json`,
      };
    }),

    route(
      'POST /api/cafe/menu/import',
      'manager',
      { first, body: { file: judgedByEngine<string | MenuFile>(), apply: offUnlessTrue } },
      ({ actor, body }) => {
        // The fallback station is that of the importing till, not one named in the file.
        const deviceDefaultStation = defaultStationOf(till);
        return engine.importCafeMenu({ ...actor, ...body, deviceDefaultStation });
      },
    ),
  ]);
};
