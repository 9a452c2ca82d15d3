import { retryFailedLoads } from '../api/api-data.ts';
import { isRefusal } from '../api/request.ts';
import { translate } from '../language/translate.ts';
import { errorMessage } from '../refusals/error-text.ts';
import { Button } from './buttons/button.tsx';
import { Alert, Loading } from './notices.tsx';
import { useSubmit } from './sending/use-submit.ts';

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
  if (error === undefined) return data === undefined ? <Loading /> : null;
  return (
    <Alert className={className} action={!isRefusal(error) && <RetryButton />}>
      {errorMessage(error)}
    </Alert>
  );
}

function RetryButton() {
  const { busy, submit } = useSubmit(retryFailedLoads);
  return (
    <Button loading={busy} onClick={submit}>
      {translate('Réessayer')}
    </Button>
  );
}
