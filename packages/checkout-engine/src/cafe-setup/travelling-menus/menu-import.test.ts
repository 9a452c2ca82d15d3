import { generateKeyPairSync, sign } from 'node:crypto';
import { canonicalJson } from '@kavru/domain/canonical-json';
import { type CafeShop, openCafeShop } from '@kavru/tests/support/cafe-shop';
import { of } from '@kavru/tests/support/catalogue';
import { insertRow } from '@kavru/tests/support/rows';
import { openCafeTills } from '@kavru/tests/support/shop-network/cafe-tills';
import { expect, test } from 'vitest';
import { planCloudMenu } from './cloud-menu-plan.ts';
import { CafeMenuFileInvalidError, type MenuFile } from './menu-file.ts';

const key = generateKeyPairSync('ed25519');

/** Anybody can sign a file: its key comes with it. */
function withMenu({ signature: _, ...file }: MenuFile, menu: unknown) {
  const publicKey = key.publicKey.export({ type: 'spki', format: 'der' }).toString('base64');
  const unsigned = { ...file, format: 'kavru-cafe-menu/2', publicKey, menu };
  const signature = sign(null, Buffer.from(canonicalJson(unsigned)), key.privateKey);
  return { ...unsigned, signature: signature.toString('base64') };
}

const exported = ({ engine, atTill }: CafeShop) => engine.exportCafeMenu(atTill);
const imported = ({ engine, atTill }: CafeShop, file: unknown, apply = true, deviceDefaultStation?: string) =>
  engine.importCafeMenu({ ...atTill, file, apply, deviceDefaultStation });

/** One of everything that a menu can hold. */
function cafeWithMenu() {
  const shop = openCafeShop();
  const { engine, owner } = shop;
  const station = engine.saveCafeStation({ ...owner, labelFr: 'Grill' }).stationId;
  const options = [{ nameFr: 'Grand', priceDelta: '4', station }];
  const { groupId } = engine.saveModifierGroup({
    ...owner,
    group: { nameFr: 'Taille', minChoices: 0, maxChoices: 1, options },
  });
  engine.saveCafeProductSettings({ ...owner, productId: 'water', station, groupIds: [groupId] });
  const slots = [{ nameFr: 'Boisson', choices: [{ productId: 'tea', upcharge: '1' }] }];
  engine.saveCombo({ ...owner, combo: { nameFr: 'Matin', price: '25', slots } });
  insertRow(shop.db, 'category', { category_id: 'hot', tenant_id: shop.tenantId, name_fr: 'Thés' });
  engine.setCafeCategoryStation({ ...owner, categoryId: 'hot', station: 'bar' });
  return { shop, station, file: exported(shop) };
}

const WRONG_VALUES = [undefined, null, true, 1.5, 1e21, '', '9'.repeat(120), [], [null], { toString: 1 }];

/** The value with one of its members, at any depth, replaced by a wrong one. */
function* spoiled(value: unknown, path = ''): Generator<[where: string, spoiled: unknown]> {
  if (typeof value !== 'object' || value === null) return;
  for (const [name, inner] of Object.entries(value)) {
    const put = (other: unknown) =>
      Array.isArray(value) ? value.with(Number(name), other ?? null) : { ...value, [name]: other };
    for (const wrong of WRONG_VALUES) yield [`${path}.${name} = ${JSON.stringify(wrong)}`, put(wrong)];
    for (const [where, deeper] of spoiled(inner, `${path}.${name}`)) yield [where, put(deeper)];
  }
}

test('a wrong value anywhere in a file is refused by the preview, or leaves a menu that can travel on', () => {
  const { shop, file } = cafeWithMenu();
  const failures: string[] = [];
  for (const [where, menu] of spoiled(file.menu)) {
    let previewed = false;
    try {
      imported(shop, withMenu(file, menu), false);
      previewed = true;
      imported(shop, withMenu(file, menu));
      imported(shop, exported(shop), false);
      imported(shop, file);
    } catch (error) {
      if (previewed || !(error instanceof CafeMenuFileInvalidError)) failures.push(`${where}: ${error}`);
    }
  }
  expect(failures).toEqual([]);
});

test('the station of a category holds on a till that has another id for it', () => {
  const { shop, file } = cafeWithMenu();
  const other = openCafeShop({}, shop);
  expect(imported(other, file, false).categories).toEqual({ set: 0, skipped: ['hot'] });
  insertRow(other.db, 'category', { category_id: 'teas', tenant_id: other.tenantId, name_fr: 'thés' });
  expect(imported(other, file).categories).toEqual({ set: 1, skipped: [] });
  expect(exported(other).menu.categoryStations).toMatchObject([{ categoryId: 'teas', station: 'bar' }]);
});

test('a station that the file drops is kept while the kitchen works with it', () => {
  const { shop, station, file } = cafeWithMenu();
  const { engine, atTill } = shop;
  const [cuisine, bar] = file.menu.stations!;
  const bare = { groups: [], combos: [], products: [], categoryStations: [] };
  const preview = (stations: unknown[], byDefault?: string) =>
    imported(shop, withMenu(file, { ...bare, stations }), false, byDefault).stations;
  expect(preview([cuisine, bar])).toMatchObject({ archived: [station], kept: [] });
  expect(preview([cuisine, bar], station)).toMatchObject({ archived: [], kept: [station] });
  expect(() => preview([])).toThrow('the file leaves 0 active stations (1 to 6)');
  expect(() => preview([{ ...cuisine, fallback: 'bar' }])).toThrow('station cuisine: fallback "bar"');
  expect(() => preview([{ ...cuisine, labelFr: 'grill' }], station)).toThrow('two active stations named');

  engine.setKdsSetting({ ...atTill, enabled: true });
  const { code } = engine.issueKdsPairingCode({
    ...atTill,
    kind: 'kitchen',
    stations: ['bar'],
    label: 'Bar',
  });
  const { screenId } = engine.pairKdsScreen({ ...atTill, code });
  engine.confirmKdsScreen({ ...atTill, screenId, addresses: [] });
  const show = (...stations: string[]) => engine.setKdsScreenStations({ ...atTill, screenId, stations });
  show('bar', station);
  expect(preview([cuisine])).toMatchObject({ archived: ['bar'], kept: [station] });
  show('bar');
  shop.send([of('water', '1')]);
  expect(preview([cuisine])).toMatchObject({ archived: [], kept: ['bar', station] });

  show('cuisine', 'bar');
  expect(imported(shop, withMenu(file, { ...bare, stations: [cuisine] })).stations?.archived).toEqual([
    'bar',
  ]);
  expect(engine.listKdsScreens(shop.tenantId).screens[0]?.stations).toEqual(['cuisine']);
});

test('the rows of another business are never written: a file is refused, the cloud’s menu goes without them', () => {
  const { shop, file } = cafeWithMenu();
  const { db, tenantId } = shop;
  const [group, combo] = [file.menu.groups[0]!, file.menu.combos[0]!];
  const preview = (menu: object) => () => imported(shop, withMenu(file, { ...file.menu, ...menu }), false);
  expect(preview({ groups: [{ ...group, groupId: 'new' }], products: [] })).toThrow(
    'belongs to another group',
  );
  db.exec("PRAGMA foreign_keys = OFF; UPDATE combo SET tenant_id = 'other'");
  expect(preview({})).toThrow(`formule id ${combo.comboId}`);
  db.exec("UPDATE modifier_group SET tenant_id = 'other'");
  expect(preview({})).toThrow(`group id ${group.groupId}`);

  const categoryStations = [{ categoryName: ' THÉS ', station: 'cuisine' }];
  const { plan, summary } = planCloudMenu(db, tenantId, { ...file.menu, categoryStations });
  expect(summary.foreignIds).toBe(2);
  expect(plan.menu).toMatchObject({
    groups: [],
    combos: [],
    products: file.menu.products.map(({ productId }) => ({ productId, groupIds: [] })),
    categoryStations: [{ categoryId: 'hot', station: 'cuisine' }],
  });
});

test('a secondary till tells its hub’s files from all others, once it has heard the hub’s key', () => {
  const { hub, terrace, bar, settle } = openCafeTills();
  const files = [hub, terrace, bar].map(exported);
  const originsAt = (till: CafeShop) =>
    files.map((file) => imported(till, file, false)).map(({ keyKnown, notHubKey }) => [keyKnown, notHubKey]);
  expect(originsAt(terrace)[0]).toEqual([false, true]);
  settle();
  expect(originsAt(terrace)).toEqual([
    [true, false],
    [true, true],
    [false, true],
  ]);
  expect(originsAt(hub)[1]).toEqual([false, false]);
});
