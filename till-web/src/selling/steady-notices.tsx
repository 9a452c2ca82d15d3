import { type ReactNode, useEffect, useRef, useState } from 'react';

/** Longer than the pause between two articles that are touched one after the other. */
const HANDS_REST_MS = 1000;
/** In a rush the hands never rest, and the kitchen's trouble must be seen all the same. */
const HOLD_MAX_MS = 5000;

/**
 * Notices above the products come and go by themselves. They get and give back their room only when nobody is touching
 * the screen, or the products would move under the finger and the neighbour be sold.
 */
export function SteadyNotices({ children }: { children: ReactNode }) {
  const notices = useRef<HTMLDivElement>(null);
  const [height, setHeight] = useState(0);

  useEffect(() => {
    let touchedAt = 0;
    let heldSince: number | null = null;
    let timer: ReturnType<typeof setTimeout> | undefined;
    function settle(): void {
      clearTimeout(timer);
      const now = Date.now();
      heldSince ??= now;
      const waitMs = Math.min(touchedAt + HANDS_REST_MS, heldSince + HOLD_MAX_MS) - now;
      if (waitMs > 0) {
        timer = setTimeout(settle, waitMs);
        return;
      }
      heldSince = null;
      setHeight(notices.current?.offsetHeight ?? 0);
    }
    const onTouch = () => {
      touchedAt = Date.now();
    };
    const observer = new ResizeObserver(settle);
    if (notices.current) observer.observe(notices.current);
    window.addEventListener('pointerdown', onTouch, true);
    return () => {
      clearTimeout(timer);
      observer.disconnect();
      window.removeEventListener('pointerdown', onTouch, true);
    };
  }, []);

  return (
    // On a telephone they would leave no product in sight: there they are scrolled.
    <div className="shrink-0 overflow-y-auto max-sm:max-h-[16dvh]" style={{ height }}>
      <div ref={notices} className="flex flex-col">
        {children}
      </div>
    </div>
  );
}
