import { newUuid } from './new-uuid.ts';
import { type LocalKey, localStore } from './storage.ts';

// All windows of a browser share the cookie of the session: who signs in or out in one of them has done so in all. A
// window that does not hear of it would go on booking, under a name that it does not show.

export const SESSION_CHANGED = 'kavru.session.changed';

export function tellOtherWindows(): void {
  localStore.write(SESSION_CHANGED, newUuid());
}

/** Browsers tell of a change of storage in every window but the one that made it. */
export function onStoredElsewhere(changed: LocalKey, listener: () => void): () => void {
  const onStorage = ({ key }: StorageEvent) => {
    if (key === changed) listener();
  };
  window.addEventListener('storage', onStorage);
  return () => window.removeEventListener('storage', onStorage);
}
