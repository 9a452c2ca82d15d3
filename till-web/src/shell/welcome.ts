import { useEffect, useRef } from 'react';
import { setupApi } from '../api/calls/setup-api.ts';
import type { SessionSummary } from '../api/records/session.ts';
import { currentRoute, navigate } from '../base/hash-route.ts';
import { onceThisSession } from '../base/storage.ts';
import { loadStoredBasket } from '../selling/ticket/use-ticket.ts';
import { preloadParts } from '../ui/lazy-page.tsx';
import { preloadPages } from './routes.ts';

/** What happens once whenever somebody new stands at the till. */
export function useWelcome(me: SessionSummary | null | undefined): void {
  const person = me && !me.staff.mfaPending ? me.staff.staffId : undefined;
  const hasSignedIn = useRef(false);
  useEffect(() => {
    if (me !== null) return;
    hasSignedIn.current = true;
    // Before anybody has a ticket that waits for one, or an update takes them away.
    void preloadParts();
  }, [me]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a newer summary of the same person is no new arrival.
  useEffect(() => {
    if (!me || person === undefined) return;
    let gone = false;
    // Table service starts on the floor. Whoever was sent to another page stays there, and so does a ticket in the
    // making when the page is only loaded again: it may have something to say about a lost answer.
    const goesOn = !hasSignedIn.current && loadStoredBasket().length > 0;
    if (me.restaurant?.enabled && ['', '/'].includes(currentRoute()) && !goesOn) navigate('/salle');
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
