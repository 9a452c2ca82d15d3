import { useCallback, useEffect, useRef } from 'react';

/** Whether the component is on the screen still. An answer may come when its page has been left. */
export function useIsShown(): () => boolean {
  const shown = useRef(false);
  useEffect(() => {
    shown.current = true;
    return () => {
      shown.current = false;
    };
  }, []);
  return useCallback(() => shown.current, []);
}
