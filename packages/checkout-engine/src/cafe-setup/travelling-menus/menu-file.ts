import { sign } from 'node:crypto';
import { canonicalJson } from '@kavru/domain/canonical-json';
import { CLOUD_MENU_LIMITS } from '@kavru/domain/cloud-menu/document';
import { isRecord, type JsonRecord } from '@kavru/domain/json-values';
import { currentOrderPrefix } from '../../cafe/order-numbers.ts';
import { cafeManager } from '../../cafe/pack-switch.ts';
import { type CafeStation, listCafeStations, routingValues } from '../../cafe-menu/stations.ts';
import type { EngineContext, TillRequest } from '../../context-types.ts';
import { deviceAtEpoch } from '../../devices/identity.ts';
import { instantAt } from '../../kitchen/till-action.ts';
import type { Db } from '../../store/db.ts';
import { withTransaction } from '../../store/transaction.ts';
import { isSignedWith, menuKeyFingerprint, menuKeyInTx } from './menu-keys.ts';
import { type TravellingMenu, travellingMenu } from './travelling-menu.ts';

const WITHOUT_STATIONS = 'kavru-cafe-menu/1';
const WITH_STATIONS = 'kavru-cafe-menu/2';

/** The café menu on its way from one till of a shop to another. */
export interface MenuFile {
  format: typeof WITHOUT_STATIONS | typeof WITH_STATIONS;
  tenantId: string;
  exportedAt: string;
  exporter: { prefix: string | null; storeName?: string };
  publicKey: string;
  /** With `stations` only when they are not the two that every café starts with. */
  menu: TravellingMenu & { stations?: Omit<CafeStation, 'implicit'>[] };
  /** Ed25519, in base64, over the canonical JSON of all other members. */
  signature: string;
}

export type MenuFileFault =
  'too_large' | 'shape' | 'format' | 'signature' | 'tenant' | 'invalid' | 'component_missing';

export class CafeMenuFileInvalidError extends Error {
  readonly reason: MenuFileFault;

  constructor(reason: MenuFileFault, detail?: string) {
    super(`café menu file refused (${reason})${detail ? `: ${detail}` : ''}`);
    this.reason = reason;
  }
}

export function refuseFile(reason: MenuFileFault, detail?: string): never {
  throw new CafeMenuFileInvalidError(reason, detail);
}

export interface ExportCafeMenu extends TillRequest {
  storeName?: string | undefined;
  now?: number | undefined;
}

export function exportCafeMenu(ctx: EngineContext, params: ExportCafeMenu): MenuFile {
  const { db } = ctx;
  const { tenantId, deviceId, storeName } = params;
  deviceAtEpoch(db, deviceId, tenantId, params.deviceEpoch);
  const author = cafeManager(ctx, params, 'export the café menu');
  const menu = menuOfFile(db, tenantId);

  return withTransaction(db, () => {
    const { publicKey, privateKey } = menuKeyInTx(db, tenantId);
    const unsigned: Omit<MenuFile, 'signature'> = {
      format: menu.stations ? WITH_STATIONS : WITHOUT_STATIONS,
      tenantId,
      exportedAt: instantAt(params.now),
      exporter: { prefix: currentOrderPrefix(db, tenantId), ...(storeName !== undefined && { storeName }) },
      publicKey,
      menu,
    };
    const counts = { groups: menu.groups.length, combos: menu.combos.length, products: menu.products.length };
    ctx.audit({
      ...author,
      action: 'cafe.menu_exported',
      subjectType: 'cafe_menu',
      subjectId: tenantId,
      detail: { fingerprint: menuKeyFingerprint(publicKey), ...counts },
    });
    return { ...unsigned, signature: sign(null, signedBytes(unsigned), privateKey).toString('base64') };
  });
}

function menuOfFile(db: Db, tenantId: string): MenuFile['menu'] {
  const menu = travellingMenu(db, tenantId);
  // A hidden option may still name a station that an import has archived since.
  const routing = routingValues(db, tenantId);
  for (const option of menu.groups.flatMap((group) => group.options)) {
    if (option.station !== null && !routing.includes(option.station)) option.station = null;
  }
  const stations = listCafeStations(db, tenantId);
  if (stations.every(isUntouched)) return menu;
  return { ...menu, stations: stations.map(({ implicit: _, ...station }) => station) };
}

function isUntouched({ implicit, labelFr, labelAr, fallback, archived }: CafeStation): boolean {
  return implicit && !labelFr && !labelAr && fallback === 'auto' && !archived;
}

function signedBytes(unsigned: object): Buffer {
  return Buffer.from(canonicalJson(unsigned));
}

/** The lists of a received file, whose entries nobody has looked at yet. */
export type ReceivedMenu = Record<keyof TravellingMenu, unknown[]> & { stations?: unknown[] };

export interface VerifiedFile {
  publicKey: string;
  exporter: unknown;
  exportedAt: unknown;
  menu: ReceivedMenu;
}

const FILE_MAX_BYTES = 1024 * 1024;
const MAX_STATIONS = 26;
const LIST_LIMITS = [
  ['groups', CLOUD_MENU_LIMITS.groups],
  ['combos', CLOUD_MENU_LIMITS.combos],
  ['products', CLOUD_MENU_LIMITS.products],
  ['categoryStations', CLOUD_MENU_LIMITS.categories],
] as const;

/**
 * Proves that the file has not changed since the holder of the key inside it signed it. Whether that key is to be
 * trusted is for the manager to say.
 */
export function verifiedFile(received: unknown, tenantId: string): VerifiedFile {
  const { signature, ...unsigned } = parsedFile(received);
  const { format, publicKey, exporter, exportedAt, menu } = unsigned;
  if (format !== WITHOUT_STATIONS && format !== WITH_STATIONS) refuseFile('format');
  if (typeof publicKey !== 'string' || typeof signature !== 'string' || !isRecord(menu)) refuseFile('shape');
  const key = { key: Buffer.from(publicKey, 'base64'), format: 'der', type: 'spki' } as const;
  if (!isSignedWith(key, signedBytes(unsigned), Buffer.from(signature, 'base64'))) refuseFile('signature');
  if (unsigned.tenantId !== tenantId) refuseFile('tenant');

  if (!LIST_LIMITS.every(([name]) => Array.isArray(menu[name]))) refuseFile('shape');
  const lists = menu as ReceivedMenu;
  if (LIST_LIMITS.some(([name, most]) => lists[name].length > most)) refuseFile('too_large');
  const { stations } = menu;
  const fits =
    format === WITH_STATIONS
      ? Array.isArray(stations) && stations.length <= MAX_STATIONS
      : stations === undefined;
  if (!fits) refuseFile('shape');
  return { publicKey, exporter, exportedAt, menu: lists };
}

function parsedFile(received: unknown): JsonRecord {
  const text = typeof received === 'string' ? received : JSON.stringify(received ?? null);
  if (text.length > FILE_MAX_BYTES) refuseFile('too_large');
  let file: unknown;
  try {
    file = JSON.parse(text);
  } catch {
    refuseFile('shape', 'not JSON');
  }
  return isRecord(file) ? file : refuseFile(Array.isArray(file) ? 'format' : 'shape');
}
