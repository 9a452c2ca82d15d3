import { useMemo } from 'react';
import { type Session, SessionContext } from '../api/session.ts';
import { useHashRoute } from '../base/hash-route.ts';
import { FirstDayProvider } from '../first-day/first-day.tsx';
import { setSessionLocale } from '../format/locale.ts';
import { LoginScreen } from '../staff/login-screen.tsx';
import { lazyPart } from '../ui/lazy-page.tsx';
import { AppShell } from './frame/app-frame.tsx';
import { resolveRoute } from './routes.ts';
import { useSignedIn } from './signed-in.ts';
import { Splash } from './splash.tsx';
import { useWelcome } from './welcome.ts';

const MfaEnrollment = lazyPart(async () => (await import('../staff/second-factor-setup.tsx')).MfaEnrollment);

/** The till: who is signed in decides what is drawn. */
export function App() {
  const { me, expired, login, refresh, logout } = useSignedIn();
  useWelcome(me);

  if (me === undefined) return <Splash />;
  if (me === null) return <LoginScreen onLogin={login} expired={expired} />;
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
