import { lazyPage } from '../shell/lazy-page.tsx';
import { useSession } from '../shell/session.ts';
import SellScreen from './sell-screen.tsx';

const CafeSellScreen = lazyPage(() => import('../cafe/cafe-sell-screen.tsx'));

/** The selling screen, with the café's orders in it where the shop is one. Other shops never load those. */
export function Counter() {
  return useSession().me.cafe.enabled ? <CafeSellScreen /> : <SellScreen />;
}
