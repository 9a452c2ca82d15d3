import { IconArrowDown } from '@tabler/icons-react';
import { useEffect, useRef, useState } from 'react';
import type { KitchenCard } from '../hub/hub-client.ts';
import { kdsTranslate } from '../language/screen-language.ts';
import { ScreenButton } from '../parts/screen-button.tsx';
import { KitchenQueueCard } from './queue-card.tsx';
import type { Queue } from './use-queue.ts';

interface CardGridProps {
  queue: Queue;
  cards: readonly KitchenCard[];
  /** Something lies over the cards, so that nobody sees them. */
  covered: boolean;
}

/** The cards, oldest first. It tells the feed which of them stand in view. */
export function CardGrid({ queue, cards, covered }: CardGridProps) {
  const frame = useRef<HTMLElement>(null);
  const [newBelow, setNewBelow] = useState(0);

  function placedCards() {
    const view = frame.current!.getBoundingClientRect();
    return [...frame.current!.querySelectorAll('article')].map((element, index) => {
      const card = cards[index]!;
      const { top, bottom, height } = element.getBoundingClientRect();
      const shown = Math.min(bottom, view.bottom) - Math.max(top, view.top);
      // Half of a long order never fits on a tablet: it is seen when it fills half of the view.
      const inView = shown > 0 && shown >= Math.min(height, view.height) / 2;
      // Also one that peeks in: as long as nobody scrolls, it is not seen and goes to paper.
      return { card, element, inView, waitsBelow: card.state === 'new' && !inView && bottom > view.bottom };
    });
  }

  function measure(): void {
    const placed = placedCards();
    queue.feed.show(covered ? null : placed.filter(({ inView }) => inView).map(({ card }) => card));
    setNewBelow(placed.filter(({ waitsBelow }) => waitsBelow).length);
  }

  // After every drawing: any of them may have moved a card.
  useEffect(() => {
    measure();
    window.addEventListener('resize', measure);
    return () => window.removeEventListener('resize', measure);
  });

  function showFirstBelow(): void {
    const calm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    const first = placedCards().find(({ waitsBelow }) => waitsBelow);
    first?.element.scrollIntoView({ block: 'center', behavior: calm ? 'auto' : 'smooth' });
  }

  return (
    <>
      <main
        ref={frame}
        aria-label={kdsTranslate('Tickets en cours')}
        onScroll={measure}
        className="min-h-0 grow overflow-y-auto overscroll-contain"
      >
        {cards.length === 0 ? (
          <p className="grid h-full place-items-center p-4 text-center text-2xl text-on-night-soft">
            {kdsTranslate('Aucun ticket en cours')}
          </p>
        ) : (
          <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,22.5rem),1fr))] items-start gap-3 p-3">
            {cards.map((card) => (
              <KitchenQueueCard key={card.key} card={card} queue={queue} />
            ))}
          </div>
        )}
      </main>
      {newBelow > 0 && (
        <ScreenButton
          look="warn"
          className="fixed inset-x-0 bottom-3 mx-auto w-fit px-6 shadow-dialog outline-4 outline-night"
          onClick={showFirstBelow}
        >
          <IconArrowDown aria-hidden size={24} />
          {kdsTranslate(newBelow === 1 ? '1 nouveau ticket plus bas' : '{n} nouveaux tickets plus bas', {
            n: newBelow,
          })}
        </ScreenButton>
      )}
    </>
  );
}
