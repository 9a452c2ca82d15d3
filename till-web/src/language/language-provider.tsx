import type { Language } from '@kavru/domain/country-packs';
import { createContext, Fragment, type ReactNode, useContext, useMemo, useState } from 'react';
import { loadLanguage } from './catalogues.ts';
import { chooseLanguage, currentLanguage, offeredLanguages, textDirection, translate } from './translate.ts';

export interface LanguageState {
  lang: Language;
  dir: 'ltr' | 'rtl';
  setLang: (language: Language) => void;
  t: typeof translate;
  languages: readonly Language[];
}

const LanguageContext = createContext<LanguageState>({
  lang: currentLanguage(),
  dir: textDirection(),
  setLang: () => {},
  t: translate,
  languages: offeredLanguages(),
});

export function useLanguage(): LanguageState {
  return useContext(LanguageContext);
}

/**
 * Every screen below is built anew when the language changes. So nobody has to listen for the change, and no
 * half-translated form stays open.
 */
export function LanguageProvider({ children }: { children: ReactNode }) {
  const [lang, setShown] = useState(currentLanguage);

  const state = useMemo<LanguageState>(
    () => ({
      lang,
      dir: textDirection(),
      setLang(language) {
        loadLanguage(language).then(
          () => {
            chooseLanguage(language);
            setShown(language);
          },
          // Without its texts the language is not changed; a later touch tries again.
          () => {},
        );
      },
      t: translate,
      languages: offeredLanguages(),
    }),
    [lang],
  );

  return (
    <LanguageContext value={state}>
      <Fragment key={lang}>{children}</Fragment>
    </LanguageContext>
  );
}
