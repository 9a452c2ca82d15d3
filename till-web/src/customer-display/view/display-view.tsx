/*
 * Turns a stream of deliveries into the full-screen customer display. The source pushes state and
 * context together, the hook below keeps the last pair, and the state picks the screen: idle and
 * paid by their phase, the basket by having lines at all. The context becomes the look that every
 * nested part reads, so language and currency can change with any delivery.
 */
import './display.css';
import { DEFAULT_CURRENCY } from '@kavru/domain/country-packs';
import { type ReactNode, useEffect, useState } from 'react';
import {
  type DisplayContext,
  type DisplaySource,
  type DisplayState,
  IDLE,
} from '../../api/records/customer-display.ts';
import { useBrand } from '../../base/brand.ts';
import { CustomerDisplayBasket } from './basket-screen.tsx';
import { type DisplayLook, LookContext } from './display-look.ts';
import { secondOf } from './display-texts.ts';
import { CustomerDisplayIdle } from './idle-screen.tsx';
import { CustomerDisplayPaid } from './paid-screen.tsx';

const THANKS_HOLD_MS = 12_000;

interface DisplayViewProps extends Pick<DisplayLook, 'resolveImage'> {
  source: DisplaySource;
  /** Laid over the screen. */
  corner?: ReactNode;
  languages: readonly string[];
}

/** What the customer sees, in the till's second window and on a tablet alike. */
export function CustomerDisplayView({ source, resolveImage, corner, languages }: DisplayViewProps) {
  const delivered = useDelivered(source);
  // Until the first delivery the idle screen stands in with an empty context, so each reader of
  // the context must cope with absent fields.
  const { state, context } = delivered ?? { state: IDLE, context: {} as DisplayContext };
  const { productName } = useBrand();
  useEffect(() => {
    // The old title is put back on leaving, because this view may share its document with other
    // screens.
    const before = document.title;
    document.title = `${productName} — Écran client`;
    return () => {
      document.title = before;
    };
  }, [productName]);

  const look = {
    second: secondOf(context, languages),
    currency: context.currency ?? DEFAULT_CURRENCY,
    resolveImage,
  };
  return (
    <LookContext value={look}>
      <main
        lang="fr"
        dir="ltr"
        className="customer-display fixed inset-0 select-none overflow-hidden bg-night text-on-night"
      >
        {state.phase === 'idle' && <CustomerDisplayIdle context={context} waiting={!delivered} />}
        {'lines' in state && <CustomerDisplayBasket state={state} />}
        {state.phase === 'paid' && <CustomerDisplayPaid state={state} storeName={context.storeName} />}
        {corner}
      </main>
    </LookContext>
  );
}

/** The last delivery. The thanks end by themselves, even while the till still shows the sale. */
function useDelivered(source: DisplaySource) {
  const [delivered, setDelivered] = useState<{ state: DisplayState; context: DisplayContext } | null>(null);
  // The source's return value becomes the effect's cleanup. The source must keep its identity
  // between renders, or each render would subscribe again.
  useEffect(() => source((state, context) => setDelivered({ state, context })), [source]);
  useEffect(() => {
    if (delivered?.state.phase !== 'paid') return;
    // Only the state is replaced, so shop name and language stay on the idle screen. A new
    // delivery clears this timer first: a basket that arrives after 5 seconds is not wiped at 12,
    // and another paid state gets its full time.
    const timer = setTimeout(() => setDelivered({ ...delivered, state: IDLE }), THANKS_HOLD_MS);
    return () => clearTimeout(timer);
  }, [delivered]);
  return delivered;
}
