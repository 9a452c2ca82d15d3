import type { BrowserStore } from '../../base/storage.ts';

/** Subjects that were given up are never answered: the oldest make room. */
const KEPT_MAX = 10;

/**
 * What was sent and may be booked without anybody having heard of it, one entry for each subject. It outlives the form
 * and the page. A form without a subject has none. `isSound` passes over what another release has stored, or what has
 * become too old.
 */
export function unheardRequests<Key extends string, Entry extends object>(
  store: BrowserStore<Key>,
  key: Key,
  isSound: (entry: Partial<Entry>) => boolean,
) {
  function all(): (Entry & { subject: string })[] {
    const stored = store.readJson(key);
    return Array.isArray(stored) ? stored.filter((entry) => entry && isSound(entry)) : [];
  }

  return {
    all,
    of: (subject: string | undefined): Entry | null =>
      all().find((entry) => entry.subject === subject) ?? null,
    /** Null forgets the subject. */
    keep(subject: string | undefined, entry: Entry | null): void {
      if (subject === undefined) return;
      const others = all().filter((other) => other.subject !== subject);
      const kept = entry ? [...others, { ...entry, subject }] : others;
      store.write(key, JSON.stringify(kept.slice(-KEPT_MAX)));
    },
  };
}
