import { useToast } from '../toasts.tsx';
import { type Actions, useActions } from './use-actions.ts';

export interface CardActions extends Omit<Actions<string>, 'run'> {
  /** Whether any action is running: a card does one thing at a time. */
  busy: boolean;
  /** `success`: the words of the toast. */
  run: (action: string, work: () => Promise<unknown>, success?: string) => Promise<void>;
  /** For the `Button` that starts an action. */
  button: (
    action: string,
    work: () => Promise<unknown>,
    success?: string,
  ) => { loading: boolean; disabled: boolean; onClick: () => void };
}

/** `afterwards` follows a failure too: what was refused may have been done by somebody else. */
export function useCardActions(afterwards?: () => unknown): CardActions {
  const toast = useToast();
  const actions = useActions();
  const busy = actions.running !== null;
  const run: CardActions['run'] = (action, work, success) =>
    actions.run(action, async () => {
      await work().finally(afterwards);
      if (success) toast(success);
    });
  return {
    ...actions,
    busy,
    run,
    button: (action, work, success) => ({
      loading: actions.running === action,
      disabled: busy,
      onClick: () => void run(action, work, success),
    }),
  };
}
