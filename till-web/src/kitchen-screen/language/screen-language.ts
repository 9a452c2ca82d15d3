/*
 * Holds the languages on offer and the current one in a single watched value, by which texts,
 * locale and direction are chosen. The value starts from localStore; `applyServerLanguages` then
 * fits it to what the shop names, and `setLanguage` records a new choice. Loading the module
 * leaves the document alone until `showLanguageOnDocument` runs.
 */
import type { Language } from '@kavru/domain/country-packs';
import { useSyncExternalStore } from 'react';
import { localStore } from '../../base/storage.ts';
import {
  fillPlaceholders,
  INTL_LOCALES,
  isLanguage,
  SUPPORTED_LANGUAGES,
  type TextValues,
} from '../../language/source-texts.ts';
import { watched } from '../watched.ts';
import { KDS_TEXT_AR } from './texts-ar.ts';
import { KDS_TEXT_EN } from './texts-en.ts';

/**
 * French has no table: its texts are the keys.
 */
const TEXTS: Partial<Record<Language, ReadonlyMap<string, string>>> = {
  ar: new Map(Object.entries(KDS_TEXT_AR)),
  en: new Map(Object.entries(KDS_TEXT_EN)),
};

const languages = watched(
  choice(localStore.read('kavru.kds.langs')?.split(',') ?? [], [localStore.read('kavru.kds.lang')]),
);

/** Of the known languages among `codes`, the first that is wished for. A shop that names none offers all. */
function choice(codes: readonly string[], wishes: readonly (string | null | undefined)[]) {
  const known = codes.filter(isLanguage);
  const allowed: readonly Language[] = known.length > 0 ? known : SUPPORTED_LANGUAGES;
  // Wishes count in their order, then French, then the first allowed: with "ar" and "en" allowed
  // and no wish, the result is "ar".
  const [current = allowed[0]!] = [...wishes, 'fr'].flatMap((wish) =>
    allowed.filter((code) => code === wish),
  );
  return { allowed, current };
}

export const screenLanguage = (): Language => languages.get().current;
export const screenLocale = (): string => INTL_LOCALES[screenLanguage()];
export const screenDirection = (): 'ltr' | 'rtl' => (screenLanguage() === 'ar' ? 'rtl' : 'ltr');

/** The root of the page calls it, and so everything is drawn again in a new language. */
export function useScreenLanguages() {
  return useSyncExternalStore(languages.watch, languages.get);
}

/** What the tables lack, such as a name that the shop typed, stays as it is. */
export function kdsTranslate(key: string, values?: TextValues): string {
  return fillPlaceholders(TEXTS[screenLanguage()]?.get(key) ?? key, values);
}

/**
 * Expects one of the allowed languages and does not test it.
 */
export function setLanguage(current: Language): void {
  localStore.write('kavru.kds.lang', current);
  languages.set({ ...languages.get(), current });
  showLanguageOnDocument();
}

export function nextLanguage(): Language {
  const { allowed, current } = languages.get();
  // Follows the order of SUPPORTED_LANGUAGES, not the shop's, and wraps round: the second of two
  // leads to index (1 + 1) % 2 = 0. A sole language leads to itself.
  const ordered = SUPPORTED_LANGUAGES.filter((code) => allowed.includes(code));
  return ordered[(ordered.indexOf(current) + 1) % ordered.length] ?? current;
}

export function applyServerLanguages(codes: readonly string[] = [], defaultLanguage?: string): void {
  const stored = codes.filter(isLanguage).join(',');
  if (stored !== localStore.read('kavru.kds.langs')) localStore.write('kavru.kds.langs', stored);
  const before = screenLanguage();
  // The present language comes before the shop's default, so a cook's choice lasts while it is
  // allowed. From "en", a shop with "fr" and "ar" and the default "ar" leads to "ar", which is
  // then stored.
  languages.set(choice(codes, [before, defaultLanguage]));
  if (screenLanguage() !== before) setLanguage(screenLanguage());
}

export function showLanguageOnDocument(): void {
  document.documentElement.lang = screenLanguage();
  document.documentElement.dir = screenDirection();
}
