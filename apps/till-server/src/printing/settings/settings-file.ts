import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { writePrivateFile } from '@kavru/checkout-engine/store/private-file';
import { type JsonRecord, membersOf } from '@kavru/domain/json-values';

/** The device's own settings stand beside its database, not in it: they stay when the data moves. */
export function settingsPathFor(dbPath: string): string {
  return join(dirname(dbPath), 'settings.json');
}

/** The stored keys. A missing or damaged file reads as an empty one, so that the till always starts. */
export function readSettingsFile(dbPath: string): JsonRecord {
  const path = settingsPathFor(dbPath);
  try {
    const stored: unknown = existsSync(path) ? JSON.parse(readFileSync(path, 'utf8')) : {};
    return membersOf(stored);
  } catch {
    return {};
  }
}

/** Replaces one top-level key whole; the other keys stay. Readers see the old file or the new one. */
export function saveSettingsKey(dbPath: string, key: string, value: unknown): void {
  const settings = { ...readSettingsFile(dbPath), [key]: value };
  writePrivateFile(settingsPathFor(dbPath), JSON.stringify(settings, null, 2));
}
