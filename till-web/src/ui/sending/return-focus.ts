import { flushSync } from 'react-dom';
import { noteUnread } from '../taps-and-scans/double-tap.ts';

/**
 * A control is disabled while it sends, and so loses the focus. Whoever works by keyboard finds it there again when the
 * till has refused. To be called before the refusal is shown: a dialog that it opens gives the focus back to here.
 */
export function enableAfterRefusal(sender: Element | null, enable: () => void): void {
  noteUnread('key');
  flushSync(enable);
  if (document.activeElement === document.body && sender instanceof HTMLElement) sender.focus();
}
