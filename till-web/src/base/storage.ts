/** What outlives a page load on this device. */
export type LocalKey =
  | 'kavru.lang'
  | 'kavru.brand'
  | 'kavru.session.changed'
  | 'kavru.session.ending'
  | 'kavru.kds.lang'
  | 'kavru.kds.langs'
  | 'kavru.kds.chime'
  | 'kavru.kds.tab'
  | 'kavru.kds.readySound'
  | 'kavru.customer-display.settings.v1'
  | 'kavru.till.kitchenSound'
  | 'kavru.cafe.depletion.dismissed'
  | 'kavru.recettes.tab'
  | 'kavru.recettes.count.draft'
  | 'kavru.salle.zone'
  | 'kavru.salle.parts'
  | 'kavru.entries.unanswered'
  | 'kavru.cafeReports.tab';

/** What outlives a page load until the window is closed. */
export type SessionKey =
  | 'kavru.chunk.reloaded'
  | 'kavru.onboarding.shown'
  | 'kavru.cart.v1'
  | 'kavru.cart.draft.v1'
  | 'kavru.cart.id.v1'
  | 'kavru.requests.unanswered'
  | 'kavru.cafe.request.v1'
  | 'kavru.cafe.order.v1';

export interface BrowserStore<Key extends string> {
  /** The stored text; `null` when there is none or the browser refuses. */
  read(key: Key): string | null;
  /** Whether the text is really kept. */
  write(key: Key, value: string): boolean;
  remove(key: Key): void;
  /** The stored text read as JSON; `null` also for what is none. */
  readJson(key: Key): unknown;
}

/** A browser may deny storage altogether, even by throwing when it is only named: the till works without it. */
function browserStore<Key extends string>(area: () => Storage): BrowserStore<Key> {
  function read(key: Key): string | null {
    try {
      return area().getItem(key);
    } catch {
      return null;
    }
  }
  return {
    read,
    readJson(key) {
      try {
        return JSON.parse(read(key) ?? 'null');
      } catch {
        return null;
      }
    },
    write(key, value) {
      try {
        area().setItem(key, value);
        return true;
      } catch {
        return false;
      }
    },
    remove(key) {
      try {
        area().removeItem(key);
      } catch {
        // Nothing was kept, so there is nothing to remove.
      }
    },
  };
}

export const localStore = browserStore<LocalKey>(() => window.localStorage);
export const sessionStore = browserStore<SessionKey>(() => window.sessionStorage);

/** Leaves the selling screen nothing to go on with: neither lines, nor the parked basket that they came from. */
export function forgetStoredTicket(): void {
  for (const key of ['kavru.cart.v1', 'kavru.cart.draft.v1', 'kavru.cart.id.v1'] as const)
    sessionStore.remove(key);
}

/**
 * False the first time a key is asked for in this browser session, true afterwards. Where nothing can be
 * remembered the answer is true: whoever reloads the page once must not reload it for ever.
 */
export function onceThisSession(key: SessionKey): boolean {
  if (sessionStore.read(key) === '1') return true;
  return !sessionStore.write(key, '1');
}
