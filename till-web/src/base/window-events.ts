/** News for whoever listens anywhere in the application. They carry no data: the listener asks again. */
export type WindowEventName =
  | 'kavru:changed'
  | 'kavru:shortcuts'
  | 'kavru:print-jobs'
  | 'kavru:cafe-menu'
  | 'kavru:cloud-menu'
  | 'kavru:cafe-addition-stale'
  | 'kavru:customer-display-settings'
  | 'kavru:kds-changed'
  | 'kavru:stations-changed';

export function announce(name: WindowEventName): void {
  window.dispatchEvent(new Event(name));
}

/** Listens until the returned function is called, so that an effect can return it as it is. */
export function onAnnounced(name: WindowEventName, listener: () => void): () => void {
  window.addEventListener(name, listener);
  return () => window.removeEventListener(name, listener);
}
