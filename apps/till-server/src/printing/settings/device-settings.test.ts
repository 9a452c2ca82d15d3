import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { CafeStation } from '@kavru/checkout-engine/cafe-menu/stations';
import { countryPack } from '@kavru/domain/country-packs';
import { temporaryFolder } from '@kavru/tests/support/temporary-folder';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  DEFAULT_KITCHEN_SETTINGS,
  loadKitchenSettings,
  newStationSettings,
  parseKitchenSettings,
  saveKitchenSettings,
} from './kitchen-settings.ts';
import {
  DEFAULT_PRINTER_SETTINGS,
  loadPrinterSettings,
  parsePrinterSettings,
  savePrinterSettings,
} from './printer-settings.ts';
import { settingsPathFor } from './settings-file.ts';
import { stationLabelMaps, withEffectiveLabels } from './station-labels.ts';

let dbPath: string;

beforeEach(() => {
  dbPath = join(temporaryFolder(), 'checkout.db');
});
afterEach(() => {
  vi.unstubAllEnvs();
});

const printer = (change: Record<string, unknown>) => parsePrinterSettings(change, DEFAULT_PRINTER_SETTINGS);
const kitchen = (change: unknown) => parseKitchenSettings(change, DEFAULT_KITCHEN_SETTINGS);
const station = (change: unknown) => kitchen({ stations: { bar: change } }).stations.bar;

test('keeps the other settings, for the owner only, when one part is saved', () => {
  const path = settingsPathFor(dbPath);
  writeFileSync(path, '{"firstDay":{"done":true}}', { mode: 0o644 });

  savePrinterSettings(dbPath, printer({ host: ' 192.168.1.50 ', port: '9100', paperWidth: '58' }));
  saveKitchenSettings(dbPath, kitchen({ beep: false }));

  expect(Object.keys(JSON.parse(readFileSync(path, 'utf8')))).toEqual(['firstDay', 'printer', 'kitchen']);
  expect(statSync(path).mode & 0o777).toBe(0o600);
  expect(readdirSync(join(dbPath, '..'))).toEqual(['settings.json']);
  expect(loadPrinterSettings(dbPath)).toMatchObject({ host: '192.168.1.50', port: 9100, paperWidth: 58 });
  expect(loadKitchenSettings(dbPath).beep).toBe(false);
});

test('starts without a settings file and with a damaged one', () => {
  expect(loadPrinterSettings(dbPath)).toEqual(DEFAULT_PRINTER_SETTINGS);
  expect(loadKitchenSettings(dbPath)).toEqual(DEFAULT_KITCHEN_SETTINGS);

  writeFileSync(settingsPathFor(dbPath), '{"printer":{"host"');
  expect(loadPrinterSettings(dbPath)).toEqual(DEFAULT_PRINTER_SETTINGS);
  savePrinterSettings(dbPath, printer({ host: 'caisse' }));
  expect(Object.keys(JSON.parse(readFileSync(settingsPathFor(dbPath), 'utf8')))).toEqual(['printer']);

  writeFileSync(settingsPathFor(dbPath), '{"kitchen":{"beep":false,"autoSendWindowMin":500}}');
  expect(loadKitchenSettings(dbPath)).toEqual(DEFAULT_KITCHEN_SETTINGS);
});

test('prints the registration numbers of the environment, else those of an older file', () => {
  const header = { ice: '1', taxId: '2', address: 'Rue 1', phone: 5 };
  writeFileSync(settingsPathFor(dbPath), JSON.stringify({ printer: { header } }));
  vi.stubEnv('KAVRU_STORE_ICE', '001234567000089');
  vi.stubEnv('KAVRU_STORE_IF', '');

  expect(loadPrinterSettings(dbPath).header).toEqual({
    address: 'Rue 1',
    phone: null,
    ids: { ice: '001234567000089', if: '2' },
    footer: null,
  });
});

test('stores a header in the form in which it prints', () => {
  const header = { address: 'a'.repeat(200), phone: 522, footer: '  ', ids: { ice: ' 1 ', rc: 'x', nif: 4 } };

  expect(printer({ header }).header).toEqual({
    address: 'a'.repeat(120),
    phone: '522',
    ids: { ice: '1', if: null },
    footer: null,
  });
  expect(printer({ header: { ids: { ice: '1' }, ice: '2' } }).header.ids.ice).toBe('2');
  expect(
    parsePrinterSettings({ header: { ids: { ninea: 'N1' } } }, DEFAULT_PRINTER_SETTINGS, countryPack('SN'))
      .header.ids,
  ).toEqual({ ice: null, if: null, ninea: 'N1' });
  expect(printer({ autoPrint: 'true' }).autoPrint).toBe(false);
  expect(printer({ host: '' }).host).toBeNull();
  expect(printer({ host: '[fe80::1]' }).host).toBe('[fe80::1]');
});

const HOST_RULE = 'printer host must be an IP address or host name';

test.each<[string, () => unknown, string]>([
  ['a host name with an underscore', () => printer({ host: 'my_printer' }), HOST_RULE],
  ['a bare IPv6 address', () => printer({ host: 'fe80::1' }), HOST_RULE],
  ['a number as host', () => printer({ host: 5 }), HOST_RULE],
  ['port 0', () => printer({ port: 0 }), 'printer port must be 1-65535'],
  ['port 65536', () => printer({ port: 65536 }), 'printer port must be 1-65535'],
  ['half a port', () => printer({ port: 9100.5 }), 'printer port must be 1-65535'],
  ['76 mm paper', () => printer({ paperWidth: 76 }), 'paper width must be 80 or 58'],
  ['an id that is no text', () => printer({ header: { ids: { ice: 1 } } }), 'header id ice must be text'],
  ['ids in a list', () => printer({ header: { ids: [] } }), 'header ids must be an object'],
  ['kitchen settings in a list', () => kitchen([]), 'kitchen settings must be an object'],
  ['an upper-case station', () => kitchen({ stations: { Cuisine: {} } }), 'unknown station Cuisine'],
  ['a reserved station', () => kitchen({ stations: { receipt: {} } }), 'unknown station receipt'],
  ['a blank label', () => station({ label: '  ' }), 'station label is required'],
  ['a long label', () => station({ label: 'x'.repeat(25) }), 'station label must be at most 24 characters'],
  [
    'the first of several faults',
    () => station({ host: 5, enabled: 1, port: 0 }),
    'printer port must be 1-65535',
  ],
  ['a station that is half on', () => station({ enabled: 1 }), 'enabled must be true or false'],
  ['a beep of 1', () => kitchen({ beep: 1 }), 'beep must be true or false'],
  [
    'an unknown default',
    () => kitchen({ defaultStation: 'all' }),
    'defaultStation must be a station or none',
  ],
  ...[1, 121, 10.5, '10'].map((window): [string, () => unknown, string] => [
    `a window of ${JSON.stringify(window)}`,
    () => kitchen({ autoSendWindowMin: window }),
    'autoSendWindowMin must be a whole number of minutes, 2-120',
  ]),
])('refuses %s', (_name, change, message) => {
  expect(change).toThrow(new RangeError(message));
});

test('adds stations, keeps those that a change does not name, and stops at 24', () => {
  const names = Array.from({ length: 24 }, (_, at) => `poste_${String.fromCharCode(97 + at)}`);
  const many = kitchen({ stations: Object.fromEntries(names.map((name) => [name, {}])) });
  const changed = parseKitchenSettings({ stations: { bar: { label: ' Comptoir ' } } }, many);

  expect(Object.keys(changed.stations)).toEqual(['cuisine', 'bar', ...names]);
  expect(changed.stations.bar).toEqual({ ...newStationSettings('bar'), label: 'Comptoir' });
  expect(() => parseKitchenSettings({ stations: { constructor: {} } }, many)).toThrow('too many stations');
  expect(kitchen({ stations: { constructor: {} } }).stations.constructor).toEqual(
    newStationSettings('constructor'),
  );
});

test('a station with a long id costs no station its printer', () => {
  const id = 'grillades_et_plats_en_sauce';
  saveKitchenSettings(dbPath, kitchen({ stations: { [id]: {}, bar: { host: 'bar', enabled: true } } }));
  expect(loadKitchenSettings(dbPath).stations.bar).toMatchObject({ host: 'bar', enabled: true });
});

test('names a station by its own label, then by the one in the settings, then by its id', () => {
  const base = { labelAr: null, fallback: 'auto', archived: false, implicit: false };
  const stations: CafeStation[] = [
    { ...base, stationId: 'cuisine', labelFr: 'Plats chauds' },
    { ...base, stationId: 'bar', labelFr: null },
    { ...base, stationId: 'constructor', labelFr: null, archived: true },
  ];
  const engine = { listCafeStations: () => stations };
  const settings = kitchen({ stations: { bar: { label: 'Comptoir', enabled: true } } });

  expect(stationLabelMaps(engine, 't', settings)).toEqual({
    fr: { cuisine: 'Plats chauds', bar: 'Comptoir', constructor: 'CONSTRUCTOR' },
    ar: null,
  });
  expect(Object.keys(stationLabelMaps(engine, 't', settings, { activeOnly: true }).fr)).toEqual([
    'cuisine',
    'bar',
  ]);
  expect(withEffectiveLabels(engine, 't', settings).stations).toEqual({
    cuisine: { ...newStationSettings('cuisine'), label: 'Plats chauds' },
    bar: { ...newStationSettings('bar'), label: 'Comptoir', enabled: true },
    constructor: newStationSettings('constructor'),
  });
});
