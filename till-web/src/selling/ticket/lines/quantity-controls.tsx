import { IconMinus, IconPlus, IconX } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { translate } from '../../../language/translate.ts';
import { Button } from '../../../ui/buttons/button.tsx';
import { LeftToRight } from '../../../ui/values/left-to-right.tsx';

/** One less and one more, around the field with the quantity. */
export function QuantityStepper({ onStep, children }: { onStep: (by: 1 | -1) => void; children: ReactNode }) {
  return (
    <span className="flex items-center gap-2">
      <Button size="touch" className="px-0" aria-label={translate('Diminuer')} onClick={() => onStep(-1)}>
        <IconMinus aria-hidden size={20} />
      </Button>
      {children}
      <Button size="touch" className="px-0" aria-label={translate('Augmenter')} onClick={() => onStep(1)}>
        <IconPlus aria-hidden size={20} />
      </Button>
    </span>
  );
}

/** The chosen units of an article that is followed by serial number. */
export function SerialChips({
  serials,
  onRemove,
}: {
  serials: readonly string[];
  onRemove: (serial: string) => void;
}) {
  return (
    <ul className="flex flex-wrap gap-2">
      {serials.map((serial) => (
        <li key={serial} className="flex items-center rounded-key border border-line bg-paper ps-3 text-sm">
          <LeftToRight>{serial}</LeftToRight>
          <Button
            variant="ghost"
            size="touch"
            className="px-0"
            aria-label={translate('Retirer {serial}', { serial })}
            onClick={() => onRemove(serial)}
          >
            <IconX aria-hidden size={18} />
          </Button>
        </li>
      ))}
    </ul>
  );
}
