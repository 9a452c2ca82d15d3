import type { Language } from '@kavru/domain/country-packs';
import { plainHelpText } from './help-markup.ts';
import type { AssembledHelpPage } from './help-pages.ts';
import type { TroubleshootingEntry } from './troubleshooting/entry.ts';
import { messageOfCode } from './troubleshooting.ts';

/** Without accents, Arabic vowel marks and capitals, and with one letter for those that people type for each other. */
export function normalizeForSearch(text: string): string {
  return text.normalize('NFD').replace(/\p{M}/gu, '').replaceAll('ة', 'ه').replaceAll('ى', 'ي').toLowerCase();
}

/** No word means no search. */
export function searchWords(query: string): string[] {
  return normalizeForSearch(query).split(/\s+/).filter(Boolean);
}

export function findPages(pages: readonly AssembledHelpPage[], words: string[]): AssembledHelpPage[] {
  return pages.filter(({ title, summary, body }) =>
    holdsAll(`${title} ${summary} ${plainHelpText(body)}`, words),
  );
}

export function findEntries(
  entries: readonly TroubleshootingEntry[],
  language: Language,
  words: string[],
): TroubleshootingEntry[] {
  return entries.filter((entry) => holdsAll(troubleshootingSearchText(entry, language), words));
}

/** With the messages of its codes, so that a cashier can type what the till said. */
function troubleshootingSearchText({ title, fix, codes }: TroubleshootingEntry, language: Language): string {
  return [title[language], fix[language], ...codes, ...codes.map((code) => messageOfCode(code) ?? '')].join(
    ' ',
  );
}

function holdsAll(text: string, words: string[]): boolean {
  const folded = normalizeForSearch(text);
  return words.every((word) => folded.includes(word));
}
