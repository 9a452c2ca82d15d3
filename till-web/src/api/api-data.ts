import { type Dispatch, type SetStateAction, useCallback, useEffect, useRef, useState } from 'react';
import { ApiError } from './request.ts';

export interface ApiData<T> {
  /** The latest answer; stays while a newer one is on its way. */
  data: T | undefined;
  error: unknown;
  loading: boolean;
  reload: () => Promise<void>;
  setData: Dispatch<SetStateAction<T | undefined>>;
}

/** The till may be starting again: nobody need press anything once it is back. */
export const ASK_AGAIN_MS = 3000;

const failedLoads = new Set<() => Promise<void>>();

/** Asks again for everything on the screen that could not be had: what stopped one load has stopped its neighbours. */
export async function retryFailedLoads(): Promise<void> {
  await Promise.all([...failedLoads].map((ask) => ask()));
}

export function isUnanswered(error: unknown): boolean {
  return error instanceof ApiError && error.status === 0;
}

/**
 * Loads when first drawn and whenever a dependency changes, and keeps asking while the till does not answer at all.
 * An answer that was overtaken by a newer question is dropped.
 */
export function useApiData<T>(load: () => Promise<T>, dependencies: readonly unknown[] = []): ApiData<T> {
  const [data, setData] = useState<T>();
  const [failure, setFailure] = useState<{ error: unknown }>();
  const [loading, setLoading] = useState(true);
  const latestLoad = useRef(load);
  latestLoad.current = load;
  const latestRun = useRef(0);

  const ask = useCallback(async () => {
    latestRun.current += 1;
    const run = latestRun.current;
    try {
      const answer = await latestLoad.current();
      if (run !== latestRun.current) return;
      setData(answer);
      setFailure(undefined);
    } catch (error) {
      if (run !== latestRun.current) return;
      setFailure({ error });
    }
    setLoading(false);
  }, []);

  const reload = useCallback(() => {
    setLoading(true);
    return ask();
  }, [ask]);

  useEffect(() => {
    void reload();
    return () => {
      // What arrives after the component has gone, or for older dependencies, counts for nothing.
      latestRun.current += 1;
    };
  }, [reload, ...dependencies]);

  // These attempts do not count as loading: the screen stays still until one succeeds.
  useEffect(() => {
    if (!failure || loading) return;
    const timer = isUnanswered(failure.error) ? setTimeout(ask, ASK_AGAIN_MS) : undefined;
    failedLoads.add(ask);
    return () => {
      clearTimeout(timer);
      failedLoads.delete(ask);
    };
  }, [failure, loading, ask]);

  return { data, error: failure?.error, loading, reload, setData };
}
