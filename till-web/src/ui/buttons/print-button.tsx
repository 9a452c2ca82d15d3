import { IconPrinter } from '@tabler/icons-react';
import { translate } from '../../language/translate.ts';
import { type PaperRef, printPaper } from '../print-area.ts';
import { Button, type ButtonProps } from './button.tsx';

/** Prints a paper of this page from the browser, and once when it is tapped twice. */
export function PrintButton({
  paper,
  children = translate('Imprimer'),
  ...button
}: ButtonProps & { paper: PaperRef }) {
  return (
    <Button wrap data-sends onClick={() => printPaper(paper)} {...button}>
      <IconPrinter aria-hidden size={20} className="shrink-0" />
      {children}
    </Button>
  );
}
