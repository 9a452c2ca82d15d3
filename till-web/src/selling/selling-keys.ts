import { type RefObject, useEffect, useEffectEvent, useRef, useState } from 'react';
import { translate } from '../language/translate.ts';
import { isDialogOpen } from '../ui/dialogs/dialog-stack.ts';
import { isTouchOnlyDevice } from '../ui/forms/quiet-input.tsx';
import { undoStrayScan } from '../ui/taps-and-scans/scanner.ts';
import { useToast } from '../ui/toasts.tsx';

/** After a dialog or screen has gone, the focus is free a moment later. */
const FOCUS_DELAY_MS = 50;

export interface KeyActions {
  pay: () => void;
  /** Adds a character to the search text. */
  capture: (character: string) => void;
  /** Sells the article with this code. */
  scan: (code: string) => void;
}

/**
 * The keys of the selling screen. A scanner is a keyboard too: its code must arrive whatever was touched last. On a
 * tablet the focus stays free and characters are led into the search field; elsewhere that field keeps the focus. The
 * answer gives it back there.
 */
export function useSellingKeys(
  searchField: RefObject<HTMLInputElement | null>,
  { pay, capture, scan }: KeyActions,
): () => void {
  const toast = useToast();
  const [touchOnly] = useState(isTouchOnlyDevice);
  // A scan does not wait for the focus to come back.
  const focusIsComing = useRef(false);

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (event.key === 'F2' || (event.key === '/' && !isTextField(event.target))) {
      event.preventDefault();
      searchField.current?.focus();
    } else if (
      (touchOnly || focusIsComing.current || isNowhere(event.target)) &&
      searchField.current &&
      shouldCaptureKey(event)
    ) {
      event.preventDefault();
      capture(event.key);
      searchField.current.focus();
    } else if (event.key === 'F9' && !isDialogOpen()) {
      event.preventDefault();
      pay();
    } else sellStrayScan(event);
  });

  /** The scanner has beeped, but wrote into a name or a choice. What lies over the ticket lets no article through. */
  function sellStrayScan(event: KeyboardEvent): void {
    const isCovered = isDialogOpen();
    // The screen after a sale hands its scans on itself.
    if (!isCovered && !searchField.current) return;
    const code = undoStrayScan(event);
    if (code === undefined) return;
    if (isCovered) {
      toast(translate("Un article n'est pas encore sur le ticket : vérifiez-le d'abord."), 'bad');
    } else {
      (event.target as HTMLElement).blur();
      scan(code);
    }
  }

  useEffect(() => {
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, []);

  useEffect(() => {
    if (touchOnly) return;
    searchField.current?.focus();
    // A clicked tile that kept the focus would lose the next scan, and be pressed again by its Enter.
    const keepFocus = ({ detail, target }: MouseEvent) => {
      const isByPointer = detail > 0 && target instanceof Element && target.closest('main button') !== null;
      if (!isByPointer || isDialogOpen()) return;
      searchField.current?.focus();
      searchField.current?.select();
    };
    window.addEventListener('click', keepFocus, true);
    return () => window.removeEventListener('click', keepFocus, true);
  }, [touchOnly, searchField]);

  return () => {
    if (touchOnly) return;
    const before = searchField.current?.value;
    focusIsComing.current = true;
    setTimeout(() => {
      focusIsComing.current = false;
      const field = searchField.current;
      // Selected, the first digits of a scan that has begun meanwhile would give way to the rest.
      if (document.activeElement === field && field?.value !== before) return;
      field?.focus();
      field?.select();
    }, FOCUS_DELAY_MS);
  };
}

/** A field that was left with Enter gives the focus to nothing, and the menu gives it to the page. */
function isNowhere(target: EventTarget | null): boolean {
  return target instanceof Element && target.matches('body, main');
}

function isTextField(target: EventTarget | null): boolean {
  return target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement;
}

/** These mean something else: to search, to press the focused button, to show the shortcuts. */
const OTHER_KEYS: ReadonlySet<string> = new Set(['/', ' ', '?']);

/** Whether a character belongs into the search field although something else has the focus. */
export function shouldCaptureKey(event: KeyboardEvent): boolean {
  const { key, target } = event;
  if (key.length !== 1 || OTHER_KEYS.has(key)) return false;
  if (event.isComposing || event.ctrlKey || event.metaKey || event.altKey || isDialogOpen()) return false;
  const editable =
    isTextField(target) ||
    target instanceof HTMLSelectElement ||
    (target instanceof HTMLElement && target.isContentEditable);
  return !editable;
}
