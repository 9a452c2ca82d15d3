import { translate } from '../language/translate.ts';
import { BrandMark } from '../ui/brand-logo.tsx';

/** Until the till knows who is signed in. */
export function Splash() {
  return (
    <div role="status" className="grid h-full place-content-center justify-items-center gap-4 text-ink-soft">
      <BrandMark className="size-14 animate-pulse" />
      {translate('Chargement…')}
    </div>
  );
}
