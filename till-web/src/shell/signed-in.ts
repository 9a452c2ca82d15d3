import { MINUTE_MS } from '@kavru/domain/time/spans';
import { useCallback, useEffect, useEffectEvent, useState } from 'react';
import { flushSync } from 'react-dom';
import { isUnanswered } from '../api/api-data.ts';
import { tillApi } from '../api/calls/till-api.ts';
import type { SessionSummary } from '../api/records/session.ts';
import { sessionEvents } from '../api/request.ts';
import type { Session } from '../api/session.ts';
import { applyBrand } from '../base/brand.ts';
import { onStoredElsewhere, SESSION_CHANGED, tellOtherWindows } from '../base/other-windows.ts';
import { localStore } from '../base/storage.ts';
import { translate } from '../language/translate.ts';
import { discardTableDraft, tableDraftInfo } from '../selling/cafe/table-draft.ts';
import { usePoll } from '../ui/use-poll.ts';

/** Kept from the wish to sign out until the till has heard of it. */
const ENDING = 'kavru.session.ending';

interface SignedIn extends Pick<Session, 'refresh' | 'logout'> {
  /** The person at the till: not known yet (`undefined`), nobody (`null`), or who it is. */
  me: SessionSummary | null | undefined;
  /** Nobody is signed in, because the last session ended by itself. */
  expired: boolean;
  login: (me: SessionSummary) => void;
}

/** Who is signed in at this window, which shares its session with all others of the browser. */
export function useSignedIn(): SignedIn {
  const [me, setMe] = useState<SessionSummary | null>();
  const [expired, setExpired] = useState(false);
  // The key and codes of a new second factor are shown only once: whoever writes them down is left in peace.
  const isEnrolling = Boolean(me?.staff.mfaPending);

  const refresh = useCallback(async () => {
    const isEnding = localStore.read(ENDING) !== null;
    try {
      if (isEnding) await endSession();
      const answer = await tillApi.me();
      applyBrand(answer);
      setMe(answer);
    } catch (error) {
      // A till that does not answer has signed nobody out.
      setMe((shown) => (!isEnding && isUnanswered(error) && shown) || null);
    }
  }, []);

  const login = useCallback((answer: SessionSummary) => {
    // The till has ended the session before this one by itself.
    localStore.remove(ENDING);
    setMe(answer);
    tellOtherWindows();
  }, []);

  const logout = useCallback(async () => {
    const table = tableDraftInfo();
    if (table && table.items > 0 && !window.confirm(unsentTableQuestion(table.label))) return;
    discardTableDraft();
    // The till is free for the next person even when the engine does not answer.
    await endSession().catch(() => {});
    // At once, or what the page was still asking for would be told that the session has expired.
    flushSync(() => {
      setExpired(false);
      setMe(null);
    });
    tellOtherWindows();
  }, []);

  const onExpired = useEffectEvent(() => {
    // When the application starts there is nobody yet to be told.
    if (me) setExpired(true);
    setMe(null);
  });
  const onChangedElsewhere = useEffectEvent(async () => {
    if (isEnrolling) return;
    await refresh();
    // Where nobody is signed in now, somebody has signed out.
    setExpired(false);
  });

  useEffect(() => {
    void refresh();
    sessionEvents.addEventListener('expired', onExpired);
    sessionEvents.addEventListener('outdated', refresh);
    const stopListening = onStoredElsewhere(SESSION_CHANGED, onChangedElsewhere);
    return () => {
      sessionEvents.removeEventListener('expired', onExpired);
      sessionEvents.removeEventListener('outdated', refresh);
      stopListening();
    };
  }, [refresh]);

  // A café is open past midnight, and every screen takes "today" from here.
  usePoll(async () => {
    const now = me && !isEnrolling && (await tillApi.me().catch(() => null));
    if (!now || (now.businessDate === me.businessDate && now.staff.staffId === me.staff.staffId)) return;
    setMe((shown) => (shown === me ? now : shown));
  }, MINUTE_MS);

  return { me, expired, login, refresh, logout };
}

/** The cookie outlives a page load. Whoever came next could reload, and go on under the name of who had left. */
async function endSession(): Promise<void> {
  localStore.write(ENDING, '1');
  await tillApi.logout();
  localStore.remove(ENDING);
}

function unsentTableQuestion(label: string): string {
  return translate("La table {label} n'a pas été envoyée en cuisine : abandonner ses articles ?", { label });
}
