import type { Language } from '@kavru/domain/country-packs';

// What the till and the tablets share of languages. It knows no catalogue, so that a tablet loads none.

/** What stands in place of `{name}` in a text. */
export type TextValues = Readonly<Record<string, string | number | bigint>>;

export const SUPPORTED_LANGUAGES: readonly Language[] = ['fr', 'ar', 'en'];

export const INTL_LOCALES: Record<Language, string> = { fr: 'fr-MA', en: 'en-GB', ar: 'ar-MA-u-nu-latn' };

const PLACEHOLDER = /\{([^{}]+)\}/g;

/**
 * Marks French texts of a table that is built before any language is known; `translate` turns them into the
 * current language when they are drawn. Takes one text, or a whole list or record of them.
 */
export function markTranslatable<
  const T extends string | readonly string[] | Readonly<Record<string, string>>,
>(texts: T): T {
  return texts;
}

export function fillPlaceholders(text: string, values: TextValues | undefined): string {
  if (!values) return text;
  return text.replace(PLACEHOLDER, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : placeholder,
  );
}

export function isLanguage(code: string | null): code is Language {
  return (SUPPORTED_LANGUAGES as readonly (string | null)[]).includes(code);
}
