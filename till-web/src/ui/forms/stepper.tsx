import { IconMinus, IconPlus } from '@tabler/icons-react';
import type { ReactNode } from 'react';
import { translate } from '../../language/translate.ts';
import { Button } from '../buttons/button.tsx';

/** A small count between a minus and a plus. */
export function Stepper({
  label = translate('Quantité'),
  less = translate('Diminuer'),
  more = translate('Augmenter'),
  value,
  min = 1,
  max = Number.POSITIVE_INFINITY,
  step = 1,
  disabled = false,
  onChange,
  children,
}: {
  /** What is counted, and what the two buttons do, for screen readers. */
  label?: string;
  less?: string;
  more?: string;
  value: number;
  min?: number;
  max?: number;
  step?: number;
  disabled?: boolean;
  onChange: (value: number) => void;
  /** Shown in place of the count. */
  children?: ReactNode;
}) {
  return (
    <span className="flex shrink-0 items-center">
      <Button
        size="touch"
        className="px-0"
        aria-label={less}
        disabled={disabled || value <= min}
        onClick={() => onChange(value - step)}
      >
        <IconMinus aria-hidden size={20} />
      </Button>
      <output aria-label={label} className="numeric min-w-11 px-1 text-center font-bold text-lg">
        {children ?? value}
      </output>
      <Button
        size="touch"
        className="px-0"
        aria-label={more}
        disabled={disabled || value >= max}
        onClick={() => onChange(value + step)}
      >
        <IconPlus aria-hidden size={20} />
      </Button>
    </span>
  );
}
