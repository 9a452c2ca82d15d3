import { useSyncExternalStore } from 'react';
import { CustomerTablet } from './customer-tablet/customer-tablet.tsx';
import { kdsTranslate, useScreenLanguages } from './language/screen-language.ts';
import { PairingScreen } from './pairing/pairing-screen.tsx';
import { KitchenQueueScreen } from './queue/queue-screen.tsx';
import { ReadyBoard } from './ready-board/ready-board.tsx';
import type { ScreenLife } from './screen-life.ts';

/** Shows what the till has made of this tablet. */
export function KdsApp({ life }: { life: ScreenLife }) {
  const { allowed } = useScreenLanguages();
  const { record, me, offered, moving, searching } = useSyncExternalStore(life.state.watch, life.state.get);

  if (moving) {
    return (
      <p role="status" className="grid h-full place-items-center p-6 text-center text-2xl">
        {kdsTranslate('Reconnexion à la caisse…')}
      </p>
    );
  }
  if (offered || record?.status !== 'active') return <PairingScreen life={life} />;

  const shared = { api: life.api, searching };
  switch (record.kind) {
    case 'kitchen':
      return (
        <KitchenQueueScreen
          key={record.screenId}
          {...shared}
          screen={record}
          me={me}
          onPairAgain={life.offerPairing}
        />
      );
    case 'ready_display':
      return <ReadyBoard key={record.screenId} {...shared} onUnpaired={life.unpaired} />;
    case 'customer_display':
      return <CustomerTablet key={record.screenId} {...shared} languages={allowed} />;
  }
}
