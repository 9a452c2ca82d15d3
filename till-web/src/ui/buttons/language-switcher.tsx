import type { Language } from '@kavru/domain/country-packs';
import { useLanguage } from '../../language/language-provider.tsx';
import { type Choice, ChoiceButtons } from '../forms/choice-buttons.tsx';

/** Each language names itself, so that whoever cannot read the current one finds their own. */
const NAMES: readonly Choice<Language>[] = [
  { value: 'fr', lang: 'fr', label: 'FR' },
  { value: 'en', lang: 'en', label: 'EN' },
  { value: 'ar', lang: 'ar', label: 'العربية' },
];

export function LanguageSwitcher({
  className = '',
  languages,
}: {
  className?: string;
  languages?: readonly Language[];
}) {
  const { lang, setLang, languages: offered } = useLanguage();
  const shown = languages ?? offered;
  return (
    <ChoiceButtons
      label={shown.includes('ar') ? 'Langue / Language / اللغة' : 'Langue / Language'}
      choices={NAMES.filter(({ value }) => shown.includes(value))}
      value={lang}
      onChange={setLang}
      className={`w-fit text-sm ${className}`}
    />
  );
}
