import { createContext, useContext } from 'react';

/** How far a new shop is with the steps of its first day. */
export interface FirstDayChecklist {
  /** A text when the checklist is not used on this till. */
  hidden: string | null;
  done: number;
  total: number;
  complete: boolean;
}

export interface FirstDay {
  /** Absent until the first answer; `null` for whoever may not see it, or when no answer could be had. */
  state: FirstDayChecklist | null | undefined;
}

/** Nobody has a checklist until something above the pages provides one. */
export const FirstDayContext = createContext<FirstDay>({ state: null });

export function useFirstDay(): FirstDay {
  return useContext(FirstDayContext);
}

export function isFirstDayActive(state: FirstDay['state']): state is FirstDayChecklist {
  return Boolean(state && state.hidden === null && !state.complete);
}
