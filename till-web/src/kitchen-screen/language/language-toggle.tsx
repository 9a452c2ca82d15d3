/*
 * Draws the button that switches to the next language on offer; it subscribes to nothing itself
 * and relies on the page's root to redraw it.
 */
import { ScreenButton } from '../parts/screen-button.tsx';
import { kdsTranslate, nextLanguage, setLanguage } from './screen-language.ts';

/**
 * The labels are French because kdsTranslate looks texts up by their French wording.
 */
const NAMES = {
  fr: { mark: 'FR', label: 'Afficher en français' },
  ar: { mark: 'ع', label: 'Afficher en arabe' },
  en: { mark: 'EN', label: 'Afficher en anglais' },
};

/** Names the language that a touch leads to. */
export function LanguageToggle() {
  const next = nextLanguage();
  return (
    <ScreenButton
      look="quiet"
      className="w-14"
      aria-label={kdsTranslate(NAMES[next].label)}
      onClick={() => setLanguage(next)}
    >
      {NAMES[next].mark}
    </ScreenButton>
  );
}
