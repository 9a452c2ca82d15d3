import { type ReactNode, useEffect, useState } from 'react';

const FEED_MS = 1200;

/** Shows its content as paper that comes out of a printer. Any touch or key brings it to rest at once. */
export function PaperFeed({ children }: { children: ReactNode }) {
  const [feeding, setFeeding] = useState(true);

  useEffect(() => {
    if (!feeding) return;
    const rest = () => setFeeding(false);
    const timer = setTimeout(rest, FEED_MS);
    window.addEventListener('pointerdown', rest);
    window.addEventListener('keydown', rest);
    return () => {
      clearTimeout(timer);
      window.removeEventListener('pointerdown', rest);
      window.removeEventListener('keydown', rest);
    };
  }, [feeding]);

  return (
    <div className="paper-feed" data-feeding={feeding || undefined}>
      <div aria-hidden className="mx-auto h-3 max-w-90 rounded-full bg-night" />
      <div className="-mt-1.5 overflow-hidden px-3 pb-6">
        <div
          className="paper-feed-paper mx-auto w-fit max-w-full"
          onAnimationEnd={(event) => {
            if (event.target === event.currentTarget) setFeeding(false);
          }}
        >
          {children}
        </div>
      </div>
    </div>
  );
}
