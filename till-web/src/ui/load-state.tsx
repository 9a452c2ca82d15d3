import { errorMessage } from '../api/error-text.ts';
import { Alert, Loading } from './notices.tsx';

/** Stands where loaded data will be shown: says that it is on its way, or why it could not be had. */
export function LoadState({
  data,
  error,
  className = '',
}: {
  data: unknown;
  error: unknown;
  className?: string;
}) {
  if (error !== undefined) return <Alert className={className}>{errorMessage(error)}</Alert>;
  return data === undefined ? <Loading /> : null;
}
