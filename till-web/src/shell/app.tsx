import { MINUTE_MS } from '@kavru/domain/time/spans';
import { useCallback, useEffect, useMemo, useState } from 'react';
import { tillApi } from '../api/calls/till-api.ts';
import type { SessionSummary } from '../api/records/session.ts';
import { sessionEvents } from '../api/request.ts';
import { discardTableDraft, tableDraftInfo } from '../cafe/table-draft.ts';
import { applyBrand } from '../format/brand.ts';
import { setSessionLocale } from '../format/locale.ts';
import { translate } from '../language/translate.ts';
import { LoginScreen } from '../staff/login-screen.tsx';
import { usePoll } from '../ui/use-poll.ts';
import { FirstDayProvider } from './first-day.tsx';
import { AppShell } from './frame/app-frame.tsx';
import { useHashRoute } from './hash-route.ts';
import { lazyPart } from './lazy-page.tsx';
import { resolveRoute } from './routes.ts';
import { type Session, SessionContext } from './session.ts';
import { Splash } from './splash.tsx';
import { useWelcome } from './welcome.ts';

const MfaEnrollment = lazyPart(async () => (await import('../staff/second-factor-setup.tsx')).MfaEnrollment);

/** The till: who is signed in decides what is drawn. */
export function App() {
  const { me, setMe, refresh, logout } = useSignedIn();
  useWelcome(me);

  if (me === undefined) return <Splash />;
  if (me === null) return <LoginScreen onLogin={setMe} />;
  if (me.staff.mfaPending) return <MfaEnrollment me={me} onDone={refresh} onCancel={logout} />;
  return <SignedInTill key={me.staff.staffId} me={me} refresh={refresh} logout={logout} />;
}

/** Built anew for each person, so that nobody finds the half-filled form of somebody else. */
function SignedInTill({ me, refresh, logout }: Session) {
  const { entry, route } = resolveRoute(me, useHashRoute());
  const session = useMemo(() => ({ me, refresh, logout }), [me, refresh, logout]);
  const Page = entry.page;
  setSessionLocale(me);
  return (
    <SessionContext value={session}>
      <FirstDayProvider me={me}>
        <AppShell route={route} flush={entry.flush ?? false}>
          <Page />
        </AppShell>
      </FirstDayProvider>
    </SessionContext>
  );
}

/** The person at the till: not known yet (`undefined`), nobody (`null`), or who it is. */
function useSignedIn() {
  const [me, setMe] = useState<SessionSummary | null>();

  const refresh = useCallback(async () => {
    try {
      const answer = await tillApi.me();
      applyBrand(answer);
      setMe(answer);
    } catch {
      setMe(null);
    }
  }, []);

  const logout = useCallback(async () => {
    const table = tableDraftInfo();
    if (table && table.items > 0 && !window.confirm(unsentTableQuestion(table.label))) return;
    discardTableDraft();
    // The till is free for the next person even when the engine does not answer.
    await tillApi.logout().catch(() => {});
    setMe(null);
  }, []);

  useEffect(() => {
    void refresh();
    const signOut = () => setMe(null);
    sessionEvents.addEventListener('expired', signOut);
    sessionEvents.addEventListener('outdated', refresh);
    return () => {
      sessionEvents.removeEventListener('expired', signOut);
      sessionEvents.removeEventListener('outdated', refresh);
    };
  }, [refresh]);

  // A café is open past midnight, and every screen takes "today" from here.
  usePoll(async () => {
    const now = me && (await tillApi.me().catch(() => null));
    if (now && now.businessDate !== me.businessDate) setMe((shown) => (shown === me ? now : shown));
  }, MINUTE_MS);

  return { me, setMe, refresh, logout };
}

function unsentTableQuestion(label: string): string {
  return translate("La table {label} n'a pas été envoyée en cuisine : abandonner ses articles ?", { label });
}
