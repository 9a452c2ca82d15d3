const CONTROL = 'button, a, label, [tabindex]';
const SENDS = '[data-sends]';
const TAPPED_ONCE = `[inert], [type="submit"], ${SENDS}`;

/**
 * Impatient fingers tap twice. When the first tap opened or closed a dialog, or changed the screen, the second one
 * meant a control that is no longer there, and must not press what now lies in its place. Two taps on a control that
 * stays are two presses, except on the button that sends a form or is marked `data-sends`: the till answers faster
 * than the finger comes back, and the button may by then call the next course, or switch back.
 * Holds for the whole window, until the returned function is called.
 */
export function dropStrayTaps(): () => void {
  let tapped: Element | undefined;

  function onPress(event: MouseEvent): void {
    const { target } = event;
    if (!(target instanceof Element)) return;
    const spent = tapped && (!tapped.isConnected || tapped.closest(TAPPED_ONCE));
    // The browser counts quick taps on one spot.
    if (event.detail > 1 && (spent || target.closest(SENDS))) {
      event.preventDefault();
      event.stopImmediatePropagation();
    } else if (event.type === 'click') {
      tapped = target.closest(CONTROL) ?? target;
    }
  }

  // The press that goes before the click would move the focus, and raise the keyboard over a field.
  const types = ['mousedown', 'click'] as const;
  for (const type of types) window.addEventListener(type, onPress, true);
  return () => {
    for (const type of types) window.removeEventListener(type, onPress, true);
  };
}
