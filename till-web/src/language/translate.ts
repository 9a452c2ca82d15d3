import type { Language } from '@kavru/domain/country-packs';
import { brandPlaceholders } from '../base/brand.ts';
import { localStore } from '../base/storage.ts';
import { catalogueOf, type HelpPage } from './catalogues.ts';
import {
  fillPlaceholders,
  INTL_LOCALES,
  isLanguage,
  SUPPORTED_LANGUAGES,
  type TextValues,
} from './source-texts.ts';

export { markTranslatable, type TextValues } from './source-texts.ts';

/** "receipt::Reçu": what stands before "::" tells equal French words apart and is never shown. */
const CONTEXT_PREFIX = /^[a-z-]+::/;

let offered: readonly Language[] = SUPPORTED_LANGUAGES;
let current: Language = storedLanguage() ?? 'fr';
showLanguageOnDocument();

export function currentLanguage(): Language {
  return current;
}

/** The languages that this shop offers, never none. */
export function offeredLanguages(): readonly Language[] {
  return offered;
}

/**
 * The text of a French key in the current language, with the values filled in. What a catalogue lacks shows in
 * French. The key is one whole literal: pieces joined together are found by no translator.
 */
export function translate(key: string, values?: TextValues): string {
  const french = key.replace(CONTEXT_PREFIX, '');
  const texts = catalogueOf(current)?.texts;
  return fillPlaceholders(texts?.get(key) ?? texts?.get(french) ?? french, values);
}

/** Like `translate`, for texts that name the product: `{brand}`, `{tillProduct}`, `{supportEmail}`, `{appHost}`. */
export function translateWithBrand(key: string, values?: TextValues): string {
  return translate(key, { ...brandPlaceholders(), ...values });
}

/** A table of labels whose members are in the current language whenever they are read. */
export function translatedTable<K extends string>(
  texts: Readonly<Record<K, string>>,
): Readonly<Record<K, string>> {
  const table = {} as Record<K, string>;
  for (const key of Object.keys(texts) as K[]) {
    Object.defineProperty(table, key, { enumerable: true, get: () => translate(texts[key]) });
  }
  return table;
}

export function textDirection(): 'ltr' | 'rtl' {
  return current === 'ar' ? 'rtl' : 'ltr';
}

/** For the browser's own formatting of dates. Digits stay Latin in Arabic, as Moroccan shops write them. */
export function intlLocale(): string {
  return INTL_LOCALES[current];
}

/** For digits joined by hyphens, such as a date, in the middle of a text: after Arabic words they would turn round. */
export function leftToRight(text: string): string {
  return `\u2066${text}\u2069`;
}

/** For a name or an address in the middle of a text: it reads in the direction of its own script. */
export function ownDirection(text: string): string {
  return `\u2068${text}\u2069`;
}

/** Between a label and what follows it: only French puts a blank before the colon. */
export function colon(): string {
  return current === 'fr' ? ' : ' : ': ';
}

export function capitalizeFirst(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** A fixed heading of a printed document, in both scripts where the shop offers Arabic. */
export function bilingualLabel(french: string, arabic: string): string {
  return offered.includes('ar') ? `${french} / ${arabic}` : french;
}

/** The name of a product, category or the like as the reader's language has it. */
export function localizedName(record: { nameFr?: string | null; nameAr?: string | null }): string {
  return (current === 'ar' && record.nameAr) || record.nameFr || '';
}

export function helpPagesForLanguage(): ReadonlyMap<string, HelpPage> | undefined {
  return catalogueOf(current)?.helpPages;
}

/** Narrows the choice to the shop's languages; the device's own choice holds if the shop offers it. */
export function applyDeviceLanguages(codes: readonly string[], defaultCode: string | undefined): void {
  const kept = codes.filter(isLanguage);
  const first = kept[0];
  if (first === undefined) return;
  offered = kept;
  const stored = storedLanguage();
  const fallback = kept.find((code) => code === defaultCode) ?? first;
  switchTo(stored !== null && kept.includes(stored) ? stored : fallback);
}

/** Keeps a language that somebody chose. Its texts must be loaded already. */
export function chooseLanguage(language: Language): void {
  localStore.write('kavru.lang', language);
  switchTo(language);
}

function switchTo(language: Language): void {
  current = language;
  showLanguageOnDocument();
}

function storedLanguage(): Language | null {
  const stored = localStore.read('kavru.lang');
  return isLanguage(stored) ? stored : null;
}

function showLanguageOnDocument(): void {
  if (typeof document === 'undefined') return;
  document.documentElement.lang = current;
  document.documentElement.dir = textDirection();
}
