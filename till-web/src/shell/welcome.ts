import { useEffect } from 'react';
import { setupApi } from '../api/calls/setup-api.ts';
import type { SessionSummary } from '../api/records/session.ts';
import { currentRoute, navigate } from './hash-route.ts';
import { preloadPages } from './routes.ts';
import { onceThisSession } from './storage.ts';

/** What happens once whenever somebody new stands at the till. */
export function useWelcome(me: SessionSummary | null | undefined): void {
  const person = me && !me.staff.mfaPending ? me.staff.staffId : undefined;

  // biome-ignore lint/correctness/useExhaustiveDependencies: a newer summary of the same person is no new arrival.
  useEffect(() => {
    if (!me || person === undefined) return;
    let gone = false;
    // Table service starts on the floor; whoever was sent to another page stays there.
    if (me.restaurant?.enabled && ['', '/'].includes(currentRoute())) navigate('/salle');
    // Drawing the first screen comes before fetching the others.
    const preloading = setTimeout(() => preloadPages(me));
    if (me.staff.role === 'owner') void openSetupWizard(() => gone);
    return () => {
      gone = true;
      clearTimeout(preloading);
    };
  }, [person]);
}

/** A till that was never set up opens its wizard for the owner, once until the window is closed. */
async function openSetupWizard(isGone: () => boolean): Promise<void> {
  const setup = await setupApi.onboarding().catch(() => undefined);
  if (isGone() || !setup?.autoStart || onceThisSession('kavru.onboarding.shown')) return;
  navigate('/demarrage');
}
