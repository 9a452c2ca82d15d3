import type { FormEvent, ReactNode } from 'react';
import { Button } from '../buttons/button.tsx';
import { Alert } from '../notices.tsx';

/**
 * A form with one large button at its end, and right above it what was refused. What `useSubmit` gives can be handed
 * on as it is.
 */
export function ActionForm({
  action,
  ready = true,
  busy = false,
  refusal = null,
  submit,
  className = '',
  children,
}: {
  /** The words of the button. */
  action: string;
  /** While something needed is missing, neither the button nor Enter does anything. */
  ready?: boolean;
  busy?: boolean;
  refusal?: string | null;
  submit: (event: FormEvent) => void;
  className?: string;
  children: ReactNode;
}) {
  return (
    <form
      className={`flex flex-col gap-4 ${className}`}
      onSubmit={(event) => {
        event.preventDefault();
        if (ready) submit(event);
      }}
    >
      {children}
      {refusal && <Alert>{refusal}</Alert>}
      <Button
        type="submit"
        variant="primary"
        size="xl"
        wrap
        className="px-3"
        loading={busy}
        disabled={!ready}
      >
        {action}
      </Button>
    </form>
  );
}
