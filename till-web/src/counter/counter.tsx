import { useSession } from '../api/session.ts';
import SellScreen from '../selling/sell-screen.tsx';
import { lazyPage } from '../ui/lazy-page.tsx';

const CafeSellScreen = lazyPage(() => import('./cafe-sell-screen.tsx'));

/** The selling screen, with the café's orders in it where the shop is one. Other shops never load those. */
export function Counter() {
  return useSession().me.cafe.enabled ? <CafeSellScreen /> : <SellScreen />;
}
