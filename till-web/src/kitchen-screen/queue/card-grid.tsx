import { IconArrowDown } from '@tabler/icons-react';
import { useId, useLayoutEffect, useRef, useState } from 'react';
import type { KitchenCard } from '../hub/hub-client.ts';
import { kdsTranslate } from '../language/screen-language.ts';
import { ScreenButton } from '../parts/screen-button.tsx';
import { KitchenQueueCard } from './queue-card.tsx';
import type { Queue } from './use-queue.ts';

interface CardGridProps {
  queue: Queue;
  cards: readonly KitchenCard[];
  /** Those that nobody has marked ready for hours: they stand below the others. */
  leftBehind: readonly KitchenCard[];
  /** Something lies over the cards, so that nobody sees them. */
  covered: boolean;
}

/** The cards, oldest first. It tells the feed which of them stand in view. */
export function CardGrid({ queue, cards, leftBehind, covered }: CardGridProps) {
  const frame = useRef<HTMLElement>(null);
  const leftBehindId = useId();
  const [newBelow, setNewBelow] = useState(0);

  function placedCards() {
    const drawn = [...cards, ...leftBehind];
    const view = frame.current!.getBoundingClientRect();
    return [...frame.current!.querySelectorAll('article')].map((element, index) => {
      const card = drawn[index]!;
      const { top, bottom, height } = element.getBoundingClientRect();
      const shown = Math.min(bottom, view.bottom) - Math.max(top, view.top);
      // Half of a long order never fits on a tablet: it is seen when it fills half of the view.
      const inView = shown > 0 && shown >= Math.min(height, view.height) / 2;
      // Also one that peeks in: as long as nobody scrolls, it is not seen and goes to paper.
      const isNews = card.state === 'new' && index < cards.length;
      return { card, element, inView, waitsBelow: isNews && !inView && bottom > view.bottom };
    });
  }

  function measure(): void {
    closeGaps(frame.current!);
    const placed = placedCards();
    queue.feed.show(covered ? null : placed.filter(({ inView }) => inView).map(({ card }) => card));
    setNewBelow(placed.filter(({ waitsBelow }) => waitsBelow).length);
  }

  // After every drawing: any of them may have moved a card.
  useLayoutEffect(() => {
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
        {cards.length === 0 && (
          <p
            className={`grid place-items-center p-4 text-center text-2xl text-on-night-soft ${leftBehind.length > 0 ? 'h-1/2' : 'h-full'}`}
          >
            {kdsTranslate('Aucun ticket en cours')}
          </p>
        )}
        <Cards queue={queue} cards={cards} />
        {leftBehind.length > 0 && (
          <section aria-labelledby={leftBehindId}>
            <h2 id={leftBehindId} className="text-balance px-4 pt-4 font-bold text-on-night-soft text-xl">
              {kdsTranslate('Plus de 4 heures sans « Prêt » ({n})', { n: leftBehind.length })}
            </h2>
            <Cards queue={queue} cards={leftBehind} />
          </section>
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

/** The height of the grid's rows, of which a card takes many. */
const ROW_PX = 4;
const GAP_PX = 12;

/** Moves each card up below a shorter one: what a cook can see need not go to paper. */
function closeGaps(frame: HTMLElement): void {
  const cards = [...frame.querySelectorAll('article')];
  const rows = cards.map((card) => Math.ceil((card.offsetHeight + GAP_PX) / ROW_PX));
  for (const [place, card] of cards.entries()) card.style.gridRowEnd = `span ${rows[place]}`;
}

function Cards({ queue, cards }: Pick<CardGridProps, 'queue' | 'cards'>) {
  return (
    <div className="grid auto-rows-[4px] grid-cols-[repeat(auto-fill,minmax(min(100%,22.5rem),1fr))] items-start gap-x-3 px-3 pt-3 empty:hidden">
      {cards.map((card) => (
        <KitchenQueueCard key={card.key} card={card} queue={queue} />
      ))}
    </div>
  );
}
