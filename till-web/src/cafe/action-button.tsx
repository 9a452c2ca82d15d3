import { Button, type ButtonProps } from '../ui/buttons/button.tsx';
import type { Actions } from '../ui/sending/use-actions.ts';

export type Runner = Pick<Actions<string>, 'running' | 'run'>;

/** One of many buttons of a list. While any of them waits for the till, none can be pressed. */
export function ActionButton({
  runner: { running, run },
  name,
  work,
  ...button
}: ButtonProps & { runner: Runner; name: string; work: () => Promise<unknown> }) {
  return (
    <Button
      disabled={running !== null}
      loading={running === name}
      onClick={() => run(name, work)}
      {...button}
    />
  );
}
