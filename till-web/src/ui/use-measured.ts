import { type RefObject, useEffect, useState } from 'react';

/**
 * Answers a question about an element's layout, such as whether its content fits, and again whenever it is scrolled
 * or it or its content changes size. `measure` is a function of the module, not one made while drawing.
 */
export function useMeasured(
  ref: RefObject<HTMLElement | null>,
  measure: (element: HTMLElement) => boolean,
): boolean {
  const [answer, setAnswer] = useState(false);
  useEffect(() => {
    const element = ref.current;
    if (!element) return;
    const update = () => setAnswer(measure(element));
    const sizes = new ResizeObserver(update);
    const watchSizes = () => {
      sizes.disconnect();
      for (const watched of [element, ...element.children]) sizes.observe(watched);
    };
    const content = new MutationObserver(watchSizes);
    content.observe(element, { childList: true });
    watchSizes();
    element.addEventListener('scroll', update, { passive: true });
    return () => {
      sizes.disconnect();
      content.disconnect();
      element.removeEventListener('scroll', update);
    };
  }, [ref, measure]);
  return answer;
}
