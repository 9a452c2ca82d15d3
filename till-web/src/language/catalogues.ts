import type { Language } from '@kavru/domain/country-packs';

export type TranslatedLanguage = Exclude<Language, 'fr'>;

export interface HelpPage {
  title: string;
  summary: string;
  body: string;
}

/** What the chunk of one language brings. */
export interface LanguageCatalogue {
  texts: ReadonlyMap<string, string>;
  helpPages: ReadonlyMap<string, HelpPage>;
}

const LOADERS: Record<TranslatedLanguage, () => Promise<LanguageCatalogue>> = {
  en: () => import('./english/catalogue.ts'),
  ar: () => import('./arabic/catalogue.ts'),
};

const loaded = new Map<Language, LanguageCatalogue>();
const loads = new Map<Language, Promise<void>>();

/** The texts of a language; none for French, which is the source, and none before they are loaded. */
export function catalogueOf(language: Language): LanguageCatalogue | undefined {
  return loaded.get(language);
}

/** Fetches a language at most once for each page load. A failed load is forgotten, so the next call tries again. */
export function loadTranslations(language: TranslatedLanguage): Promise<void> {
  const running = loads.get(language);
  if (running) return running;
  const load = LOADERS[language]().then(
    (catalogue) => {
      loaded.set(language, catalogue);
    },
    (error: unknown) => {
      loads.delete(language);
      throw error;
    },
  );
  loads.set(language, load);
  return load;
}

/** Completes when the language can be shown. */
export function loadLanguage(language: Language): Promise<void> {
  return language === 'fr' ? Promise.resolve() : loadTranslations(language);
}
