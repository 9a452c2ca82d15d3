export interface Watched<Value> {
  get(): Value;
  set(value: Value): void;
  watch(watcher: () => void): () => void;
}

/** A value that timers and answers read at once, and that a page draws through `useSyncExternalStore`. */
export function watched<Value>(first: Value): Watched<Value> {
  let current = first;
  const watchers = new Set<() => void>();
  return {
    get: () => current,
    set(value) {
      current = value;
      for (const watcher of watchers) watcher();
    },
    watch(watcher) {
      watchers.add(watcher);
      return () => watchers.delete(watcher);
    },
  };
}
