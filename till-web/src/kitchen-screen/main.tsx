import './screen.css';
import { createRoot } from 'react-dom/client';
import { localStore } from '../base/storage.ts';
import { dropStrayTaps } from '../ui/taps-and-scans/double-tap.ts';
import { showLanguageOnDocument } from './language/screen-language.ts';
import { KdsApp } from './screen-app.tsx';
import { showScreenBrand } from './screen-brand.ts';
import { createScreenLife } from './screen-life.ts';

showLanguageOnDocument();
showScreenBrand(localStore.read('kavru.brand'));
dropStrayTaps();

const life = createScreenLife();
life.start();
createRoot(document.getElementById('root')!).render(<KdsApp life={life} />);
