import { errorMessage } from '../refusals/error-text.ts';
import { type Actions, useActions } from '../ui/sending/use-actions.ts';
import { useToast } from '../ui/toasts.tsx';

/** For buttons that have no place beside them to show a refusal. */
export function useToastedActions(): Pick<Actions<string>, 'running' | 'run'> {
  const toast = useToast();
  const { running, run } = useActions();
  return {
    running,
    run: (action, work) =>
      run(action, () => work().catch((error: unknown) => toast(errorMessage(error), 'bad'))),
  };
}
