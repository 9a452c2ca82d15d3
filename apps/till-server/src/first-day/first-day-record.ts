import { asText, membersOf, stringOrNull } from '@kavru/domain/json-values';
import { readSettingsFile, saveSettingsKey } from '../printing/settings/settings-file.ts';

/** The little that the checklist of a new shop cannot see for itself. */
export interface FirstDayRecord {
  /** The receipt printer that was last seen to print. */
  printerTest: { host: string; port: number; at: string; staffId: string } | null;
  /** Somebody decided that the shop works without a printer. */
  noPrinter: { at: string; staffId: string; staffName: string | null } | null;
  /** When every step was first done. */
  completedAt: string | null;
}

const KEY = 'firstDay';

/** What cannot be read counts as not recorded. */
export function loadFirstDay(dbPath: string): FirstDayRecord {
  const stored = readSettingsFile(dbPath)[KEY];
  const { printerTest, noPrinter, completedAt } = membersOf(stored);
  return {
    printerTest: printerTestOf(printerTest),
    noPrinter: noPrinterOf(noPrinter),
    completedAt: stringOrNull(completedAt),
  };
}

function printerTestOf(stored: unknown): FirstDayRecord['printerTest'] {
  const { host, port, at, staffId } = membersOf(stored);
  if (typeof host !== 'string' || typeof port !== 'number' || typeof at !== 'string') return null;
  return { host, port, at, staffId: asText(staffId ?? '') };
}

function noPrinterOf(stored: unknown): FirstDayRecord['noPrinter'] {
  const { at, staffId, staffName } = membersOf(stored);
  if (typeof at !== 'string') return null;
  return { at, staffId: asText(staffId ?? ''), staffName: stringOrNull(staffName) };
}

export function recordPrinterTest(
  dbPath: string,
  test: { host: string; port: number; staffId: string },
  now: string,
): void {
  save(dbPath, { printerTest: { ...test, at: now } });
}

/** With nobody, the choice is taken back. */
export function setNoPrinter(
  dbPath: string,
  who: { staffId: string; staffName: string | null } | null,
  now: string,
): void {
  save(dbPath, { noPrinter: who && { ...who, at: now } });
}

export function markFirstDayComplete(dbPath: string, now: string): void {
  save(dbPath, { completedAt: now });
}

function save(dbPath: string, change: Partial<FirstDayRecord>): void {
  saveSettingsKey(dbPath, KEY, { ...loadFirstDay(dbPath), ...change });
}
