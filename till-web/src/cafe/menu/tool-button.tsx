import type { Icon } from '@tabler/icons-react';
import { Button, type ButtonProps } from '../../ui/buttons/button.tsx';

/**
 * Beside the search field, which needs the width: its word stands below its sign, and not at all on a telephone or in a
 * low window.
 */
export function ToolButton({ icon: Sign, children, ...button }: ButtonProps & { icon: Icon }) {
  return (
    <Button size="touch" className="h-12 flex-col gap-0! px-2 text-xs leading-tight" {...button}>
      <Sign aria-hidden size={20} />
      <span className="max-sm:sr-only max-lg:beside:sr-only">{children}</span>
    </Button>
  );
}
