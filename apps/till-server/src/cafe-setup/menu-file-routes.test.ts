/*
 * Moves café menus between tills through the export and import routes and compares what comes out.
 * One till, opened and filled once at the top, supplies the file that the tests share. Tills
 * opened with it as second argument belong to the same shop, and one opened without it is a
 * stranger. An import can be a mere preview or be applied, and both give the same answer.
 */
import type { MenuFile } from '@kavru/checkout-engine/cafe-setup/travelling-menus/menu-file';
import { type CafeShop, openCafeShop } from '@kavru/tests/support/cafe-shop';
import { everyRow } from '@kavru/tests/support/rows';
import { openTill } from '@kavru/tests/support/till';
import { expect, test } from 'vitest';
import { menuFileRoutes } from './menu-file-routes.ts';

async function atTill(shop: CafeShop) {
  const till = await openTill(shop, [menuFileRoutes]);
  const { engine, owner } = shop;
  const ask = async (route: string, body?: object) => (await till.call(owner, route, body)).body;
  return {
    ...shop,
    exported: async (): Promise<MenuFile> => (await ask('GET /api/cafe/menu/export')).file,
    imported: (file: unknown, apply = true) => ask('POST /api/cafe/menu/import', { file, apply }),
    // Without a groupId the engine makes a new group. What it returns can be saved again to rename
    // or deactivate that group.
    group: (nameFr: string, station: string | null = null, minChoices = 1) => {
      const options = [{ nameFr: 'Grand', priceDelta: '4', station }];
      return engine.saveModifierGroup({ ...owner, group: { nameFr, minChoices, maxChoices: 1, options } });
    },
  };
}

/**
 * Shared by all tests below. The first one renames its groups, but file keeps the menu as it was
 * before, and later imports into this till are either refused or previews.
 */
const first = await atTill(openCafeShop());
const grill = first.engine.saveCafeStation({ ...first.owner, labelFr: 'Grill' }).stationId;
const [sizes, milks] = [first.group('Taille', grill), first.group('Lait')];
/**
 * The reverse of the order in which the groups were made, so a menu that lost the order would not
 * compare equal.
 */
const groupIds = [milks.groupId, sizes.groupId];
first.engine.saveCafeProductSettings({ ...first.owner, productId: 'coffee', allergensFr: 'lait', groupIds });
const slots = [{ nameFr: 'Boisson', choices: [{ productId: 'tea', upcharge: '1' }] }];
first.engine.saveCombo({ ...first.owner, combo: { nameFr: 'Matin', price: '25', slots } });
const file = await first.exported();

test('a menu goes from one till to another as the preview says, also when groups swap their names', async () => {
  const second = await atTill(openCafeShop({}, first));
  // Sessions are blanked out, so the comparison covers the other tables only.
  const rows = () => ({ ...everyRow(second.db), staff_session: null });
  const before = rows();
  // Sent as indented text here and as an object below. Both must pass the signature check and give
  // the same answer.
  const preview = await second.imported(JSON.stringify(file, null, 2), false);
  expect(rows()).toEqual(before);
  expect(preview).toMatchObject({ keyKnown: false, groups: { added: 2 }, stations: { added: [grill] } });
  expect(await second.imported(file)).toEqual(preview);
  expect((await second.exported()).menu).toEqual(file.menu);

  // The detour over x means that the two groups never bear the same name, not even between two
  // saves. In the end sizes is called Lait and milks Taille.
  for (const [group, nameFr] of [
    [sizes, 'x'],
    [milks, 'Taille'],
    [sizes, 'Lait'],
  ] as const) {
    first.engine.saveModifierGroup({ ...first.owner, group: { ...group, nameFr } });
  }
  const swapped = await first.exported();
  // Nothing is added or archived, so groups are matched by their id and not by their name.
  expect((await second.imported(swapped)).groups).toEqual({ added: 0, updated: 2, archived: 0 });
  expect((await second.exported()).menu).toEqual(swapped.menu);
});

test('what imports and edits leave behind does not spoil the next export', async () => {
  const second = await atTill(openCafeShop({}, first));
  const station = (labelFr: string) => second.engine.saveCafeStation({ ...second.owner, labelFr }).stationId;
  // Only the second id is kept. The oven is not in the file and gets archived, while the Grill
  // stays.
  const [, oven] = [station('Grill'), station('Four')];
  second.group('Cuisson');
  second.group('Gratin', oven, 0);
  expect(await second.imported(file)).toMatchObject({
    groups: { archived: 2 },
    stations: { archived: [oven] },
  });
  // The file brought this group in, and now it is inactive while coffee still refers to it. The
  // till's own export must be importable all the same.
  second.engine.saveModifierGroup({ ...second.owner, group: { ...milks, active: false } });

  expect(await second.imported(await second.exported())).toMatchObject({ keyKnown: true });
  expect(second.engine.cloudMenuSnapshot(second.tenantId)).not.toBeNull();
});

test('a file that was changed, or belongs to another shop, is refused', async () => {
  const stranger = await atTill(openCafeShop());
  // The first three show that the signature covers the date, any added member and the key itself.
  // The last is one character over 2 ** 20, and is refused for its size before its content
  // matters.
  const refused: [string, unknown][] = [
    ['signature', { ...file, exportedAt: '2020-01-01T00:00:00.000Z' }],
    ['signature', { ...file, added: 1 }],
    ['signature', { ...file, publicKey: 'AAAA' }],
    ['tenant', await stranger.exported()],
    ['format', []],
    ['shape', 'null'],
    ['too_large', ' '.repeat(2 ** 20 + 1)],
  ];
  for (const [reason, sent] of refused) {
    expect(await first.imported(sent)).toMatchObject({ error: 'cafe_menu_file_invalid', reason });
  }
});

test('a formule with a product that the till lacks is refused, unless it is inactive', async () => {
  const baker = await atTill(openCafeShop({ cake: '20' }, first));
  const combo = { nameFr: 'Goûter', price: '9', slots: [{ nameFr: 'A', choices: [{ productId: 'cake' }] }] };
  const saved = baker.engine.saveCombo({ ...baker.owner, combo });
  // Even a preview is refused, since this till has no cake to put in the formule.
  expect((await first.imported(await baker.exported(), false)).reason).toBe('component_missing');
  baker.engine.saveCombo({ ...baker.owner, combo: { ...saved, active: false } });
  // The inactive formule is skipped, and the one to be archived is this till's own Matin, which
  // the baker's file lacks.
  expect((await first.imported(await baker.exported(), false)).combos).toMatchObject({
    skipped: 1,
    archived: 1,
  });
});
