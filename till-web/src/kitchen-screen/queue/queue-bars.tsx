import { minutesAndSeconds } from '../../format/duration.ts';
import { kdsTranslate } from '../language/screen-language.ts';

export const OFFLINE_BAR_ID = 'till-unreachable';
const BAR = 'shrink-0 px-4 text-center';

export function ConflictBar() {
  return (
    <div role="alert" className={`${BAR} bg-signal-warn py-2 text-ink`}>
      <p className="font-bold text-xl">
        {kdsTranslate('Cet écran est utilisé depuis une autre adresse — nouvel essai automatique')}
      </p>
      <p>{kdsTranslate("Si cela dure, révoquez l'écran sur la caisse et associez-le de nouveau")}</p>
    </div>
  );
}

export function OfflineBar({ silenceMs, onPairAgain }: { silenceMs: number; onPairAgain: () => void }) {
  return (
    <div id={OFFLINE_BAR_ID} role="alert" className={`${BAR} bg-signal-bad pt-2 text-paper`}>
      <p className="numeric font-bold text-xl">
        {kdsTranslate('Caisse injoignable depuis {d} — les nouveaux tickets seront imprimés', {
          d: minutesAndSeconds(silenceMs / 1000),
        })}
      </p>
      <button type="button" className="min-h-11 underline underline-offset-4" onClick={onPairAgain}>
        {kdsTranslate(
          "Si l'adresse de la caisse a changé, ouvrez l'adresse affichée sur la caisse et associez cet écran de nouveau",
        )}
      </button>
    </div>
  );
}
