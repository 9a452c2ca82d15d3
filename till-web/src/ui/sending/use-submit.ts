import { type FormEvent, useEffect, useRef, useState } from 'react';
import { errorMessage } from '../../refusals/error-text.ts';
import { noteSaved } from '../dialogs/unsaved-answers.ts';
import { useToast } from '../toasts.tsx';
import { InputProblem } from './input-problem.ts';
import { enableAfterRefusal } from './return-focus.ts';

export interface SubmitState {
  /** While true, neither Enter nor a second touch sends anything. */
  busy: boolean;
  /** Why the last attempt was refused, ready to show; `null` once a new one begins. */
  refusal: string | null;
  /** Shows what was refused outside a sending, or takes a refusal away. A sending's own checks throw an `InputProblem`. */
  refuse: (text: string | null) => void;
  /** For a form's `onSubmit` or a button's `onClick`. */
  submit: (event?: FormEvent | Event) => void;
}

export interface SubmitOptions {
  /** What the form holds: a refusal goes when this changes. */
  typed?: unknown;
  /** Runs after success, for example to close the dialog. */
  onDone?: () => void;
  /** The words of the toast after success. */
  success?: string | (() => string | undefined);
  /** Turns a refusal into words of its own; `undefined` leaves the usual ones, `null` shows none. */
  onRefused?: (error: unknown) => string | null | undefined;
}

/**
 * What every form does: send once, be busy meanwhile, say what was refused or that it is done. `send` may answer
 * `false` when it gave up before anything was sent, or throw an `InputProblem` to say why.
 */
export function useSubmit(send: () => Promise<unknown>, options: SubmitOptions = {}): SubmitState {
  const toast = useToast();
  const [busy, setBusy] = useState(false);
  const [refusal, refuse] = useState<string | null>(null);
  // Two touches can arrive before the button is drawn as busy.
  const sending = useRef(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the change itself is what counts.
  useEffect(() => refuse(null), [options.typed]);

  async function run(): Promise<void> {
    const sender = document.activeElement;
    const enable = () => setBusy(false);
    sending.current = true;
    setBusy(true);
    refuse(null);
    try {
      if ((await send()) === false) return;
      noteSaved(sender);
      const text = typeof options.success === 'function' ? options.success() : options.success;
      if (text) toast(text);
      options.onDone?.();
    } catch (error) {
      enableAfterRefusal(sender, enable);
      const own = error instanceof InputProblem ? error.message : options.onRefused?.(error);
      refuse(own === undefined ? errorMessage(error) : own);
    } finally {
      sending.current = false;
      enable();
    }
  }

  return {
    busy,
    refusal,
    refuse,
    submit(event) {
      event?.preventDefault();
      if (!sending.current) void run();
    },
  };
}
