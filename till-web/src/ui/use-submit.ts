import { type FormEvent, useRef, useState } from 'react';
import { errorMessage } from '../api/error-text.ts';
import { useToast } from './toasts.tsx';

export interface SubmitState {
  /** While true, neither Enter nor a second touch sends anything. */
  busy: boolean;
  /** Why the last attempt was refused, ready to show; `null` once a new one begins. */
  refusal: string | null;
  /** Shows a refusal of the form's own, such as a missing field, or takes it away. */
  refuse: (text: string | null) => void;
  /** For a form's `onSubmit` or a button's `onClick`. */
  submit: (event?: FormEvent | Event) => void;
}

export interface SubmitOptions {
  /** Runs after success, for example to close the dialog. */
  onDone?: () => void;
  /** The words of the toast after success. */
  success?: string | (() => string | undefined);
  /** Turns a refusal into words of its own; `undefined` leaves the usual ones, `null` shows none. */
  onRefused?: (error: unknown) => string | null | undefined;
}

/**
 * What every form does: send once, be busy meanwhile, say what was refused or that it is done. `send` may answer
 * `false` when a check of its own stopped it before anything was sent.
 */
export function useSubmit(send: () => Promise<unknown>, options: SubmitOptions = {}): SubmitState {
  const toast = useToast();
  const [busy, setBusy] = useState(false);
  const [refusal, refuse] = useState<string | null>(null);
  // Two touches can arrive before the button is drawn as busy.
  const sending = useRef(false);

  async function run(): Promise<void> {
    sending.current = true;
    setBusy(true);
    refuse(null);
    try {
      if ((await send()) === false) return;
      const text = typeof options.success === 'function' ? options.success() : options.success;
      if (text) toast(text);
      options.onDone?.();
    } catch (error) {
      const own = options.onRefused?.(error);
      refuse(own === undefined ? errorMessage(error) : own);
    } finally {
      sending.current = false;
      setBusy(false);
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
