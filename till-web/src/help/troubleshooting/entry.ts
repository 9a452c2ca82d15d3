import type { Language } from '@kavru/domain/country-packs';

/** What to do about a group of refusals. Every code that has a message stands in exactly one entry. */
export interface TroubleshootingEntry {
  /** Ends the entry's address, "#/aide/depannage/pin". */
  id: string;
  codes: readonly string[];
  title: Record<Language, string>;
  /** One paragraph. Its bold words are the screens' own, the same ones in each language. */
  fix: Record<Language, string>;
}
