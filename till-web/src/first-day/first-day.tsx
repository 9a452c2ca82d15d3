import { createContext, type ReactNode, useCallback, useContext, useEffect, useMemo, useState } from 'react';
import { firstDayApi } from '../api/calls/first-day-api.ts';
import type { FirstDayChecklist } from '../api/records/office.ts';
import type { SessionSummary } from '../api/records/session.ts';
import { sessionHas } from '../api/session.ts';
import { onAnnounced } from '../base/window-events.ts';

export interface FirstDay {
  /** Absent until the first answer; `null` for whoever may not see it, or when no answer could be had. */
  state: FirstDayChecklist | null | undefined;
  reload: () => Promise<void>;
  setState: (checklist: FirstDayChecklist) => void;
}

const NO_CHECKLIST: FirstDay = { state: null, reload: async () => {}, setState: () => {} };
const FirstDayContext = createContext(NO_CHECKLIST);

/** A sale announces several changes: one question follows them all. */
export const SETTLE_MS = 400;

/** Keeps how far a new shop is with its first day, for the menu and the pages. A finished list is left in peace. */
export function FirstDayProvider({ me, children }: { me: SessionSummary; children: ReactNode }) {
  const allowed = sessionHas(me, 'settings.diagnostics');
  const [state, setState] = useState<FirstDay['state']>();
  const watching = allowed && (!state || isFirstDayActive(state));

  const reload = useCallback(
    () => firstDayApi.get().then(setState, () => setState((held) => held ?? null)),
    [],
  );

  useEffect(() => {
    if (allowed) void reload();
  }, [allowed, reload]);

  useEffect(() => {
    if (!watching) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const reloadSoon = () => {
      clearTimeout(timer);
      timer = setTimeout(reload, SETTLE_MS);
    };
    const stopListening = onAnnounced('kavru:changed', reloadSoon);
    window.addEventListener('hashchange', reloadSoon);
    return () => {
      clearTimeout(timer);
      stopListening();
      window.removeEventListener('hashchange', reloadSoon);
    };
  }, [watching, reload]);

  const firstDay = useMemo(
    () => (allowed ? { state, reload, setState } : NO_CHECKLIST),
    [allowed, state, reload],
  );
  return <FirstDayContext value={firstDay}>{children}</FirstDayContext>;
}

export function useFirstDay(): FirstDay {
  return useContext(FirstDayContext);
}

export function isFirstDayActive(state: FirstDay['state']): state is FirstDayChecklist {
  return Boolean(state && state.hidden === null && !state.complete);
}
