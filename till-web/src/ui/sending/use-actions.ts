import { useRef, useState } from 'react';
import { errorMessage } from '../../refusals/error-text.ts';
import { noteSaved } from '../dialogs/unsaved-answers.ts';
import { InputProblem } from './input-problem.ts';
import { enableAfterRefusal } from './return-focus.ts';

export interface Actions<Action extends string> {
  /** What is being done; `null` when nothing is. */
  running: Action | null;
  /** Why the last action failed, ready to show; `null` once another begins. */
  refusal: string | null;
  refuse: (text: string | null) => void;
  run: (action: Action, work: () => Promise<unknown>) => Promise<void>;
}

/** For a place with several buttons that each ask the till for something: one answer is shown for all of them. */
export function useActions<Action extends string = string>(): Actions<Action> {
  const [running, setRunning] = useState<Action | null>(null);
  const [refusal, refuse] = useState<string | null>(null);
  // Two touches can arrive before the button is drawn as busy.
  const latest = useRef<Action | null>(null);

  async function run(action: Action, work: () => Promise<unknown>): Promise<void> {
    if (latest.current === action) return;
    const sender = document.activeElement;
    const enable = () => setRunning(null);
    latest.current = action;
    setRunning(action);
    refuse(null);
    try {
      await work();
      noteSaved(sender);
    } catch (error) {
      enableAfterRefusal(sender, enable);
      refuse(error instanceof InputProblem ? error.message : errorMessage(error));
    } finally {
      latest.current = null;
      enable();
    }
  }

  return { running, refusal, refuse, run };
}
