import { flushSync } from 'react-dom';
import { InputProblem } from './input-problem.ts';

/**
 * A control is disabled while it sends, and so loses the focus. Whoever works by keyboard finds it there again when the
 * till has refused. To be called before the refusal is shown: a dialog that it opens gives the focus back to here.
 * After anything else the focus stays away, since an impatient second Enter would book once more.
 */
export function enableAfterRefusal(error: unknown, sender: Element | null, enable: () => void): void {
  // This may say that an earlier attempt was booked.
  if (error instanceof InputProblem) return;
  flushSync(enable);
  if (document.activeElement === document.body && sender instanceof HTMLElement) sender.focus();
}
