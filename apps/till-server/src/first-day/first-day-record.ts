import { isRecord } from '@kavru/domain/json-values';
import { readSettingsFile, saveSettingsKey } from '../printing/settings/settings-file.ts';

const KEY = 'firstDay';

/** Remembers which receipt printer was last seen to print, for the checklist of a new shop. */
export function recordPrinterTest(
  dbPath: string,
  test: { host: string; port: number; staffId: string },
  now: string,
): void {
  const record = readSettingsFile(dbPath)[KEY];
  saveSettingsKey(dbPath, KEY, { ...(isRecord(record) ? record : {}), printerTest: { ...test, at: now } });
}
