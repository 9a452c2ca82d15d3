import { IconRefresh } from '@tabler/icons-react';
import { translate } from '../../language/translate.ts';
import { Button, type ButtonProps } from './button.tsx';

/** Asks again. The spinner takes the place of its icon, so that it keeps its width. */
export function RefreshButton({ children = translate('Actualiser'), ...button }: ButtonProps) {
  return (
    <Button {...button}>
      {!button.loading && <IconRefresh aria-hidden size={18} />}
      {children}
    </Button>
  );
}
