import { useSyncExternalStore } from 'react';

/** The route is what stands after "#" in the address; the page is never reloaded for it. */
export function currentRoute(): string {
  return window.location.hash.slice(1);
}

/** The second window of a till, which customers look at. "/clients" is the page about customers. */
export function isCustomerDisplay(route: string): boolean {
  return /^\/client(?:[/?]|$)/.test(route);
}

export function useHashRoute(): string {
  return useSyncExternalStore(watchHash, currentRoute);
}

export function navigate(path: string): void {
  window.location.hash = path;
}

function watchHash(onChange: () => void): () => void {
  window.addEventListener('hashchange', onChange);
  return () => window.removeEventListener('hashchange', onChange);
}
