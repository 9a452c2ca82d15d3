import type { Language } from '@kavru/domain/country-packs';
import { fillBrandPlaceholders } from '../base/brand.ts';
import { translateWithBrand } from '../language/translate.ts';
import { ERROR_MESSAGES } from '../refusals/error-messages.ts';
import { ACCESS_AND_SELLING } from './troubleshooting/access-and-selling.ts';
import { CAFE } from './troubleshooting/cafe.ts';
import type { TroubleshootingEntry } from './troubleshooting/entry.ts';
import { PRODUCTS_AND_DATA } from './troubleshooting/products-and-data.ts';
import { SCREENS_RECIPES_TABLES } from './troubleshooting/screens-recipes-tables.ts';
import { SEVERAL_TILLS } from './troubleshooting/several-tills.ts';

export const TROUBLESHOOTING: readonly TroubleshootingEntry[] = [
  ...ACCESS_AND_SELLING,
  ...PRODUCTS_AND_DATA,
  ...SEVERAL_TILLS,
  ...CAFE,
  ...SCREENS_RECIPES_TABLES,
];

/** The entries in display order, with the brand's names filled in. */
export function assembleTroubleshooting(): TroubleshootingEntry[] {
  return TROUBLESHOOTING.map((entry) => ({
    ...entry,
    title: withBrand(entry.title),
    fix: withBrand(entry.fix),
  }));
}

function withBrand({ fr, en, ar }: Record<Language, string>): Record<Language, string> {
  return { fr: fillBrandPlaceholders(fr), en: fillBrandPlaceholders(en), ar: fillBrandPlaceholders(ar) };
}

/** What the till says for a code, in the current language. */
export function messageOfCode(code: string): string | undefined {
  const french = ERROR_MESSAGES.get(code);
  return french && translateWithBrand(french);
}
