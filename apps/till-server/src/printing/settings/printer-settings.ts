import { type CountryPack, countryPack, DEFAULT_COUNTRY } from '@kavru/domain/country-packs';
import { isRecord, isWholeNumber, type JsonRecord, membersOf, stringOrNull } from '@kavru/domain/json-values';
import type { PaperWidth } from '../bytes/text-layout.ts';
import { type HeaderSettings, receiptSellerIds, type SellerIds } from '../documents/store-header.ts';
import { readSettingsFile, saveSettingsKey } from './settings-file.ts';

/** The receipt printer and the receipt header of this device. */
export interface PrinterSettings {
  /** `null`: no receipt printer. */
  host: string | null;
  port: number;
  paperWidth: PaperWidth;
  /** The screen after a sale prints the receipt by itself. */
  autoPrint: boolean;
  openDrawerOnCash: boolean;
  header: HeaderSettings;
}

export const DEFAULT_PRINTER_SETTINGS: PrinterSettings = {
  host: null,
  port: 9100,
  paperWidth: 80,
  autoPrint: false,
  openDrawerOnCash: false,
  header: { address: null, phone: null, ids: { ice: null, if: null }, footer: null },
};

/** An IPv4 address or a host name, or an IPv6 address in square brackets. */
const HOST = /^(?:[A-Za-z0-9.-]+|\[[0-9A-Fa-f:]+\])$/;
const MAX_HOST = 255;
const MAX_ADDRESS = 120;
const MAX_PHONE = 40;
const MAX_FOOTER = 120;
/** Every registration number may be at least this long, whatever the country says. */
const MIN_ID_LIMIT = 30;

/** Read afresh at every use, so that a saved change applies at once. */
export function loadPrinterSettings(dbPath: string): PrinterSettings {
  const printer = readSettingsFile(dbPath).printer;
  const stored = membersOf(printer);
  const header = membersOf(stored.header);
  return {
    ...DEFAULT_PRINTER_SETTINGS,
    ...(stored as Partial<PrinterSettings>),
    header: {
      address: fromEnvironment('KAVRU_STORE_ADDRESS') ?? stringOrNull(header.address),
      phone: fromEnvironment('KAVRU_STORE_PHONE') ?? stringOrNull(header.phone),
      ids: loadedIds(header),
      footer: fromEnvironment('KAVRU_RECEIPT_FOOTER') ?? stringOrNull(header.footer),
    },
  };
}

export function savePrinterSettings(dbPath: string, settings: PrinterSettings): void {
  saveSettingsKey(dbPath, 'printer', settings);
}

/** The settings after a change: absent fields keep their value, others are checked. Nothing is stored. */
export function parsePrinterSettings(
  body: JsonRecord,
  current: PrinterSettings,
  pack?: CountryPack,
): PrinterSettings {
  return {
    host: parseHost(body.host, current.host),
    port: parsePort(body.port, current.port),
    paperWidth: parsePaperWidth(body.paperWidth, current.paperWidth),
    autoPrint: body.autoPrint === undefined ? current.autoPrint : body.autoPrint === true,
    openDrawerOnCash:
      body.openDrawerOnCash === undefined ? current.openDrawerOnCash : body.openDrawerOnCash === true,
    header: isRecord(body.header) ? parseHeader(body.header, current.header, pack) : current.header,
  };
}

function parseHeader(header: JsonRecord, current: HeaderSettings, pack?: CountryPack): HeaderSettings {
  return {
    address: header.address === undefined ? current.address : shortText(header.address, MAX_ADDRESS),
    phone: header.phone === undefined ? current.phone : shortText(header.phone, MAX_PHONE),
    ids: parseHeaderIds(header, current.ids, pack),
    footer: header.footer === undefined ? current.footer : shortText(header.footer, MAX_FOOTER),
  };
}

/** The registration numbers after a change. Their form is not checked: a shop may print what it has. */
function parseHeaderIds(
  header: JsonRecord,
  current: SellerIds,
  pack: CountryPack = countryPack(DEFAULT_COUNTRY),
): SellerIds {
  const limits = new Map(
    receiptSellerIds(pack).map((spec) => [spec.key, Math.max(MIN_ID_LIMIT, spec.maxLength)]),
  );
  const ids = new Map(Object.entries(current));

  if (header.ids !== undefined) {
    if (!isRecord(header.ids)) throw new RangeError('header ids must be an object');
    for (const [key, value] of Object.entries(header.ids)) {
      const limit = limits.get(key);
      if (limit === undefined) continue;
      if (value !== null && typeof value !== 'string') throw new RangeError(`header id ${key} must be text`);
      ids.set(key, shortText(value, limit));
    }
  }
  // Older callers name the two Moroccan numbers on their own.
  if (header.ice !== undefined && limits.has('ice')) ids.set('ice', shortText(header.ice, MIN_ID_LIMIT));
  if (header.taxId !== undefined && limits.has('if')) ids.set('if', shortText(header.taxId, MIN_ID_LIMIT));
  return Object.fromEntries(ids);
}

export function parseHost(value: unknown, current: string | null): string | null {
  const host = value === undefined ? current : value;
  const text = shortText(host, MAX_HOST);
  if ((host !== null && typeof host !== 'string') || (text !== null && !HOST.test(text))) {
    throw new RangeError('printer host must be an IP address or host name');
  }
  return text;
}

export function parsePort(value: unknown, current: number): number {
  const port = toNumber(value === undefined ? current : value);
  if (!isWholeNumber(port, 1, 65535)) throw new RangeError('printer port must be 1-65535');
  return port;
}

export function parsePaperWidth(value: unknown, current: PaperWidth): PaperWidth {
  const width = toNumber(value === undefined ? current : value);
  if (width !== 80 && width !== 58) throw new RangeError('paper width must be 80 or 58');
  return width;
}

function toNumber(value: unknown): number {
  return typeof value === 'number' || typeof value === 'string' ? Number(value) : Number.NaN;
}

/** Whatever was given as trimmed text of at most `limit` characters; nothing left gives `null`. */
function shortText(value: unknown, limit: number): string | null {
  if (value === undefined || value === null) return null;
  const text = typeof value === 'string' ? value : JSON.stringify(value);
  return text.trim().slice(0, limit) || null;
}

function loadedIds(header: JsonRecord): SellerIds {
  const ids = isRecord(header.ids)
    ? new Map(Object.entries(header.ids).map(([key, value]) => [key, stringOrNull(value)]))
    : new Map([
        ['ice', stringOrNull(header.ice)],
        ['if', stringOrNull(header.taxId)],
      ]);
  const ice = fromEnvironment('KAVRU_STORE_ICE');
  const taxId = fromEnvironment('KAVRU_STORE_IF');
  if (ice) ids.set('ice', ice);
  if (taxId) ids.set('if', taxId);
  return Object.fromEntries(ids);
}

function fromEnvironment(name: string): string | undefined {
  return process.env[name] || undefined;
}
