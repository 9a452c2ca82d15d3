import { kdsTranslate } from '../language/screen-language.ts';

export function SearchingBar() {
  return (
    <p role="status" className="shrink-0 bg-signal-warn px-4 py-1 text-center font-semibold text-ink text-lg">
      {kdsTranslate('Caisse introuvable à son adresse — recherche sur le réseau…')}
    </p>
  );
}
