const CONTROL = 'button, a, label, [tabindex]';
const TAPPED_ONCE = '[inert], [type="submit"], [data-sends]';

/**
 * Impatient fingers tap twice. When the first tap opened or closed a dialog, or changed the screen, the second one
 * meant a control that is no longer there, and must not press what now lies in its place. Two taps on a control that
 * stays are two presses, except on the button that sends a form or is marked `data-sends`: the till answers faster
 * than the finger comes back. Holds for the whole window, until the returned function is called.
 */
export function dropStrayTaps(): () => void {
  let tapped: Element | undefined;

  function onPress(event: MouseEvent): void {
    // The browser counts quick taps on one spot.
    if (event.detail > 1 && tapped && (!tapped.isConnected || tapped.closest(TAPPED_ONCE))) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else if (event.type === 'click' && event.target instanceof Element) {
      tapped = event.target.closest(CONTROL) ?? event.target;
    }
  }

  // The press that goes before the click would move the focus, and raise the keyboard over a field.
  const types = ['mousedown', 'click'] as const;
  for (const type of types) window.addEventListener(type, onPress, true);
  return () => {
    for (const type of types) window.removeEventListener(type, onPress, true);
  };
}

/** For a button that stays in its place and then means the next thing: the next course, the next guest's share. */
export function isSecondTap(click: { detail: number }): boolean {
  return click.detail > 1;
}
