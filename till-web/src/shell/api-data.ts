import { type Dispatch, type SetStateAction, useCallback, useEffect, useRef, useState } from 'react';

export interface ApiData<T> {
  /** The latest answer; stays while a newer one is on its way. */
  data: T | undefined;
  error: unknown;
  loading: boolean;
  reload: () => Promise<void>;
  setData: Dispatch<SetStateAction<T | undefined>>;
}

/** Loads when first drawn and whenever a dependency changes. An answer that was overtaken by a newer question is dropped. */
export function useApiData<T>(load: () => Promise<T>, dependencies: readonly unknown[] = []): ApiData<T> {
  const [data, setData] = useState<T>();
  const [error, setError] = useState<unknown>();
  const [loading, setLoading] = useState(true);
  const latestLoad = useRef(load);
  latestLoad.current = load;
  const latestRun = useRef(0);

  const reload = useCallback(async () => {
    latestRun.current += 1;
    const run = latestRun.current;
    setLoading(true);
    try {
      const answer = await latestLoad.current();
      if (run !== latestRun.current) return;
      setData(answer);
      setError(undefined);
    } catch (failure) {
      if (run !== latestRun.current) return;
      setError(failure);
    }
    setLoading(false);
  }, []);

  useEffect(() => {
    void reload();
    return () => {
      // What arrives after the component has gone, or for older dependencies, counts for nothing.
      latestRun.current += 1;
    };
  }, [reload, ...dependencies]);

  return { data, error, loading, reload, setData };
}
