import { useState, useSyncExternalStore } from 'react';
import { TEXTS } from '../../customer-display/view/display-texts.ts';
import { CustomerDisplayView } from '../../customer-display/view/display-view.tsx';
import { Said } from '../../customer-display/view/two-languages.tsx';
import { KeepAwake } from '../../sounds/keep-awake.tsx';
import type { KdsApiClient } from '../hub/hub-client.ts';
import { createTabletLink } from './tablet-link.ts';

interface CustomerTabletProps {
  api: KdsApiClient;
  /** The till is being looked for on the network. */
  searching: boolean;
  languages: readonly string[];
}

export function CustomerTablet({ api, searching, languages }: CustomerTabletProps) {
  const [link] = useState(() => createTabletLink(api));
  const status = useSyncExternalStore(link.status.watch, link.status.get);
  const words = status === 'off' ? TEXTS.off : TEXTS.offline;
  const second = (['ar', 'en'] as const).find((language) => languages.includes(language));
  const corner = (status !== 'ok' || searching) && (
    <p
      role="status"
      className="absolute end-2 bottom-1 ms-2 rounded-panel bg-signal-warn px-3 text-ink text-sm"
    >
      {words.fr}
      {second && (
        <>
          {' · '}
          <Said words={words} language={second} />
        </>
      )}
    </p>
  );
  return (
    <>
      <CustomerDisplayView
        source={link.source}
        resolveImage={link.resolveImage}
        corner={corner}
        languages={languages}
      />
      <KeepAwake />
    </>
  );
}
