/*
 * Starts the kit's page: language and brand are set from the address, the language's texts are
 * loaded, and then React draws `Kit` inside the providers for language and toasts.
 */
import './kit.css';
import { BRANDS } from '@kavru/domain/brands';
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { applyBrand } from '../src/base/brand.ts';
import { loadLanguage } from '../src/language/catalogues.ts';
import { LanguageProvider } from '../src/language/language-provider.tsx';
import { applyDeviceLanguages, currentLanguage } from '../src/language/translate.ts';
import { dropStrayTaps } from '../src/ui/taps-and-scans/double-tap.ts';
import { ToastProvider } from '../src/ui/toasts.tsx';
import { Kit } from './kit.tsx';

/** For looking at the kit: `npx vite` in this application's folder, then `/kit/?lang=ar&brand=dunmo`. */
const asked = new URLSearchParams(window.location.search);

applyDeviceLanguages(['fr', 'ar', 'en'], asked.get('lang') ?? 'fr');
// Any other value, or none, gives `BRANDS.kavru`.
applyBrand({ brand: asked.get('brand') === 'dunmo' ? BRANDS.dunmo : BRANDS.kavru });
// Comes after the languages are applied, since it asks for the current one, and is awaited so that
// the first drawing has its texts.
await loadLanguage(currentLanguage());
dropStrayTaps();

createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <LanguageProvider>
      <ToastProvider>
        <Kit />
      </ToastProvider>
    </LanguageProvider>
  </StrictMode>,
);
