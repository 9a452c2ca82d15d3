import type { LedgerEntry } from '../api/records/customers.ts';
import { localStore } from '../shell/storage.ts';

/** An entry that was sent to the carnet, and may stand there without anybody having heard of it. */
export interface UnansweredEntry {
  kind: LedgerEntry['kind'];
  staffId: string;
  /** The ids of the entries that stood there before. */
  entriesBefore: readonly string[];
  sentAt: number;
}

/** Long enough to start the till again. Later, the same amount is the customer paying once more. */
export const UNANSWERED_KEPT_MS = 30 * 60_000;
const KEPT_MAX = 10;

type Kept = UnansweredEntry & { subject: string };

function allKept(): Kept[] {
  const stored = localStore.readJson('kavru.ledger.unanswered');
  if (!Array.isArray(stored)) return [];
  return stored.filter(
    (one: Kept | null) => Array.isArray(one?.entriesBefore) && Date.now() - one.sentAt < UNANSWERED_KEPT_MS,
  );
}

export function unansweredEntry(subject: string): UnansweredEntry | null {
  return allKept().find((one) => one.subject === subject) ?? null;
}

/** It outlives the drawer, the page and the window. */
export function keepUnansweredEntry(subject: string, entry: UnansweredEntry | null): void {
  const kept = allKept().filter((one) => one.subject !== subject);
  if (entry) kept.push({ ...entry, subject });
  localStore.write('kavru.ledger.unanswered', JSON.stringify(kept.slice(-KEPT_MAX)));
}
