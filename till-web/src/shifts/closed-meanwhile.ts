import { ApiError } from '../api/request.ts';
import { errorMessage } from '../refusals/error-text.ts';
import { useToast } from '../ui/toasts.tsx';

/**
 * For a form's `onRefused`. When the till was closed from another window, the page turns to the closed drawer and
 * takes the form with it: only a toast can still say that nothing was recorded.
 */
export function useClosedMeanwhile(): (error: unknown) => undefined {
  const toast = useToast();
  return (error) => {
    if (error instanceof ApiError && error.code === 'no_open_shift') toast(errorMessage(error), 'bad');
  };
}
