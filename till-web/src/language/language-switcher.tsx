/*
 * Draws one button for each language on show and marks the current one as pressed. A touch only
 * asks the provider for the change: the pressed mark moves once the texts of that language have
 * loaded, and stays where it is if the load fails.
 */
import type { Language } from '@kavru/domain/country-packs';
import { useLanguage } from './language-provider.tsx';

/** Each language names itself, so that whoever cannot read the current one finds their own. */
const BUTTONS: readonly { lang: Language; label: string }[] = [
  { lang: 'fr', label: 'FR' },
  { lang: 'en', label: 'EN' },
  { lang: 'ar', label: 'العربية' },
];

export function LanguageSwitcher({
  className = '',
  languages,
}: {
  className?: string;
  languages?: readonly Language[];
}) {
  const { lang, setLang, languages: offered } = useLanguage();
  // A list from the caller replaces the shop's, even an empty one, which draws no buttons. Either
  // list only filters: the order on screen is that of `BUTTONS`.
  const shown = languages ?? offered;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset draws a frame and demands a legend.
    <div
      role="group"
      aria-label={shown.includes('ar') ? 'Langue / Language / اللغة' : 'Langue / Language'}
      className={`inline-flex gap-1 rounded-key bg-counter p-1 ${className}`}
    >
      {BUTTONS.filter((button) => shown.includes(button.lang)).map((button) => (
        <button
          key={button.lang}
          type="button"
          lang={button.lang}
          aria-pressed={button.lang === lang}
          onClick={() => setLang(button.lang)}
          className="min-h-11 min-w-11 rounded-key px-3 text-sm text-ink-soft hover:text-ink aria-pressed:bg-paper aria-pressed:font-bold aria-pressed:text-ink aria-pressed:shadow-key"
        >
          {button.label}
        </button>
      ))}
    </div>
  );
}
