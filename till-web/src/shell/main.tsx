import '../ui/theme.css';
import { createRoot } from 'react-dom/client';
import { tillApi } from '../api/calls/till-api.ts';
import { applyBrand, showBrandOnDocument } from '../base/brand.ts';
import { currentRoute, isCustomerDisplay } from '../base/hash-route.ts';
import { loadLanguage } from '../language/catalogues.ts';
import { LanguageProvider } from '../language/language-provider.tsx';
import { applyDeviceLanguages, currentLanguage, translate } from '../language/translate.ts';
import { dropStrayTaps } from '../ui/taps-and-scans/double-tap.ts';
import { watchScanner } from '../ui/taps-and-scans/scanner.ts';
import { ToastProvider } from '../ui/toasts.tsx';
import { App } from './app.tsx';

const root = createRoot(document.getElementById('root')!);

if (isCustomerDisplay(currentRoute())) void startCustomerDisplay();
else void startTill();

async function startTill(): Promise<void> {
  showBrandOnDocument();
  dropStrayTaps();
  watchScanner();
  await tillApi
    .device()
    .then((device) => applyDeviceLanguages(device.languages, device.defaultLanguage))
    .catch(() => {});
  // Without its texts the till starts in French words.
  await loadLanguage(currentLanguage()).catch(() => {});
  root.render(
    <LanguageProvider>
      <ToastProvider>
        <App />
      </ToastProvider>
    </LanguageProvider>,
  );
}

/** The second window of a till, which customers look at. */
async function startCustomerDisplay(): Promise<void> {
  showBrandOnDocument(translate('Écran client'));
  const [languages, display] = await Promise.all([
    tillApi.device().then(
      (device) => {
        if (device.brand) applyBrand(device);
        return device.languages;
      },
      () => undefined,
    ),
    import('../customer-display/customer-display.tsx'),
  ]);
  const CustomerDisplay = display.default;
  root.render(<CustomerDisplay {...(languages && { languages })} />);
}
